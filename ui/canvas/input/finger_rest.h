#pragma once
// Whether a finger rests. None holds still, and the screen reports every slip of its tip: what tells is the place
// around which it trembles. That one moves when somebody paints a small detail.

#include <QPointF>

// Around which a finger has trembled in the last moments. Any unit, and seconds of one clock.
class SteadyPlace {
 public:
  SteadyPlace() = default;
  explicit SteadyPlace(double averagedOver) : averagedOver_(averagedOver) {}
  void land(QPointF place, double time);
  QPointF move(QPointF place, double time);

 private:
  QPointF last_, average_;
  double time_ = 0, averagedOver_ = 0.05;
};

class FingerRest {
 public:
  // Points, and seconds.
  void land(QPointF place, double time);
  void move(QPointF place, double time);

  double landed() const { return landed_; }
  bool isResting(double time);  // near where it came down, and calm since it has settled
  bool isTap(double time) { return isResting(time) && farthest_ <= kTap; }
  // Also while it trembles slowly, as old and ill people's hands do. A detail of that size would look the same.
  bool isCalmHand(double time);

 private:
  static constexpr double kTap = 4, kNear = 8, kCalm = 4, kTrembling = 9;  // points
  static constexpr double kSettled = 0.15, kTremble = 0.2;                 // seconds; the latter for a slow one

  struct Extent {  // of places
    QPointF least{1e9, 1e9}, most{-1e9, -1e9};
    void add(QPointF place);
    bool isWithin(double points) const;
  };

  SteadyPlace steady_, slowlySteady_{kTremble};
  QPointF start_, last_;
  double landed_ = 0, farthest_ = 0;
  Extent everywhere_, calm_, slowlyCalm_;  // the latter two: where the averaged places have been since it has settled
};
