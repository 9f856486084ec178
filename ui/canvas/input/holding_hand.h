#pragma once
// The fingers that hold the paper while another hand draws. They count for nothing any more, but one that lifts soon
// leaves a dot, and one that comes in from the screen's side draws. Dots wait until it is clear that their fingers
// don't come back: one of two that tap may lose touch for a moment.

#include "ui/canvas/input/fingers_down.h"
#include "ui/canvas/input/touch_sampler.h"

class HoldingHand {
 public:
  HoldingHand(FingersDown& fingers, TouchSampler& sampler) : fingers_(fingers), sampler_(sampler) {}

  bool isResting(const Ref<Touch>& finger, double time);  // for so long that it may be one of them
  void take(const Ref<Touch>& finger) { holding_.append(finger); }
  bool letGo(const Ref<Touch>& finger) { return holding_.removeOne(finger); }
  bool comesIn(const Ref<Touch>& finger) const;
  // Whether it holds the paper again, after it has lost touch for a moment.
  bool goesOn(const Ref<Touch>& before, const Ref<Touch>& finger);
  void lifted(const Touches& fingers);
  void leaveDot(const QuilloraTouch& sample) { dots_.append(sample); }
  bool takeDotBack(const Ref<Touch>& finger);
  bool hasDots() const { return !dots_.isEmpty(); }
  bool hasLeftDots() const;
  QList<QuilloraTouch> takeDots();
  void forget();  // it holds the pen, not the paper, and leaves no dots

 private:
  FingersDown& fingers_;
  TouchSampler& sampler_;
  Touches holding_;  // those that have lifted stay for a moment
  QList<QuilloraTouch> dots_;
};

bool isAtSide(const Touch& finger);  // of the screen, where a thumb holds it
