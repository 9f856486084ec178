#include "engine/fill/lasso.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace engine::lasso {
namespace {

constexpr float kWindowOfLength = 0.05f, kWindowLimit = 30;  // how much of an end tells its direction
constexpr float kTrimOfGap = 1, kTrimOfSize = 0.4f;
constexpr float kFlatness = 0.5f;
constexpr int kDeepest = 10;

float Distance(Vec2 a, Vec2 b) { return Length(b - a); }
Vec2 Middle(Vec2 a, Vec2 b) { return (a + b) * 0.5f; }

float PathLength(const Path& path) {
  float length = 0;
  for (std::size_t i = 1; i < path.size(); ++i) length += Distance(path[i - 1], path[i]);
  return length;
}

// A pen that rests sends the same point many times.
bool IsTap(const Path& path) {
  return path.size() < 3 || std::ranges::all_of(path, [&](Vec2 p) { return Distance(path[0], p) < 1e-3f; });
}

float DirectionWindow(const Path& path) { return std::min(kWindowOfLength * PathLength(path), kWindowLimit); }

// Where the line is heading at its end point `first`, as a unit vector; zero when it has no direction there.
template <class Iterator>
Vec2 DirectionOfEnd(Iterator first, Iterator end, float window) {
  Vec2 sum;
  float travelled = 0;
  int count = 0;
  for (auto point = first; point != end; ++point) {
    travelled += Distance(*first, *point);
    if (travelled > window) break;
    sum = sum + *point;
    ++count;
  }
  const Vec2 direction = *first - sum * (1.0f / count);
  const float length = Length(direction);
  return length > 1e-6f ? direction * (1 / length) : Vec2{};
}

Path Close(Path path, float window) {
  const Vec2 start = DirectionOfEnd(path.begin(), path.end(), window);
  const Vec2 end = DirectionOfEnd(path.rbegin(), path.rend(), window);
  const Vec2 first = path.front(), last = path.back();
  const float reach = Distance(last, first) / 2;
  FlattenBezier(last, last + end * reach, first + start * reach, first, path);
  return path;
}

float DistanceFromLine(Vec2 point, Vec2 from, Vec2 to) {
  const float length = Distance(from, to);
  if (length < 1e-6f) return Distance(from, point);
  return std::abs((to.x - from.x) * (from.y - point.y) - (from.x - point.x) * (to.y - from.y)) / length;
}

void Flatten(Vec2 p0, Vec2 c1, Vec2 c2, Vec2 p3, int depth, Path& path) {
  if (depth > kDeepest) return;
  if (DistanceFromLine(c1, p0, p3) + DistanceFromLine(c2, p0, p3) < kFlatness) {
    path.push_back(p3);
    return;
  }
  const Vec2 p01 = Middle(p0, c1), p12 = Middle(c1, c2), p23 = Middle(c2, p3);
  const Vec2 p012 = Middle(p01, p12), p123 = Middle(p12, p23), middle = Middle(p012, p123);
  Flatten(p0, p01, p012, middle, depth + 1, path);
  Flatten(middle, p123, p23, p3, depth + 1, path);
}

}  // namespace

void FlattenBezier(Vec2 from, Vec2 control1, Vec2 control2, Vec2 to, Path& path) {
  Flatten(from, control1, control2, to, 0, path);
}

Path CloseSmooth(Path path) {
  if (IsTap(path)) return {};
  const float window = DirectionWindow(path);
  return Close(std::move(path), window);
}

Path KeepCorners(Path path) { return IsTap(path) ? Path() : path; }

Path TrimAndClose(const Path& path) {
  if (IsTap(path)) return {};
  const Vec2 middle = Middle(path.front(), path.back());
  const auto [left, right] = std::ranges::minmax(path, {}, &Vec2::x);
  const auto [top, bottom] = std::ranges::minmax(path, {}, &Vec2::y);
  const float gap = std::min(kTrimOfGap * Distance(path.front(), path.back()),
                             kTrimOfSize * std::min(right.x - left.x, bottom.y - top.y));
  auto outside = [&](Vec2 point) { return Distance(middle, point) > gap; };
  const auto first = std::ranges::find_if(path, outside);
  const auto last = std::find_if(path.rbegin(), std::make_reverse_iterator(first), outside).base();
  if (std::distance(first, last) < 3) return {};
  return Close(Path(first, last), DirectionWindow(path));
}

}  // namespace engine::lasso
