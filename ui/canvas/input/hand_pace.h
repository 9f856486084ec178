#pragma once
// How quickly and how firmly a hand draws on the whole: for most of the way, rather than for most of the time. Each
// hand is slow at both ends of a line, and whoever pauses isn't slow at all.

#include <QPointF>
#include <optional>
#include <vector>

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
  struct Stretch {
    double way = 0, seconds = 0, force = 0;
  };

  QPointF last_;
  double time_ = 0;
  std::vector<Stretch> stretches_;
};
