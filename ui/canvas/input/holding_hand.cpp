#include "ui/canvas/input/holding_hand.h"

#include <algorithm>

#include "services/app.h"

namespace {

constexpr double kSettled = 0.15, kThumbSettled = 0.1;  // seconds; the latter at the screen's side
constexpr double kDot = 0.3;                            // seconds that a finger stays down for one, at most
constexpr double kGrip = 15;                            // points from the screen's side where a hand may hold it…
constexpr double kComesIn = 20;                         // …and which it leaves when it draws

double fromSide(QPointF place) {  // of the screen, from the nearest one
  const QSizeF screen = app().device.screen;
  return std::min({place.x(), place.y(), screen.width() - place.x(), screen.height() - place.y()});
}

}  // namespace

bool isAtSide(const Touch& finger) { return fromSide(finger.startLocationInView(nullptr)) < kGrip; }

bool HoldingHand::isResting(const Ref<Touch>& finger, double time) {
  FingerRest& rest = fingers_[finger];
  return time - rest.landed() >= (isAtSide(*finger) ? kThumbSettled : kSettled) && rest.isCalmHand(time);
}

bool HoldingHand::comesIn(const Ref<Touch>& finger) const {
  const double way = fromSide(finger->locationInView(nullptr)) - fromSide(finger->startLocationInView(nullptr));
  return holding_.contains(finger) && isAtSide(*finger) && way >= kComesIn;
}

bool HoldingHand::goesOn(const Ref<Touch>& before, const Ref<Touch>& finger) {
  if (!holding_.removeOne(before)) return false;
  holding_.append(finger);
  return true;
}

bool HoldingHand::takeDotBack(const Ref<Touch>& finger) {
  return dots_.removeIf([&](const QuilloraTouch& dot) { return dot.touch == finger; }) > 0;
}

void HoldingHand::lifted(const Touches& fingers) {
  holding_.removeIf([](const Ref<Touch>& finger) { return FingersDown::isGone(*finger); });
  for (auto& finger : fingers) {
    if (!holding_.contains(finger) || finger->phase() == Phase::Cancelled) continue;
    const double time = finger->timestamp();
    FingerRest& rest = fingers_[finger];
    if (rest.isCalmHand(time) && time - rest.landed() <= kDot) dots_.append(sampler_.touchFromUITouch(finger));
  }
}

bool HoldingHand::hasLeftDots() const {
  return std::ranges::any_of(dots_, [](const QuilloraTouch& dot) { return FingersDown::isGone(*dot.touch); });
}

QList<QuilloraTouch> HoldingHand::takeDots() {
  QList<QuilloraTouch> left;
  dots_.removeIf([&](const QuilloraTouch& dot) {
    if (!FingersDown::isGone(*dot.touch)) return false;
    left.append(dot);
    return true;
  });
  return left;
}

void HoldingHand::forget() {
  holding_.clear();
  dots_.clear();
}
