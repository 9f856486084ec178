#include "engine/brush/fine_pixels.h"

#include <algorithm>
#include <span>
#include <utility>

#include "engine/layers/layer.h"

namespace engine {
namespace {

constexpr int kTile = 64;

std::uint8_t ByteOf(std::uint16_t channel) { return std::uint8_t((channel + 128) >> 8); }

}  // namespace

void FinePixels::Take(const Layer& layer) {
  layer_ = &layer;
  if (width_ != layer.width() || height_ != layer.height()) {
    width_ = layer.width(), height_ = layer.height();
    const std::size_t count = std::size_t(width_) * height_;
    pixels_ = std::make_unique_for_overwrite<Pixel[]>(count);
    tilesInRow_ = (width_ - 1) / kTile + 1;
    tiles_.assign(std::size_t(tilesInRow_) * ((height_ - 1) / kTile + 1), Tile::Unused);
  }
  std::ranges::replace(tiles_, Tile::Current, Tile::Earlier);
}

void FinePixels::Refresh(int left, int bottom, int right, int top) {
  DrawState::Box missing{0, 0, 0, 0};  // tiles; read at once, because each reading waits for the GPU
  for (int row = bottom / kTile; row <= top / kTile; ++row)
    for (int column = left / kTile; column <= right / kTile; ++column)
      if (tiles_[std::size_t(row) * tilesInRow_ + column] != Tile::Current)
        missing = Around(missing, {column, row, 1, 1});
  if (missing.width == 0) return;

  const int x = missing.x * kTile, y = missing.y * kTile, width = std::min(missing.width * kTile, width_ - x);
  const std::vector<std::uint8_t> bytes =
      layer_->ReadPixels(x, y, width, std::min(missing.height * kTile, height_ - y));
  for (int row = 0; row < missing.height; ++row)
    for (int column = 0; column < missing.width; ++column)
      RefreshTile(missing.x + column, missing.y + row, &bytes[std::size_t(4) * kTile * (row * width + column)],
                  4 * width);
}

void FinePixels::RefreshTile(int column, int row, const std::uint8_t* bytes, int bytesInRow) {
  Tile& tile = tiles_[std::size_t(row) * tilesInRow_ + column];
  if (tile == Tile::Current) return;
  const bool earlier = std::exchange(tile, Tile::Current) == Tile::Earlier;
  const int width = std::min(kTile, width_ - column * kTile), end = std::min((row + 1) * kTile, height_);
  for (int y = row * kTile; y < end; ++y, bytes += bytesInRow) {
    Pixel* const line = &pixels_[std::size_t(y) * width_ + std::size_t(column) * kTile];
    for (int i = 0; i < width; ++i) {
      const std::uint8_t* byte = &bytes[4 * i];
      if (earlier && std::ranges::equal(line[i], std::span(byte, 4), {}, ByteOf)) continue;
      for (std::size_t c = 0; c < 4; ++c) line[i][c] = std::uint16_t(byte[c] << 8);
    }
  }
}

void FinePixels::Read(int x, int y, int side, Square& square) {
  square.resize(std::size_t(side) * side);
  const auto column = [&](int at) { return std::clamp(at, 0, width_ - 1); };
  const auto row = [&](int at) { return std::clamp(at, 0, height_ - 1); };
  Refresh(column(x), row(y), column(x + side - 1), row(y + side - 1));
  Pixel* out = square.data();
  for (int i = 0; i < side; ++i, out += side) {
    const Pixel* line = &pixels_[std::size_t(row(y + i)) * width_];
    const int before = std::clamp(-x, 0, side), inside = std::clamp(width_ - x, before, side);
    std::fill_n(out, before, line[0]);
    std::copy_n(&line[column(x)], inside - before, out + before);
    std::fill_n(out + inside, side - inside, line[width_ - 1]);
  }
}

Rect FinePixels::Write(int x, int y, int side, const Square& square) {
  const int left = std::max(x, 0), right = std::min(x + side, width_);
  const int bottom = std::max(y, 0), top = std::min(y + side, height_);
  if (left >= right || bottom >= top) return {};
  Refresh(left, bottom, right - 1, top - 1);
  for (int row = bottom; row < top; ++row)
    std::copy_n(&square[std::size_t(row - y) * side + (left - x)], right - left,
                &pixels_[std::size_t(row) * width_ + left]);
  return {float(left), float(bottom), float(right - left), float(top - bottom)};
}

// The rectangle around a quick slanting stroke has corners that were never read: only tiles that are current count.
void FinePixels::PutBack(Layer& layer, const Rect& pixels) const {
  const int left = int(pixels.x), right = left + int(pixels.width);
  const int bottom = int(pixels.y), top = bottom + int(pixels.height);
  for (int row = bottom / kTile; row * kTile < top; ++row) {
    const auto isCurrent = [&](int column) {
      return column * kTile < right && tiles_[std::size_t(row) * tilesInRow_ + column] == Tile::Current;
    };
    for (int column = left / kTile; column * kTile < right; ++column) {
      const int first = column;
      while (isCurrent(column)) ++column;
      if (column > first)
        PutBack(layer, std::max(left, first * kTile), std::max(bottom, row * kTile), std::min(right, column * kTile),
                std::min(top, (row + 1) * kTile));
    }
  }
}

void FinePixels::PutBack(Layer& layer, int left, int bottom, int right, int top) const {
  std::vector<std::uint8_t> part(std::size_t(4) * (right - left) * (top - bottom));
  std::uint8_t* out = part.data();
  for (int row = bottom; row < top; ++row) {
    const Pixel* line = &pixels_[std::size_t(row) * width_];
    for (int x = left; x < right; ++x, out += 4) std::ranges::transform(line[x], out, ByteOf);
  }
  layer.WritePixels(left, bottom, right - left, top - bottom, part.data());
}

}  // namespace engine
