#pragma once
// The one or two fingers that hold a guide by its body: one moves it, two also scale and turn it.

#include <functional>

#include "kit/input/touch.h"
#include "ui/canvas/guides/ruler_geometry.h"

class BodyGrip {
 public:
  explicit BodyGrip(std::function<QPointF(const Ref<Touch>&)> locate) : locate_(std::move(locate)) {}

  bool isHeld() const { return !fingers_.isEmpty(); }
  void add(const Ref<Touch>& touch) {
    if (fingers_.size() == 2) return;
    fingers_.append(touch);
    previous_ = span();
  }
  void remove(const Touches& touches) {
    fingers_.removeIf([&](const Ref<Touch>& finger) { return touches.contains(finger); });
    if (isHeld()) previous_ = span();
  }
  // What the fingers did since the last time. Only while it is held.
  TwoFingers takeMovement() { return {std::exchange(previous_, span()), span()}; }

 private:
  QLineF span() const { return {locate_(fingers_.first()), locate_(fingers_.last())}; }

  std::function<QPointF(const Ref<Touch>&)> locate_;
  Touches fingers_;
  QLineF previous_;
};
