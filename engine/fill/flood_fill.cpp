#include "engine/fill/flood_fill.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>

namespace engine::flood_fill {
namespace {

constexpr float kToleranceOnPaint = 0.05f;
constexpr float kToleranceOnNothing = 0.07f;
constexpr int kPixelsTogether = 1 << 16;  // they stay in the processor's cache

using Pixels = std::vector<std::uint8_t>;

// Colours are compared without their alpha: a soft edge belongs to the colour it fades out from.
class Matcher {
 public:
  explicit Matcher(const std::uint8_t* start) : transparent_(start[3] == 0) {
    for (int c = 0; c < 3 && !transparent_; ++c)
      reference_[c] = static_cast<float>(std::min(255, start[c] * 255 / start[3])) / 255.0f;
  }

  // 1 where a pixel matches, else 0. Without a branch, so that the processor takes many at once.
  void Compare(const std::uint8_t* rgba, std::size_t count, std::uint8_t* matches) const {
    if (transparent_) {
      constexpr auto kMost = static_cast<std::uint8_t>(255 * kToleranceOnNothing);
      for (std::size_t i = 0; i < count; ++i) matches[i] = rgba[4 * i + 3] <= kMost;
      return;
    }
    const auto [red, green, blue] = reference_;
    for (std::size_t i = 0; i < count; ++i) {
      const std::uint8_t* const pixel = rgba + 4 * i;
      const float alpha = pixel[3], most = kToleranceOnPaint * alpha;  // without alpha nothing is below it
      const float apart = std::max(
          {std::abs(pixel[0] - red * alpha), std::abs(pixel[1] - green * alpha), std::abs(pixel[2] - blue * alpha)});
      matches[i] = apart < most;
    }
  }

  bool transparent() const { return transparent_; }

 private:
  std::array<float, 3> reference_{};
  bool transparent_;
};

Pixels Matches(const ReadRows& read, int width, int height, const Matcher& matcher) {
  const auto row = static_cast<std::size_t>(width);
  const int together = std::max(1, kPixelsTogether / width);
  Pixels matches(row * height), rgba(row * 4 * together);
  for (int y = 0; y < height; y += together) {
    const int rows = std::min(together, height - y);
    read(y, rows, rgba.data());
    matcher.Compare(rgba.data(), row * rows, &matches[row * y]);
  }
  return matches;
}

// A run of equal bytes ends where the other value comes, or with the row.
int EndOfRun(const std::uint8_t* row, int from, int end, int other) {
  const void* const found = std::memchr(row + from, other, static_cast<std::size_t>(end - from));
  return found ? static_cast<int>(static_cast<const std::uint8_t*>(found) - row) : end;
}

struct Seed {
  int x, y;
};

// Takes the region out of what is `open`, run by run.
Region TakeRegion(Pixels open, int width, int height, Seed start) {
  Region region{Pixels(open.size()), start.y, start.y + 1};
  std::vector<Seed> seeds{start};
  while (!seeds.empty()) {
    const auto [x, y] = seeds.back();
    seeds.pop_back();
    const std::size_t offset = static_cast<std::size_t>(y) * width;
    std::uint8_t* const row = open.data() + offset;
    if (!row[x]) continue;
    int left = x;
    while (left > 0 && row[left - 1]) --left;
    const int right = EndOfRun(row, x, width, 0);
    std::memset(row + left, 0, static_cast<std::size_t>(right - left));
    std::memset(region.pixels.data() + offset + left, 255, static_cast<std::size_t>(right - left));
    region.bottom = std::min(region.bottom, y), region.top = std::max(region.top, y + 1);
    for (const int near : {y - 1, y + 1}) {
      if (near < 0 || near >= height) continue;
      const std::uint8_t* const other = open.data() + static_cast<std::size_t>(near) * width;
      for (int at = EndOfRun(other, left, right, 1); at < right; at = EndOfRun(other, at, right, 1)) {
        seeds.push_back({at, near});
        at = EndOfRun(other, at, right, 0);
      }
    }
  }
  return region;
}

// Grows by a pixel in all eight directions, so that no pale line stays between a fill and the paint around it.
void Grow(Region& region, int width, int height) {
  const int bottom = std::max(0, region.bottom - 1), top = std::min(height, region.top + 1);
  const auto row = static_cast<std::size_t>(width);
  const auto rowAt = [&](int y) { return region.pixels.data() + row * y; };
  // What the row above needs is kept before it changes.
  const Pixels none(row);
  Pixels below(row), here(row);
  for (int y = bottom; y < top; ++y) {
    std::uint8_t* const to = rowAt(y);
    std::copy_n(to, row, here.data());
    const std::uint8_t* const above = y + 1 < height ? rowAt(y + 1) : none.data();
    for (std::size_t x = 0; x < row; ++x) below[x] |= here[x] | above[x];  // all three of a column
    for (std::size_t x = 0; x < row; ++x) to[x] = below[x];
    for (std::size_t x = 1; x < row; ++x) to[x] |= below[x - 1];
    for (std::size_t x = 1; x < row; ++x) to[x - 1] |= below[x];
    below.swap(here);
  }
  region.bottom = bottom, region.top = top;
}

}  // namespace

Region Find(const ReadRows& read, int width, int height, double x, double y, const std::vector<std::uint8_t>& shares) {
  if (width <= 0 || height <= 0 || !std::isfinite(x) || !std::isfinite(y)) return {};
  const Seed start{static_cast<int>(std::clamp(std::trunc(x), 0.0, width - 1.0)),
                   static_cast<int>(std::clamp(std::trunc(height - 1 - y), 0.0, height - 1.0))};
  Pixels row(static_cast<std::size_t>(width) * 4);
  read(start.y, 1, row.data());
  const Matcher matcher(&row[static_cast<std::size_t>(start.x) * 4]);
  Pixels open = Matches(read, width, height, matcher);
  for (std::size_t i = 0; i < shares.size(); ++i) open[i] &= shares[i] > 0;
  if (!open[static_cast<std::size_t>(start.y) * width + start.x]) return {};
  Region region = TakeRegion(std::move(open), width, height, start);
  region.startTransparent = matcher.transparent();
  if (region.startTransparent) Grow(region, width, height);
  for (std::size_t i = 0; i < shares.size(); ++i)
    region.pixels[i] = static_cast<std::uint8_t>(region.pixels[i] * shares[i] / 255);
  return region;
}

}  // namespace engine::flood_fill
