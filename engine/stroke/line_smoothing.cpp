#include "engine/stroke/line_smoothing.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace engine {
namespace {

constexpr float kReach = 24;       // reported pixels
constexpr int kSide = 12;          // places that are looked at, before and after
constexpr float kOff = 0.7f;       // reported pixels that the line may lie beside its curve
constexpr float kNarrower = 0.6f;  // where it does, there is a corner: less of it is one curve

// What is least far from all places: a + b u + c u², for u from -1 to 1. Only `a`, the middle, is asked for.
struct Fit {
  Vec2 middle;
  float off = 0;  // of the place that lies farthest from it
};
Fit FitCurve(const std::array<Vec2, 2 * kSide + 1>& places) {
  constexpr int kCount = 2 * kSide + 1;
  float squares = 0, fourths = 0;
  Vec2 sum, slope, bend;
  for (int i = 0; i < kCount; ++i) {
    const float u = float(i - kSide) / kSide;
    squares += u * u, fourths += u * u * u * u;
    sum = sum + places[i], slope = slope + places[i] * u, bend = bend + places[i] * (u * u);
  }
  const float scale = 1 / (kCount * fourths - squares * squares);
  const Vec2 a = (sum * fourths - bend * squares) * scale, b = slope * (1 / squares);
  const Vec2 c = (bend * float(kCount) - sum * squares) * scale;
  Fit fit{a};
  for (int i = 0; i < kCount; ++i) {
    const float u = float(i - kSide) / kSide;
    fit.off = std::max(fit.off, Length(a + b * u + c * (u * u) - places[i]));
  }
  return fit;
}

}  // namespace

std::vector<Vec2> SmoothedLine::Of(const std::vector<Vec2>& points, float pixel) {
  SmoothedLine line;
  line.SetPixel(pixel);
  std::vector<float> ways;
  for (const Vec2 point : points) ways.push_back(line.Append(point));
  std::vector<Vec2> places;
  for (std::size_t i = 0; i < points.size(); ++i) places.push_back(line.PlaceOf(points[i], ways[i]));
  return places;
}

float SmoothedLine::Reach() const { return kReach * pixel_; }

float SmoothedLine::Append(Vec2 point) {
  points_.push_back({point, points_.empty() ? 0 : points_.back().way + Length(point - points_.back().point)});
  return points_.back().way;
}

void SmoothedLine::ForgetBefore(float way) {
  way -= Reach();
  while (points_.size() > 2 && points_[1].way < way) points_.pop_front();
}

Vec2 SmoothedLine::At(float way) const {
  const auto next = std::ranges::lower_bound(points_, way, {}, &Passed::way);
  if (next == points_.begin()) return points_.front().point;
  if (next == points_.end()) return points_.back().point;
  const Passed& before = *(next - 1);
  return before.point + (next->point - before.point) * ((way - before.way) / (next->way - before.way));
}

Vec2 SmoothedLine::PlaceOf(Vec2 point, float way) const {
  if (pixel_ <= 0) return point;
  // Ends and corners stay where they are: there is less and less of the same curve around them.
  float reach = std::min({Reach(), way - points_.front().way, points_.back().way - way});
  for (; reach > pixel_; reach *= kNarrower) {
    std::array<Vec2, 2 * kSide + 1> places;
    for (int i = 0; i <= 2 * kSide; ++i) places[i] = At(way + reach * float(i - kSide) / kSide) - point;
    const Fit fit = FitCurve(places);
    if (fit.off > kOff * pixel_) continue;
    const float far = Length(fit.middle), most = pixel_ / 2;
    return point + fit.middle * (far > most ? most / far : 1);
  }
  return point;
}

}  // namespace engine
