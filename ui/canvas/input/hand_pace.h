#pragma once
// How quickly and how firmly a hand draws on the whole. Whoever pauses isn't slow.

#include <QPointF>
#include <optional>

struct Pace {
  double speed;  // drawable pixels a second
  float pressure;
};

class HandPace {
 public:
  void land(QPointF place, double time) { last_ = place, time_ = time; }  // seconds
  void move(QPointF place, double time, float pressure);
  std::optional<Pace> mean() const;  // none before the hand has moved

 private:
  QPointF last_;
  double time_ = 0;
  double way_ = 0, seconds_ = 0, force_ = 0;
};
