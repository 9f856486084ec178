#include "engine/layers/layer_patch.h"

#include "engine/layers/layer_copy.h"

namespace engine {

void LayerPatch::Take(const Layer& source, const std::vector<DrawState::Box>& boxes) {
  constexpr int kUnit = 64;  // pixels
  const auto roomFor = [](int length) { return (length / kUnit + 1) * kUnit; };
  parts_.resize(boxes.size());
  for (std::size_t i = 0; i < boxes.size(); ++i) {
    auto& [pixels, box] = parts_[i];
    box = boxes[i];
    const int width = pixels ? pixels->width() : 0, height = pixels ? pixels->height() : 0;
    if (!pixels || width < box.width || height < box.height || pixels->depth() != source.depth())
      pixels = std::make_unique<Layer>(std::max(width, roomFor(box.width)), std::max(height, roomFor(box.height)),
                                       Rgba{}, source.depth());
    CopyBox(source, box, *pixels, 0, 0);
  }
}

void LayerPatch::PutBack(const Layer& target) const {
  for (const auto& [pixels, box] : parts_) CopyBox(*pixels, {0, 0, box.width, box.height}, target, box.x, box.y);
}

}  // namespace engine
