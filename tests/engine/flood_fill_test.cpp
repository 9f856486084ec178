#include "engine/fill/flood_fill.h"

#include <gtest/gtest.h>

#include <cstring>
#include <queue>
#include <random>

namespace engine {
namespace {

struct Picture {
  int width, height;
  std::vector<std::uint8_t> rgba;

  Picture(int width, int height) : width(width), height(height), rgba(std::size_t(width) * height * 4) {}
  std::uint8_t* at(int x, int rowFromBottom) { return &rgba[(std::size_t(rowFromBottom) * width + x) * 4]; }
  void Set(int x, int rowFromBottom, std::array<std::uint8_t, 4> color) {
    std::memcpy(at(x, rowFromBottom), color.data(), 4);
  }
};

constexpr std::array<std::uint8_t, 4> kRed{200, 20, 20, 255}, kPaleRed{50, 5, 5, 64}, kBlue{20, 20, 200, 255}, kNone{};

// The same region, found pixel by pixel.
std::vector<bool> BreadthFirst(Picture& picture, int x, int row) {
  auto same = [&](int ax, int ay) {
    const auto* a = picture.at(ax, ay);
    const auto* start = picture.at(x, row);
    if (start[3] == 0 || a[3] == 0) return start[3] == a[3];
    return std::abs(a[0] / float(a[3]) - start[0] / float(start[3])) < 0.05f;
  };
  std::vector<bool> seen(std::size_t(picture.width) * picture.height);
  std::queue<std::pair<int, int>> open({{x, row}});
  while (!open.empty()) {
    const auto [px, py] = open.front();
    open.pop();
    if (px < 0 || py < 0 || px >= picture.width || py >= picture.height) continue;
    auto here = seen[std::size_t(py) * picture.width + px];
    if (here || !same(px, py)) continue;
    here = true;
    for (auto [dx, dy] : {std::pair{1, 0}, {-1, 0}, {0, 1}, {0, -1}}) open.push({px + dx, py + dy});
  }
  return seen;
}

flood_fill::Region Find(Picture& picture, double x, double y) {
  const auto read = [&](int first, int count, std::uint8_t* rgba) {
    std::memcpy(rgba, picture.at(0, first), std::size_t(picture.width) * count * 4);
  };
  return flood_fill::Find(read, picture.width, picture.height, x, y);
}

TEST(FloodFill, FindsTheRegionOfAPlainSearch) {
  std::mt19937 random(3);
  for (int round = 0; round < 60; ++round) {
    Picture picture(1 + random() % 40, 1 + random() % 40);
    const unsigned paint = 2 + round % 4;
    for (int y = 0; y < picture.height; ++y)
      for (int x = 0; x < picture.width; ++x)
        picture.Set(x, y, random() % paint ? (random() % 2 ? kRed : kPaleRed) : (round % 2 ? kBlue : kNone));
    const int x = random() % picture.width, row = random() % picture.height;
    const auto region = Find(picture, x, picture.height - 1 - row);
    const auto expected = BreadthFirst(picture, x, row);
    EXPECT_EQ(region.startTransparent, picture.at(x, row)[3] == 0);
    for (int py = 0; py < picture.height; ++py)
      for (int px = 0; px < picture.width; ++px) {
        bool filled = false;
        const int grow = region.startTransparent;
        for (int ny = std::max(0, py - grow); ny <= std::min(picture.height - 1, py + grow); ++ny)
          for (int nx = std::max(0, px - grow); nx <= std::min(picture.width - 1, px + grow); ++nx)
            filled = filled || expected[std::size_t(ny) * picture.width + nx];
        ASSERT_EQ(region.pixels[std::size_t(py) * picture.width + px], filled ? 255 : 0)
            << "round " << round << ", " << px << ", " << py;
        ASSERT_TRUE(!filled || (py >= region.bottom && py < region.top)) << "round " << round << ", row " << py;
      }
  }
}

TEST(FloodFill, StartsInsideThePicture) {
  Picture picture(4, 3);
  picture.Set(3, 0, kRed);  // bottom right
  EXPECT_FALSE(Find(picture, 1e9, 1e9).startTransparent);
  EXPECT_TRUE(Find(picture, -5, -5).startTransparent);
  EXPECT_TRUE(Find(picture, NAN, 0).pixels.empty());
}

}  // namespace
}  // namespace engine
