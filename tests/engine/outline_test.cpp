// Closing a lasso and filling polygons: plain arithmetic, no picture.
#include <gtest/gtest.h>

#include <random>

#include "engine/fill/lasso.h"
#include "engine/fill/polygon.h"

namespace engine {
namespace {

using Path = std::vector<Vec2>;

Path Arc(float from, float to, float radius = 100, int points = 60) {
  Path path;
  for (int i = 0; i < points; ++i) {
    const float angle = from + (to - from) * i / (points - 1);
    path.push_back({200 + radius * std::cos(angle), 200 + radius * std::sin(angle)});
  }
  return path;
}

double Area(const Path& triangles) {
  double area = 0;
  for (std::size_t i = 0; i + 2 < triangles.size(); i += 3) {
    const Vec2 a = triangles[i + 1] - triangles[i], b = triangles[i + 2] - triangles[i];
    area += std::abs(double(a.x) * b.y - double(a.y) * b.x) / 2;
  }
  return area;
}

TEST(Lasso, ClosesAnOpenRingAlongItsOwnCurve) {
  const Path open = Arc(0, 5.8f);
  for (const Path& closed : {lasso::CloseSmooth(open), lasso::TrimAndClose(open)}) {
    ASSERT_GT(closed.size(), 10u);
    EXPECT_LT(Length(closed.back() - closed.front()), 0.01f);
    for (const Vec2& point : closed) EXPECT_NEAR(Length(point - Vec2{200, 200}), 100, 9);
  }
}

TEST(Lasso, CutsEndsThatCrossedEachOther) {
  Path path = Arc(0, 6.28f);
  path.insert(path.begin(), {{340, 190}, {320, 194}});  // came from outside, leaves to the outside
  path.push_back({340, 215});
  const auto reach = [](const Path& p) { return std::ranges::max(p, {}, &Vec2::x).x; };
  EXPECT_LT(reach(lasso::TrimAndClose(path)), 330);
  EXPECT_GE(reach(lasso::CloseSmooth(path)), 340) << "the cutter keeps every point";
}

TEST(Lasso, ATapHasNoOutline) {
  for (const Path& tap : {Path{}, Path{{5, 5}}, Path{{5, 5}, {6, 5}}, Path(9, Vec2{5, 5})}) {
    EXPECT_TRUE(lasso::TrimAndClose(tap).empty());
    EXPECT_TRUE(lasso::CloseSmooth(tap).empty());
  }
}

TEST(Polygon, FillsByWinding) {
  const Path square{{0, 0}, {100, 0}, {100, 100}, {0, 100}};
  const Path hole{{25, 25}, {25, 75}, {75, 75}, {75, 25}};  // the other way round
  const Path inner{{25, 25}, {75, 25}, {75, 75}, {25, 75}};
  const struct {
    const char* what;
    std::vector<Path> paths;
    double area;
  } cases[] = {
      {"square", {square}, 10000},
      {"hole", {square, hole}, 7500},
      {"twice inside counts once", {square, inner}, 10000},
      {"bow tie", {{{0, 0}, {100, 100}, {100, 0}, {0, 100}}}, 5000},
      {"pentagram with its middle",
       {{{50, 0}, {79.39f, 90.45f}, {2.45f, 34.55f}, {97.55f, 34.55f}, {20.61f, 90.45f}}},
       2806},
      {"every point doubled",
       {{{0, 0}, {0, 0}, {100, 0}, {100, 0}, {100, 100}, {100, 100}, {0, 100}, {0, 100}}},
       10000},
      {"a line", {{{0, 0}, {50, 50}, {100, 100}}}, 0},
      {"nothing", {}, 0},
      {"two points and not a number", {{{0, 0}, {1, NAN}, {9, 9}}}, 0},
      {"far away", {{{0, 0}, {3e38f, 0}, {3e38f, 3e38f}}}, 0},
      {"there and back", {{{600, 600}, {600, 610}, {600, 610}, {600, 600}}}, 0},
  };
  for (const auto& [what, paths, area] : cases) EXPECT_NEAR(Area(polygon::Triangles(paths)), area, 5) << what;
}

TEST(Polygon, AScribbleCoversWhatItWindsAround) {
  std::mt19937 random(7);
  Path scribble;
  for (int i = 0; i < 40; ++i) scribble.push_back({float(random() % 200), float(random() % 200)});
  scribble.push_back(scribble.front());
  int inside = 0;
  for (int y = 0; y < 200; ++y)
    for (int x = 0; x < 200; ++x) inside += polygon::WindingNumber(scribble, {x + 0.5f, y + 0.5f}) != 0;
  EXPECT_NEAR(Area(polygon::Triangles(std::vector<Path>{scribble})), inside, 400);
}

}  // namespace
}  // namespace engine
