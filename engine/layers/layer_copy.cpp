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

void LayerCopy::Fit(const Layer& source) {
  if (width_ == source.width() && height_ == source.height() && depth_ == source.depth()) return;
  Free();
  width_ = source.width(), height_ = source.height(), depth_ = source.depth();
  strips_.resize(std::size_t((height_ + kStripRows - 1) / kStripRows));
  used_ = {0, 0, 0, 0};
}

Layer& LayerCopy::MakeStrip(std::size_t index) const {
  const int rows = std::min(height_ - int(index) * kStripRows, kStripRows);
  strips_[index] = std::make_unique<Layer>(width_, rows, Rgba{}, depth_);
  const Scissored everything({});
  strips_[index]->Clear();  // memory is only had once it has been written to
  return *strips_[index];
}

bool LayerCopy::MakeNextStrip(const Layer& source) {
  Fit(source);
  const auto missing = std::ranges::find_if(strips_, [](const auto& strip) { return !strip; });
  if (missing == strips_.end()) return false;
  MakeStrip(std::size_t(missing - strips_.begin()));
  return true;
}

template <class Use>
void LayerCopy::ForEachPart(DrawState::Box box, Use use) const {
  if (!taken_ || box.width <= 0) return;
  for (std::size_t i = 0; i < strips_.size(); ++i) {
    const int bottom = int(i) * kStripRows;
    const int from = std::max(box.y, bottom), to = std::min({box.y + box.height, bottom + kStripRows, height_});
    if (from >= to) continue;
    Layer& strip = strips_[i] ? *strips_[i] : MakeStrip(i);
    use(strip, DrawState::Box{box.x, from - bottom, box.width, to - from}, from);
  }
}

void LayerCopy::Take(const Layer& source) {
  Fit(source);
  taken_ = true;
  Take(source, {0, 0, source.width(), source.height()});
}

void LayerCopy::TakeEmpty(const Layer& source) {
  Fit(source);
  taken_ = true;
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
