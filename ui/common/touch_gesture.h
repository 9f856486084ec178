#pragma once
// Tells the moment a finger lands. It stands beside pans, pinches and scrolls on the same view without getting in their
// way.

#include "kit/input/gesture.h"

class UITouchGestureRecognizer : public Gesture {
 public:
  UITouchGestureRecognizer() { cancelsTouchesInView = false; }
  bool canPreventGestureRecognizer(Gesture&) override { return false; }

 protected:
  void touchesBegan(const Touches&, const TouchEvent&) override { setState(Ended); }
};
