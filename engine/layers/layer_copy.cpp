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
  columns_ = (width_ + kTileSide - 1) / kTileSide;
  tiles_.resize(std::size_t(columns_) * ((height_ + kTileSide - 1) / kTileSide));
}

Layer& LayerCopy::Tile(int column, int row) const {
  auto& tile = tiles_[std::size_t(row) * columns_ + column];
  if (tile) return *tile;
  tile = std::make_unique<Layer>(kTileSide, kTileSide, Rgba{}, depth_);
  const Scissored everything({});
  tile->Clear();
  const int x = column * kTileSide, y = row * kTileSide;
  if (later_) CopyBox(*later_, {x, y, std::min(kTileSide, width_ - x), std::min(kTileSide, height_ - y)}, *tile, 0, 0);
  return *tile;
}

template <class Use>
void LayerCopy::ForEachPart(DrawState::Box box, Use use) const {
  if (!taken_) return;
  const int right = std::min(box.x + box.width, width_), top = std::min(box.y + box.height, height_);
  for (int y = box.y, nextY; y < top; y = nextY) {
    nextY = std::min((y / kTileSide + 1) * kTileSide, top);
    for (int x = box.x, nextX; x < right; x = nextX) {
      nextX = std::min((x / kTileSide + 1) * kTileSide, right);
      const DrawState::Box part{x % kTileSide, y % kTileSide, nextX - x, nextY - y};
      use(Tile(x / kTileSide, y / kTileSide), part, x, y);
    }
  }
}

void LayerCopy::Take(const Layer& source) {
  Fit(source);
  taken_ = true;
  later_ = nullptr;
  Take(source, {0, 0, source.width(), source.height()});
}

void LayerCopy::TakeEmpty(const Layer& source) {
  Free();
  Fit(source);
  taken_ = true;
}

void LayerCopy::TakeLater(const Layer& source) {
  TakeEmpty(source);
  later_ = &source;
}

void LayerCopy::KeepBeforeChange(DrawState::Box box) {
  for (int row = box.y / kTileSide; row * kTileSide < std::min(box.y + box.height, height_); ++row)
    for (int column = box.x / kTileSide; column * kTileSide < std::min(box.x + box.width, width_); ++column)
      Tile(column, row);
}

void LayerCopy::Take(const Layer& source, DrawState::Box box) {
  ForEachPart(box, [&](const Layer& tile, DrawState::Box part, int x, int y) {
    CopyBox(source, {x, y, part.width, part.height}, tile, part.x, part.y);
  });
}

void LayerCopy::PutBack(const Layer& target, DrawState::Box box) const {
  ForEachPart(box, [&](const Layer& tile, DrawState::Box part, int x, int y) { CopyBox(tile, part, target, x, y); });
}

void LayerCopy::ReadStored(DrawState::Box box, std::uint8_t* pixels) const {
  std::vector<std::uint8_t> read;
  ForEachPart(box, [&](const Layer& tile, DrawState::Box part, int x, int y) {
    read.resize(tile.StoredSize(part));
    tile.ReadStored(part, read.data());
    const std::size_t row = read.size() / part.height, pixel = row / part.width;
    std::uint8_t* to = pixels + (std::size_t(y - box.y) * box.width + x - box.x) * pixel;
    for (std::size_t at = 0; at < read.size(); at += row, to += box.width * pixel) std::copy_n(&read[at], row, to);
  });
}

}  // namespace engine
