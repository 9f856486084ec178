#pragma once
// Some screens tell of each finger by itself. While one of two is a step ahead, a drag looks like a pinch, and a pinch
// like a drag: who compares them waits for both.

#include <array>

#include "kit/input/touch.h"

class FingerSteps {
 public:
  void begin() { steps_ = {}; }  // with other fingers

  // Asked once for each event. The clock doesn't tell, as a busy machine hears of both late; but one that is silent
  // while the other makes two steps rests.
  bool isOneAhead(const Touch& a, const Touch& b) {
    steps_[0] += a.phase() != Phase::Stationary;
    steps_[1] += b.phase() != Phase::Stationary;
    if (steps_[0] == 0 || steps_[1] == 0) return steps_[0] + steps_[1] < 2;
    steps_ = {};
    return false;
  }

 private:
  std::array<int, 2> steps_{};  // of each, since both were last heard of
};
