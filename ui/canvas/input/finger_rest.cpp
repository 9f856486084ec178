#include "ui/canvas/input/finger_rest.h"

#include <algorithm>
#include <cmath>

namespace {
constexpr double kAveragedOver = 0.05, kThereAndBack = 0.2;  // seconds; the latter: of a slow tremble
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

void SlowTremble::move(QPointF place, double time) {
  trail_.append({time, place, place});
  while (trail_.size() > 1 && trail_[1].time <= time - kThereAndBack) trail_.removeFirst();
  const double begins = std::max(trail_.first().time, time - kThereAndBack);
  if (time <= begins) return;
  QPointF sum;  // each place lasts until the next one
  for (int i = 0; i + 1 < trail_.size(); ++i)
    sum += trail_[i].place * (trail_[i + 1].time - std::max(trail_[i].time, begins));
  trail_.last().middle = sum / (time - begins);
}

double SlowTremble::wayOfMiddle(double since) const {
  double way = 0;
  for (const Moment& moment : trail_)
    if (const QPointF on = middle() - moment.middle; moment.time >= since)
      way = std::max({way, std::abs(on.x()), std::abs(on.y())});
  return way;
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
  slowly_.land(place, time);
  everywhere_.add(place);
  start_ = last_ = place;
  landed_ = time;
}

void FingerRest::move(QPointF place, double time) {
  const QPointF around = steady_.move(place, time);
  slowly_.move(place, time);
  last_ = place;
  everywhere_.add(place);
  farthest_ = std::max(farthest_, std::hypot(place.x() - start_.x(), place.y() - start_.y()));
  if (time - landed_ < kSettled) return;
  calm_.add(around);
  slowlyCalm_.add(slowly_.middle());
  goes_ = std::max(goes_, slowly_.wayOfMiddle(landed_ + kSettled));
}

bool FingerRest::isResting(double time) {
  move(last_, time);
  return farthest_ <= kNear && calm_.isWithin(kCalm);
}

bool FingerRest::isCalmHand(double time) {
  move(last_, time);
  return everywhere_.isWithin(kTrembling) && slowlyCalm_.isWithin(kCalm) && goes_ <= kGoes;
}
