#pragma once
// Whether a finger rests. None holds still, and the screen reports every slip of its tip: what tells is the place
// around which it trembles. That one moves when somebody paints a small detail.

#include <QRectF>

// Around which a finger has trembled in the last moments. Any unit, and seconds of one clock.
class SteadyPlace {
 public:
  void land(QPointF place, double time);
  QPointF move(QPointF place, double time);

 private:
  QPointF last_, average_;
  double time_ = 0;
};

class FingerRest {
 public:
  // Points, and seconds.
  void land(QPointF place, double time);
  void move(QPointF place, double time);

  double landed() const { return landed_; }
  bool isResting(double time);  // near where it came down, and calm since it has settled
  bool hasRested(double time) { return isResting(time) && time - landed_ >= kSettled; }
  bool isTap(double time) { return isResting(time) && farthest_ <= kTap; }

 private:
  static constexpr double kTap = 4, kNear = 8, kCalm = 4;  // points
  static constexpr double kSettled = 0.15;                 // seconds

  SteadyPlace steady_;
  QPointF start_, last_;
  double landed_ = 0, farthest_ = 0;
  QRectF calm_;  // where the averaged place has been
  bool settled_ = false;
};
