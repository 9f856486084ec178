#pragma once
// Whether a finger rests. None holds still, and the screen reports every slip of its tip: what tells is the place
// around which it trembles. That one moves when somebody paints a small detail.

#include <QRectF>

class FingerRest {
 public:
  // Points, and seconds of one clock.
  void land(QPointF place, double time);
  void move(QPointF place, double time);

  bool isResting(double time);  // near where it came down, and calm since it has settled
  bool isTap(double time) { return isResting(time) && farthest_ <= kTap; }

 private:
  static constexpr double kTap = 4, kNear = 8, kCalm = 4;         // points
  static constexpr double kSettled = 0.15, kAveragedOver = 0.05;  // seconds

  QPointF start_, last_, average_;
  double landed_ = 0, time_ = 0, farthest_ = 0;
  QRectF calm_;  // where the averaged place has been
  bool settled_ = false;
};
