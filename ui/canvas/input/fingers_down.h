#pragma once
// How each finger that is down rests. One that loses touch for a moment and comes back to the same place has never
// left.

#include "kit/input/touch.h"
#include "ui/canvas/input/finger_rest.h"

class FingersDown {
 public:
  explicit FingersDown(const View& canvas) : canvas_(canvas) {}

  Ref<Touch> land(const Ref<Touch>& finger);  // answers what it was before it lost touch; null: it is a new one
  void move(const Touches& fingers);
  FingerRest& operator[](const Ref<Touch>& finger) { return known_[finger].rest; }
  // One that had done something else before it lost touch leaves no dot when it lifts.
  void spend(const Ref<Touch>& finger) { known_[finger].isSpent = true; }
  bool isSpent(const Ref<Touch>& finger) { return known_[finger].isSpent; }

  static constexpr double kBounce = 0.03;   // seconds without touch, at most
  static bool isGone(const Touch& finger);  // it has lifted, and won't come back

 private:
  struct Finger {
    FingerRest rest;
    bool isSpent = false;
  };

  const View& canvas_;
  std::map<Ref<Touch>, Finger> known_;  // those that have lifted stay for a moment
};
