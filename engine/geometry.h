#pragma once
// Points and rectangles of the engine. Canvas points unless a name says otherwise; y grows downward.

#include <algorithm>
#include <cmath>
#include <vector>

namespace engine {

struct Vec2 {
  float x = 0, y = 0;
  friend Vec2 operator+(Vec2 a, Vec2 b) { return {a.x + b.x, a.y + b.y}; }
  friend Vec2 operator-(Vec2 a, Vec2 b) { return {a.x - b.x, a.y - b.y}; }
  friend Vec2 operator*(Vec2 a, float s) { return {a.x * s, a.y * s}; }
  friend bool operator==(Vec2, Vec2) = default;
};
inline float Length(Vec2 v) { return std::hypot(v.x, v.y); }
inline Vec2 Turned(Vec2 v, float radians) {  // clockwise, as y grows downward
  const float c = std::cos(radians), s = std::sin(radians);
  return {v.x * c - v.y * s, v.x * s + v.y * c};
}

// A new rectangle is the empty one, which unites with any other to that other.
struct Rect {
  float x = 0, y = 0, width = -1, height = -1;

  bool IsEmpty() const { return width < 0 || height < 0; }
  void Unite(const Rect& other) {
    if (other.IsEmpty()) return;
    if (IsEmpty()) {
      *this = other;
      return;
    }
    const float right = std::max(x + width, other.x + other.width);
    const float bottom = std::max(y + height, other.y + other.height);
    x = std::min(x, other.x);
    y = std::min(y, other.y);
    width = right - x;
    height = bottom - y;
  }
  friend bool operator==(const Rect&, const Rect&) = default;
};

// Joins a rectangle to one that lies near it, so that a few of them cover all without much in between.
inline void AddBox(std::vector<Rect>& boxes, const Rect& added) {
  constexpr std::size_t kMost = 32;
  constexpr float kMuch = 3;
  const auto areaOf = [](const Rect& rect) { return rect.width * rect.height; };
  for (Rect& box : boxes) {
    Rect both = box;
    both.Unite(added);
    if (areaOf(both) > kMuch * (areaOf(box) + areaOf(added)) && boxes.size() < kMost) continue;
    box = both;
    return;
  }
  boxes.push_back(added);
}

}  // namespace engine
