#include "engine/layers/joined_layers.h"

#include <algorithm>

namespace engine {

void JoinedLayers::Choose(std::vector<Member> members, int width, int height) {
  if (members == members_ && width == width_ && height == height_) return;
  if (width != width_ || height != height_) Free();
  members_ = std::move(members);
  width_ = width, height_ = height;
  columns_ = (width + kTile - 1) / kTile;
  there_.assign(std::size_t(columns_) * ((height + kTile - 1) / kTile), false);
  if (!IsUseful()) picture_.reset();
}

JoinedLayers::Tiles JoinedLayers::TilesOf(DrawState::Box box) const {
  if (box.width < 0) box = {0, 0, width_, height_};
  return {box.x / kTile, box.y / kTile, (box.x + box.width + kTile - 1) / kTile,
          (box.y + box.height + kTile - 1) / kTile};
}

DrawState::Box JoinedLayers::WholeTiles(DrawState::Box box) const {
  const Tiles tiles = TilesOf(box);
  const int x = tiles.left * kTile, y = tiles.bottom * kTile;
  return {x, y, std::min(tiles.right * kTile, width_) - x, std::min(tiles.top * kTile, height_) - y};
}

DrawState::Box JoinedLayers::FirstMissing(DrawState::Box box) const {
  const Tiles tiles = TilesOf(box);
  for (int y = tiles.bottom; y < tiles.top; ++y) {
    const auto row = there_.begin() + std::ptrdiff_t(y) * columns_;
    const auto end = row + tiles.right, first = std::find(row + tiles.left, end, false);
    if (first == end) continue;
    const auto last = std::find(std::make_reverse_iterator(end), std::make_reverse_iterator(first), false).base();
    return WholeTiles({int(first - row) * kTile, y * kTile, int(last - first) * kTile, kTile});
  }
  return {0, 0, 0, 0};
}

void JoinedLayers::Mark(Tiles tiles, bool there) {
  for (int y = tiles.bottom; y < tiles.top; ++y) {
    const auto row = there_.begin() + std::ptrdiff_t(y) * columns_;
    std::fill(row + tiles.left, row + tiles.right, there);
  }
}

bool JoinedLayers::MakePicture() { return IsUseful() && Picture().MakeSurface(); }

const Layer& JoinedLayers::Picture() {
  if (!picture_) picture_ = std::make_unique<Layer>(Layer::OnDemand{}, width_, height_);
  return *picture_;
}

void JoinedLayers::Drawn(DrawState::Box wholeTiles) { Mark(TilesOf(wholeTiles), true); }

void JoinedLayers::Changed(const Layer* layer, DrawState::Box box) {
  const bool isMember = layer ? std::ranges::count(members_, layer, &Member::layer) > 0 : !members_.empty();
  if (isMember) Mark(TilesOf(box), false);
}

void JoinedLayers::Free() {
  picture_.reset();
  there_.assign(there_.size(), false);
}

}  // namespace engine
