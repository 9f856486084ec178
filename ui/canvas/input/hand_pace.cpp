#include "ui/canvas/input/hand_pace.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kStep = 5;        // drawable pixels; less may be a tremor
constexpr double kPause = 0.05;    // seconds for a step
constexpr double kStretch = 0.04;  // seconds; less wouldn't do where reports come late and together

}  // namespace

void HandPace::move(QPointF place, double time, float pressure) {
  const double step = std::hypot(place.x() - last_.x(), place.y() - last_.y());
  if (step < kStep) return;
  if (stretches_.empty() || stretches_.back().seconds >= kStretch) stretches_.emplace_back();
  Stretch& now = stretches_.back();
  now.way += step;
  now.seconds += std::clamp(time - time_, 0.0, kPause);
  now.force += step * pressure;
  land(place, time);
}

// A line by hand is as thick everywhere as the quickest stretch around makes it.
std::optional<Pace> HandPace::mean() const {
  if (stretches_.empty()) return {};
  const auto speed = [](const Stretch& stretch) { return stretch.way / std::max(stretch.seconds, kStretch); };
  double way = 0, speeds = 0, force = 0;
  for (std::size_t i = 0; i < stretches_.size(); ++i) {
    double quickest = speed(stretches_[i]);
    if (i > 0) quickest = std::max(quickest, speed(stretches_[i - 1]));
    if (i + 1 < stretches_.size()) quickest = std::max(quickest, speed(stretches_[i + 1]));
    way += stretches_[i].way;
    speeds += stretches_[i].way * quickest;
    force += stretches_[i].force;
  }
  return Pace{speeds / way, float(force / way)};
}
