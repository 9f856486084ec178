#include "ui/canvas/input/finger_rest.h"

#include <algorithm>
#include <cmath>

void SteadyPlace::land(QPointF place, double time) {
  last_ = average_ = place;
  time_ = time;
}

QPointF SteadyPlace::move(QPointF place, double time) {
  // Until now it lay where it was last.
  average_ = last_ + (average_ - last_) * std::exp(-std::max(time - time_, 0.) / averagedOver_);
  time_ = time;
  last_ = place;
  return average_;
}

void FingerRest::Extent::add(QPointF place) {
  least = {std::min(least.x(), place.x()), std::min(least.y(), place.y())};
  most = {std::max(most.x(), place.x()), std::max(most.y(), place.y())};
}

bool FingerRest::Extent::isWithin(double points) const {
  return most.x() - least.x() <= points && most.y() - least.y() <= points;
}

void FingerRest::land(QPointF place, double time) {
  *this = {};
  steady_.land(place, time);
  slowlySteady_.land(place, time);
  everywhere_.add(place);
  start_ = last_ = place;
  landed_ = time;
}

void FingerRest::move(QPointF place, double time) {
  const QPointF around = steady_.move(place, time), slowlyAround = slowlySteady_.move(place, time);
  last_ = place;
  everywhere_.add(place);
  farthest_ = std::max(farthest_, std::hypot(place.x() - start_.x(), place.y() - start_.y()));
  if (time - landed_ < kSettled) return;
  calm_.add(around);
  slowlyCalm_.add(slowlyAround);
}

bool FingerRest::isResting(double time) {
  move(last_, time);
  return farthest_ <= kNear && calm_.isWithin(kCalm);
}

bool FingerRest::isCalmHand(double time) {
  move(last_, time);
  return everywhere_.isWithin(kTrembling) && slowlyCalm_.isWithin(kCalm);
}
