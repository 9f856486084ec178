#include "ui/canvas/input/finger_rest.h"

#include <algorithm>
#include <cmath>

void FingerRest::land(QPointF place, double time) {
  *this = {};
  start_ = last_ = average_ = place;
  landed_ = time_ = time;
}

void FingerRest::move(QPointF place, double time) {
  // Until now it lay where it was last.
  average_ = last_ + (average_ - last_) * std::exp(-std::max(time - time_, 0.) / kAveragedOver);
  time_ = time;
  last_ = place;
  farthest_ = std::max(farthest_, std::hypot(place.x() - start_.x(), place.y() - start_.y()));
  if (time - landed_ < kSettled) return;
  const QRectF here(average_, QSizeF());
  if (!std::exchange(settled_, true)) calm_ = here;
  calm_.setCoords(std::min(calm_.left(), here.x()), std::min(calm_.top(), here.y()), std::max(calm_.right(), here.x()),
                  std::max(calm_.bottom(), here.y()));
}

bool FingerRest::isResting(double time) {
  move(last_, time);
  return farthest_ <= kNear && calm_.width() <= kCalm && calm_.height() <= kCalm;
}
