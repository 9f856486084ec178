// The dashed outline of a lasso or a cut-out looks the same in every direction.
#include "engine/sticker/marching_ants.h"

#include <gtest/gtest.h>

#include "engine/renderer.h"
#include "tests/engine/drawing.h"

namespace engine {
namespace {

// Lengths of the dashes along a line, from black to white and back.
std::vector<int> Dashes(const Drawing& drawing, Vec2 from, Vec2 to) {
  const auto pixels = drawing.Pixels();
  const auto shade = [&](Vec2 at, int beside) {
    const bool steep = std::abs(to.y - from.y) > std::abs(to.x - from.x);
    const int x = int(at.x) + (steep ? beside : 0), y = int(at.y) + (steep ? 0 : beside);
    return int(pixels[4 * std::size_t(y * Drawing::kWidth + x)]);
  };
  std::vector<int> dashes;
  int last = -1;
  for (float walked = 0, length = Length(to - from); walked < length; ++walked) {
    const Vec2 at = from + (to - from) * (walked / length);
    for (const int beside : {0, -1, 1}) {
      const int now = shade(at, beside);
      if (now != 0 && now != 255) continue;  // the ground
      if (now != last) dashes.push_back(0);
      ++dashes.back();
      last = now;
      break;
    }
  }
  return dashes;
}

TEST(MarchingAnts, AreEvenInEveryDirection) {
  Drawing drawing;
  const Vec2 middle{96, 80};
  for (int degrees = 0; degrees < 360; degrees += 15) {
    glClearColor(0.5f, 0.5f, 0.5f, 1);
    glClear(GL_COLOR_BUFFER_BIT);
    const Vec2 end = middle + Turned({64, 0}, float(degrees) * 3.14159f / 180);
    DrawMarchingAnts(Renderer(), {middle, end}, 0);
    const std::vector<int> dashes = Dashes(drawing, middle, end);
    ASSERT_NEAR(double(dashes.size()), 16, 1) << degrees;
    for (std::size_t i = 0; i + 1 < dashes.size(); ++i) EXPECT_NEAR(dashes[i], 4, 1) << degrees << ", dash " << i;
  }
}

}  // namespace
}  // namespace engine
