#include "engine/layers/halved_pictures.h"

#include <algorithm>

namespace engine {

// With a pixel more on each side: an odd number of them can't be halved evenly.
static DrawState::Box HalfOf(DrawState::Box box) {
  const int x = std::max(box.x - 1, 0) / 2, y = std::max(box.y - 1, 0) / 2;
  return {x, y, (box.x + box.width) / 2 + 1 - x, (box.y + box.height) / 2 + 1 - y};
}

void HalvedPictures::Changed(DrawState::Box box) {
  if (!halves_.empty()) halves_[0].changed = Around(halves_[0].changed, box);
}

const Layer& HalvedPictures::At(float scale, const Layer& picture) {
  const Layer* shown = &picture;
  for (std::size_t i = 0; scale <= 0.5f; ++i, scale *= 2) {
    const int width = shown->width(), height = shown->height();
    if (std::min(width, height) < 2) break;
    if (i == halves_.size())
      halves_.push_back({std::make_unique<Layer>((width + 1) / 2, (height + 1) / 2), {0, 0, width, height}});
    Half& half = halves_[i];
    if (const auto changed = std::exchange(half.changed, {0, 0, 0, 0}); changed.width > 0) {
      const Scissored scissor(HalfOf(changed));
      half.picture->BindFramebuffer();
      shown->surface().Draw(half.picture->rect(), half.picture->rect(), GL_LINEAR);
      if (i + 1 < halves_.size()) halves_[i + 1].changed = Around(halves_[i + 1].changed, HalfOf(changed));
    }
    shown = half.picture.get();
  }
  return *shown;
}

const Layer& HalvedPictures::LastAt(float scale, const Layer& picture) const {
  const Layer* shown = &picture;
  for (std::size_t i = 0; scale <= 0.5f && i < halves_.size(); ++i, scale *= 2) shown = halves_[i].picture.get();
  return *shown;
}

}  // namespace engine
