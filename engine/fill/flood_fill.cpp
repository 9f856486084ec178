#include "engine/fill/flood_fill.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>

namespace engine::flood_fill {
namespace {

constexpr float kToleranceOnPaint = 0.05f;
constexpr float kToleranceOnNothing = 0.07f;

// Colours are compared without their alpha: a soft edge belongs to the colour it fades out from.
class Matcher {
 public:
  explicit Matcher(const std::uint8_t* start) : transparent_(start[3] == 0) {
    for (int c = 0; c < 3 && !transparent_; ++c)
      reference_[c] = static_cast<float>(std::min(255, start[c] * 255 / start[3])) / 255.0f;
  }

  bool operator()(const std::uint8_t* pixel) const {
    const float alpha = pixel[3];
    if (transparent_) return alpha < 255 * kToleranceOnNothing;
    if (pixel[3] == 0) return false;
    for (int c = 0; c < 3; ++c)
      if (std::abs(pixel[c] - reference_[c] * alpha) >= kToleranceOnPaint * alpha) return false;
    return true;
  }

  bool transparent() const { return transparent_; }

 private:
  std::array<float, 3> reference_{};
  bool transparent_;
};

struct Seed {
  int x, y;
};

// One byte a pixel: 1 where the region is.
std::vector<std::uint8_t> Scanline(const std::uint8_t* rgba, int width, int height, Seed start,
                                   const Matcher& matches) {
  std::vector<std::uint8_t> filled(static_cast<std::size_t>(width) * height);
  std::vector<Seed> seeds{start};
  while (!seeds.empty()) {
    const Seed seed = seeds.back();
    seeds.pop_back();
    const std::size_t row = static_cast<std::size_t>(seed.y) * width;
    auto open = [&](std::size_t pixel) { return !filled[pixel] && matches(rgba + pixel * 4); };

    int x = seed.x;
    while (x >= 0 && open(row + x)) --x;
    bool runAbove = false, runBelow = false;
    // A seed for each run of open pixels in a neighbouring row.
    auto look = [&](int y, int column, bool& inRun) {
      if (y < 0 || y >= height) return;
      const bool isOpen = open(static_cast<std::size_t>(y) * width + column);
      if (isOpen && !inRun) seeds.push_back({column, y});
      inRun = isOpen;
    };
    for (++x; x < width && open(row + x); ++x) {
      filled[row + x] = 1;
      look(seed.y + 1, x, runAbove);
      look(seed.y - 1, x, runBelow);
    }
  }
  return filled;
}

// Grows by a pixel in all eight directions, so that no pale line stays between a fill and the paint around it.
std::vector<std::uint8_t> Grown(const std::vector<std::uint8_t>& region, int width, int height) {
  std::vector<std::uint8_t> wide(region.size()), grown(region.size());
  for (int y = 0; y < height; ++y) {
    const std::uint8_t* from = region.data() + static_cast<std::size_t>(y) * width;
    std::uint8_t* to = wide.data() + static_cast<std::size_t>(y) * width;
    for (int x = 0; x < width; ++x) to[x] = from[x] | (x > 0 ? from[x - 1] : 0) | (x + 1 < width ? from[x + 1] : 0);
  }
  for (int y = 0; y < height; ++y)
    for (int near = std::max(0, y - 1); near <= std::min(height - 1, y + 1); ++near) {
      const std::uint8_t* from = wide.data() + static_cast<std::size_t>(near) * width;
      std::uint8_t* to = grown.data() + static_cast<std::size_t>(y) * width;
      for (int x = 0; x < width; ++x) to[x] |= from[x];
    }
  return grown;
}

}  // namespace

Region Mask(const std::uint8_t* rgba, int width, int height, double x, double y) {
  if (width <= 0 || height <= 0 || !std::isfinite(x) || !std::isfinite(y)) return {};
  const Seed start{static_cast<int>(std::clamp(std::trunc(x), 0.0, width - 1.0)),
                   static_cast<int>(std::clamp(std::trunc(height - 1 - y), 0.0, height - 1.0))};
  const Matcher matches(rgba + (static_cast<std::size_t>(start.y) * width + start.x) * 4);
  std::vector<std::uint8_t> region = Scanline(rgba, width, height, start, matches);
  if (matches.transparent()) region = Grown(region, width, height);

  Region result{std::vector<std::uint8_t>(region.size() * 4), matches.transparent()};
  for (std::size_t i = 0; i < region.size(); ++i)
    if (region[i]) std::memset(&result.pixels[i * 4], 255, 4);
  return result;
}

}  // namespace engine::flood_fill
