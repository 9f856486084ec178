#include "engine/brush/color_map.h"

#include <algorithm>
#include <cmath>

namespace engine {
namespace {

constexpr int kMaxCells = 1 << 13;  // along a side

int CellCount(float canvasPixels, float scale) {
  const float cells = canvasPixels / scale;
  return cells >= 1 ? static_cast<int>(std::min<float>(cells, kMaxCells)) : 1;  // not a number: 1
}

// Far enough beyond any map, and safe to turn into an integer.
int Truncate(float cell) { return static_cast<int>(std::clamp<float>(cell, -2 * kMaxCells, 2 * kMaxCells)); }

}  // namespace

void ColorMap::Reset(float canvasWidth, float canvasHeight, float scale) {
  scale_ = scale > 0 ? scale : 1;
  width_ = CellCount(canvasWidth, scale_);
  height_ = CellCount(canvasHeight, scale_);
  Dry();
}

void ColorMap::MakeCells() { cells_.resize(static_cast<std::size_t>(width_) * height_, kEmpty); }

bool ColorMap::MakeMemory() {
  const std::size_t size = static_cast<std::size_t>(width_) * height_;
  if (!cells_.empty() || !snapshot_.empty() || cells_.capacity() >= size) return false;
  MakeCells();
  snapshot_ = cells_;
  for (auto* cells : {&cells_, &snapshot_}) cells->clear();  // which keeps the memory
  return true;
}

void ColorMap::Clear() {
  cells_.clear();
  clean_ = true;
}

void ColorMap::Dry() {
  ++drying_;
  Clear();
  Snapshot();
}

Color ColorMap::Sample(float x, float y) const {
  if (cells_.empty() || std::isnan(x) || std::isnan(y)) return kEmpty;
  const int column = std::clamp(Truncate(x / scale_), 0, width_ - 1);
  const int row = std::clamp(Truncate(y / scale_), 0, height_ - 1);
  return cells_[static_cast<std::size_t>(row) * width_ + column];
}

template <class Change>
void ColorMap::ChangeDisc(float x, float y, float diameter, Change change) {
  const float cx = x / scale_, cy = y / scale_, radius = diameter / scale_ / 2;
  int left = Truncate(cx - radius), right = Truncate(cx + radius);
  int top = Truncate(cy - radius), bottom = Truncate(cy + radius);
  if (left >= width_ || top >= height_ || right < 0 || bottom < 0) return;
  left = std::max(left, 0), right = std::min(right, width_ - 1);
  top = std::max(top, 0), bottom = std::min(bottom, height_ - 1);

  MakeCells();
  for (int row = top; row <= bottom; ++row) {
    const float dy = std::trunc(row - cy);
    for (int column = left; column <= right; ++column) {
      const float dx = std::trunc(column - cx);
      if (dx * dx + dy * dy <= radius * radius) change(cells_[static_cast<std::size_t>(row) * width_ + column]);
    }
  }
  clean_ = false;
  changed_ = true;
}

void ColorMap::Deposit(Color c, float x, float y, float diameter) {
  if (!(diameter > 0) || !std::isfinite(x + y + diameter + c.r + c.g + c.b + c.a)) return;
  if (c.a <= 0) {
    clean_ = false;
    return;
  }
  ChangeDisc(x, y, diameter, [c](Color& cell) {
    if (cell.r < 0) {
      cell = c;
      return;
    }
    const float under = (1 - c.a) * cell.a, alpha = under + c.a;
    cell = {(c.a * c.r + under * cell.r) / alpha, (c.a * c.g + under * cell.g) / alpha,
            (c.a * c.b + under * cell.b) / alpha, alpha};
  });
}

void ColorMap::Remove(float x, float y, float diameter) {
  if (cells_.empty() || !(diameter > 0) || !std::isfinite(x + y + diameter)) return;
  ChangeDisc(x, y, diameter, [](Color& cell) { cell = kEmpty; });
}

void ColorMap::Snapshot() {
  snapshot_ = cells_;
  snapshotClean_ = clean_;
  changed_ = false;
}

void ColorMap::Restore() {
  cells_ = snapshot_;
  clean_ = snapshotClean_;
  changed_ = false;
}

void ColorMap::ReadSnapshotRect(int x, int y, int width, int height, Color* out) const {
  for (int row = 0; row < height; ++row)
    for (int column = 0; column < width; ++column, ++out) {
      const int cx = x + column, cy = y + row;
      const bool inside = !snapshot_.empty() && cx >= 0 && cy >= 0 && cx < width_ && cy < height_;
      *out = inside ? snapshot_[static_cast<std::size_t>(cy) * width_ + cx] : kEmpty;
    }
}

void ColorMap::WriteRect(int x, int y, int width, int height, const Color* in) {
  MakeCells();
  for (int row = 0; row < height; ++row)
    for (int column = 0; column < width; ++column, ++in) {
      const int cx = x + column, cy = y + row;
      if (cx >= 0 && cy >= 0 && cx < width_ && cy < height_) cells_[static_cast<std::size_t>(cy) * width_ + cx] = *in;
    }
}

}  // namespace engine
