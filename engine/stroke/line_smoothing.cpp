#include "engine/stroke/line_smoothing.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

namespace engine {
namespace {

// In tremors.
constexpr float kReach = 30;
constexpr float kOff = 0.6f;    // that the line may lie beside its curve, in the root of the mean square
constexpr float kAgree = 0.2f;  // between two curves through it

constexpr float kNarrower = 0.6f;                 // where there is more than one curve: less of the line is simpler
constexpr int kSide = 8, kCount = 2 * kSide + 1;  // places that are looked at, before and after
using Places = std::array<Vec2, kCount>;

// Shapes that have nothing in common: how much of each there is in a line can be told by itself.
struct Shape {
  std::array<float, kCount> at{};
  float squares = 0;  // their sum

  float Between(float place) const {
    const int i = std::clamp(int(place), 0, kCount - 2);
    return std::lerp(at[i], at[i + 1], place - float(i));
  }
};
enum { Level, Slope, Bend, Turn, Wave, kShapeCount };

constexpr std::array<Shape, kShapeCount> kShapes = [] {
  std::array<Shape, kShapeCount> shapes;
  constexpr int kPowers[]{0, 1, 2, 3, 4};
  const auto product = [](const Shape& a, const Shape& b) {
    float sum = 0;
    for (int i = 0; i < kCount; ++i) sum += a.at[i] * b.at[i];
    return sum;
  };
  for (int k = 0; k < kShapeCount; ++k) {
    Shape& shape = shapes[k];
    shape.at.fill(1);
    for (int i = 0; i < kCount; ++i)
      for (int power = 0; power < kPowers[k]; ++power) shape.at[i] *= float(i - kSide) / kSide;
    for (int before = 0; before < k; ++before) {
      const float common = product(shape, shapes[before]) / shapes[before].squares;
      for (int i = 0; i < kCount; ++i) shape.at[i] -= common * shapes[before].at[i];
    }
    shape.squares = product(shape, shape);
  }
  return shapes;
}();

Vec2 PartOf(const Places& places, const Shape& shape) {
  Vec2 sum;
  for (int i = 0; i < kCount; ++i) sum = sum + places[i] * shape.at[i];
  return sum * (1 / shape.squares);
}

// Where the curve that the places lie on is at one of them: none where they lie on more than one.
std::optional<Vec2> PlaceOnCurve(const Places& places, float at, float tremor) {
  const auto square = [](Vec2 v) { return v.x * v.x + v.y * v.y; };
  const auto part = [&](int shape) { return PartOf(places, kShapes[shape]) * kShapes[shape].Between(at); };
  const Vec2 other = part(Turn) + part(Wave);
  if (Length(other) > kAgree * tremor) return {};
  Vec2 place = other * 0.5f;  // between the curve with it and the one without, which trembles less
  float off = 0;
  for (const Vec2 reported : places) off += square(reported);
  for (const int shape : {Level, Slope, Bend}) {
    const Vec2 share = PartOf(places, kShapes[shape]);
    place = place + share * kShapes[shape].Between(at);
    off -= square(share) * kShapes[shape].squares;
  }
  if (off > kCount * kOff * kOff * tremor * tremor) return {};
  return place;
}

}  // namespace

SmoothedLine::Sum SmoothedLine::Sum::And(Vec2 from, Vec2 to, double way) const {
  return {x + way * (double(from.x) + to.x) / 2, y + way * (double(from.y) + to.y) / 2};
}

std::vector<Vec2> SmoothedLine::Of(const std::vector<Vec2>& points, float tremor) {
  SmoothedLine line;
  line.SetTremor(tremor);
  std::vector<float> ways;
  for (const Vec2 point : points) ways.push_back(line.Append(point));
  std::vector<Vec2> places;
  for (std::size_t i = 0; i < points.size(); ++i) places.push_back(line.PlaceOf(points[i], ways[i]));
  return places;
}

float SmoothedLine::Reach() const { return kReach * tremor_; }

float SmoothedLine::Append(Vec2 point) {
  if (points_.empty()) return points_.push_back({point}), 0;
  const Passed& last = points_.back();
  const float way = last.way + Length(point - last.point);
  points_.push_back({point, way, last.sum.And(last.point, point, double(way) - last.way)});
  return way;
}

void SmoothedLine::ForgetBefore(float way) {
  way -= Reach();
  while (points_.size() > 2 && points_[1].way < way) points_.pop_front();
}

SmoothedLine::Point SmoothedLine::FirstFrom(double way) const {
  return std::ranges::lower_bound(points_, way, {}, &Passed::way);
}

SmoothedLine::Sum SmoothedLine::SumTo(double way, Point& next) const {
  while (next != points_.end() && next->way < way) ++next;
  if (next == points_.end()) return points_.back().sum;
  if (next == points_.begin()) return next->sum;
  const Passed& before = *(next - 1);
  const double step = way - before.way;
  const float part = float(step / (double(next->way) - before.way));
  return before.sum.And(before.point, before.point + (next->point - before.point) * part, step);
}

Vec2 SmoothedLine::PlaceOf(Vec2 point, float way) const {
  if (tremor_ <= 0) return point;
  const float passed = way - points_.front().way, left = points_.back().way - way;
  // Corners stay where they are: there is less and less of the same curve around them.
  for (float reach = std::min(Reach(), std::max(passed, left)); reach > tremor_; reach *= kNarrower) {
    // The mean of each stretch: single places would beat with the stairs of a mouse.
    const float before = std::min(reach, passed), after = std::min(reach, left);
    const double start = double(way) - before, stretch = (double(before) + after) / kCount;
    Places places;
    Point next = FirstFrom(start);
    Sum last = SumTo(start, next);
    for (int i = 0; i < kCount; ++i) {
      const Sum sum = SumTo(start + stretch * (i + 1), next);
      places[i] = Vec2{float((sum.x - last.x) / stretch), float((sum.y - last.y) / stretch)} - point;
      last = sum;
    }
    const auto place = PlaceOnCurve(places, float(before / stretch) - 0.5f, tremor_);
    if (!place) continue;
    const float far = Length(*place);
    return point + *place * (far > tremor_ ? tremor_ / far : 1);
  }
  return point;
}

}  // namespace engine
