#pragma once
// Turns pages by the wheel. A touchpad sends one sweep as many small moves; only the first of them counts.

#include "kit/view.h"
#include "services/loop.h"

class WheelSteps {
 public:
  int pagesFor(const Wheel& wheel) {  // −1, 0 or 1
    constexpr double kRest = 0.15;    // seconds between two sweeps
    const double way = wheel.delta.x() + wheel.delta.y();
    if (way == 0) return 0;
    const double before = std::exchange(last_, loop().now());
    return last_ - before < kRest ? 0 : way < 0 ? 1 : -1;
  }

 private:
  double last_ = -1;
};
