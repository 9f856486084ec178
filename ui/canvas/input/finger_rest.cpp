#include "ui/canvas/input/finger_rest.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kAveragedOver = 0.05;  // seconds

}  // namespace

void SteadyPlace::land(QPointF place, double time) {
  last_ = average_ = place;
  time_ = time;
}

QPointF SteadyPlace::move(QPointF place, double time) {
  // Until now it lay where it was last.
  average_ = last_ + (average_ - last_) * std::exp(-std::max(time - time_, 0.) / kAveragedOver);
  time_ = time;
  last_ = place;
  return average_;
}

void FingerRest::land(QPointF place, double time) {
  *this = {};
  steady_.land(place, time);
  start_ = last_ = place;
  landed_ = time;
}

void FingerRest::move(QPointF place, double time) {
  const QPointF around = steady_.move(place, time);
  last_ = place;
  farthest_ = std::max(farthest_, std::hypot(place.x() - start_.x(), place.y() - start_.y()));
  if (time - landed_ < kSettled) return;
  const QRectF here(around, QSizeF());
  if (!std::exchange(settled_, true)) calm_ = here;
  calm_.setCoords(std::min(calm_.left(), here.x()), std::min(calm_.top(), here.y()), std::max(calm_.right(), here.x()),
                  std::max(calm_.bottom(), here.y()));
}

bool FingerRest::isResting(double time) {
  move(last_, time);
  return farthest_ <= kNear && calm_.width() <= kCalm && calm_.height() <= kCalm;
}
