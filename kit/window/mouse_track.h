#pragma once
// A mouse reports whole pixels of the screen, and the drawing has finer ones: a slow, shallow line would be a flight of
// stairs. The curve through the last reports tells where in its pixel the mouse is: through as many of them as a simple
// curve can pass without leaving their pixels. Nothing is delayed, and no point leaves its own.

#include <QPointF>
#include <deque>

class MouseTrack {
 public:
  QPointF smoothed(QPointF pixel);

 private:
  struct Report {
    double way;  // pixels travelled, along the faster axis of each step
    QPointF pixel;
  };
  struct Fit {
    QPointF end;
    double worst = 0;  // how far a report lies from it, along an axis
  };
  Fit fitted() const;
  std::deque<Report> reports_;
};
