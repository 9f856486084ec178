#include "engine/layers/layer_copy.h"

#include <algorithm>

namespace engine {

// GL copies from the framebuffer into the texture bound last, without regard to the scissor.
void CopyBox(const Layer& from, DrawState::Box box, const Layer& to, int x, int y) {
  if (box.width <= 0 || box.height <= 0) return;
  from.BindFramebuffer();
  draw.BindTexture(to.surface().name());
  glCopyTexSubImage2D(GL_TEXTURE_2D, 0, x, y, box.x, box.y, box.width, box.height);
}

bool LayerCopy::MakeNextStrip(const Layer& source) {
  const bool fits = !strips_.empty() && strips_[0]->width() == source.width() && height_ == source.height() &&
                    strips_[0]->depth() == source.depth();
  if (!fits) {
    Free();
    height_ = source.height();
    used_ = {0, 0, 0, 0};
  }
  const int missing = height_ - int(strips_.size()) * kStripRows;
  if (missing <= 0) return false;
  strips_.push_back(std::make_unique<Layer>(source.width(), std::min(missing, kStripRows), Rgba{}, source.depth()));
  const Scissored everything({});
  strips_.back()->Clear();  // memory is only had once it has been written to
  return true;
}

void LayerCopy::Fit(const Layer& source) {
  while (MakeNextStrip(source)) continue;
  taken_ = true;
}

template <class Use>
void LayerCopy::ForEachPart(DrawState::Box box, Use use) const {
  if (!taken_ || box.width <= 0) return;
  int bottom = 0;
  for (const auto& strip : strips_) {
    const int from = std::max(box.y, bottom), to = std::min(box.y + box.height, bottom + strip->height());
    if (from < to) use(*strip, DrawState::Box{box.x, from - bottom, box.width, to - from}, from);
    bottom += kStripRows;
  }
}

void LayerCopy::Take(const Layer& source) {
  Fit(source);
  Take(source, {0, 0, source.width(), source.height()});
}

void LayerCopy::TakeEmpty(const Layer& source) {
  Fit(source);
  ForEachPart(std::exchange(used_, {0, 0, 0, 0}), [](Layer& strip, DrawState::Box part, int) {
    const Scissored scissor(part);
    strip.Clear();
  });
}

void LayerCopy::Take(const Layer& source, DrawState::Box box) {
  ForEachPart(box, [&](const Layer& strip, DrawState::Box part, int y) {
    CopyBox(source, {part.x, y, part.width, part.height}, strip, part.x, part.y);
  });
  used_ = Around(used_, box);
}

void LayerCopy::PutBack(const Layer& target, DrawState::Box box) const {
  ForEachPart(box, [&](const Layer& strip, DrawState::Box part, int y) { CopyBox(strip, part, target, part.x, y); });
}

void LayerCopy::ReadStored(DrawState::Box box, std::uint8_t* pixels) const {
  ForEachPart(box, [&](const Layer& strip, DrawState::Box part, int) {
    strip.ReadStored(part, pixels);
    pixels += strip.StoredSize(part);
  });
}

}  // namespace engine
