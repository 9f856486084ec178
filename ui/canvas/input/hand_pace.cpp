#include "ui/canvas/input/hand_pace.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kStep = 5;      // drawable pixels; less may be a tremor
constexpr double kPause = 0.05;  // seconds for a step

}  // namespace

void HandPace::move(QPointF place, double time, float pressure) {
  const double step = std::hypot(place.x() - last_.x(), place.y() - last_.y());
  if (step < kStep) return;
  way_ += step;
  seconds_ += std::clamp(time - time_, 0.0, kPause);
  force_ += step * pressure;
  land(place, time);
}

std::optional<Pace> HandPace::mean() const {
  if (seconds_ <= 0) return {};
  return Pace{way_ / seconds_, float(force_ / way_)};
}
