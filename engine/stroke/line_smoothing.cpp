#include "engine/stroke/line_smoothing.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

namespace engine {
namespace {

// In tremors.
constexpr float kReach = 30;
constexpr float kOff = 0.8f;     // that the line may lie beside its curve, in the root of the mean square
constexpr float kApart = 0.26f;  // that another curve through it may lie beside that one
constexpr float kMost = 5;       // of a hand that trembles more
constexpr float kUnrest = 10;    // most of a tremor goes in the filter that rounds corners

constexpr std::size_t kReport = 4;  // points that it makes of a report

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

struct Guess {
  Vec2 place;
  float sure = 0;  // 0 to 1: the line would have steps where one more or less counts
};

// Where the curve that the places lie on is at one of them, unless they lie on more than one.
Guess PlaceOnCurve(const Places& places, float at, float tremor) {
  const auto square = [](Vec2 v) { return v.x * v.x + v.y * v.y; };
  const auto part = [&](int shape) { return PartOf(places, kShapes[shape]) * kShapes[shape].Between(at); };
  const auto sure = [&](float far, float farthest) { return std::clamp(2 - 2 * far / (farthest * tremor), 0.f, 1.f); };
  const Vec2 other = part(Turn) + part(Wave);
  const float agrees = sure(Length(other), kApart);
  if (agrees == 0) return {};
  Vec2 place = other * 0.5f;  // between the curve with it and the one without, which trembles less
  float off = 0;
  for (const Vec2 reported : places) off += square(reported);
  for (const int shape : {Level, Slope, Bend}) {
    const Vec2 share = PartOf(places, kShapes[shape]);
    place = place + share * kShapes[shape].Between(at);
    off -= square(share) * kShapes[shape].squares;
  }
  const float far = Length(place);
  return {place * (far > tremor ? tremor / far : 1), agrees * sure(std::sqrt(std::max(off, 0.f) / kCount), kOff)};
}

// How far the middle one of three points lies beside the other two, and on which side.
float Beside(Vec2 a, Vec2 b, Vec2 c) {
  const Vec2 ab = b - a, ac = c - a;
  const float longest = std::max({Length(ab), Length(ac), Length(c - b)});
  return longest > 0 ? (ab.x * ac.y - ab.y * ac.x) / longest : 0;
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
  Passed next{point, way, last.sum.And(last.point, point, double(way) - last.way), last.unrest};
  if (const std::size_t count = points_.size(); count >= 2 * kReport) {
    const Passed& middle = points_[count - kReport];
    next.beside = Beside(points_[count - 2 * kReport].point, middle.point, point);
    next.unrest -= (double(way) - last.way) * next.beside * middle.beside;
  }
  points_.push_back(next);
  return way;
}

void SmoothedLine::ForgetBefore(float way) {
  way -= Reach();
  while (points_.size() > 2 * kReport && points_[1].way < way) points_.pop_front();
}

SmoothedLine::Point SmoothedLine::FirstFrom(double way) const {
  return std::ranges::lower_bound(points_, way, {}, &Passed::way);
}

SmoothedLine::Sum SmoothedLine::SumTo(double way, Point& next) const {
  constexpr int kFar = 8;  // mostly it is one of the next few; a hand that rests tells of thousands
  if (points_.end() - next > kFar && next[kFar].way < way)
    next = std::ranges::lower_bound(next + kFar, points_.end(), way, {}, &Passed::way);
  while (next != points_.end() && next->way < way) ++next;
  if (next == points_.end()) return points_.back().sum;
  if (next == points_.begin()) return next->sum;
  const Passed& before = *(next - 1);
  const double step = way - before.way;
  const float part = float(step / (double(next->way) - before.way));
  return before.sum.And(before.point, before.point + (next->point - before.point) * part, step);
}

// A line that is meant turns to one side for a while. One that trembles turns to and fro with each report.
float SmoothedLine::TremorAround(float way) const {
  const Passed &from = *FirstFrom(way - Reach()), &to = *FirstFrom(std::min(way + Reach(), points_.back().way));
  const double unrest = (to.unrest - from.unrest) / std::max(double(to.way) - from.way, 1e-6);
  return std::clamp(kUnrest * float(std::sqrt(std::max(unrest, 0.))), tremor_, kMost * tremor_);
}

Vec2 SmoothedLine::PlaceOf(Vec2 point, float way) const {
  if (tremor_ <= 0) return point;
  const float tremor = TremorAround(way), passed = way - points_.front().way, left = points_.back().way - way;
  Vec2 place = point;
  float unsure = 1;
  // Corners stay where they are: there is less and less of the same curve around them.
  for (float reach = std::min(Reach(), std::max(passed, left)); reach > tremor_ && unsure > 0; reach *= kNarrower) {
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
    const Guess guess = PlaceOnCurve(places, float(before / stretch) - 0.5f, tremor);
    place = place + guess.place * (unsure * guess.sure);
    unsure *= 1 - guess.sure;
  }
  return place;
}

}  // namespace engine
