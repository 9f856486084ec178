#pragma once
// A mouse reports whole pixels of the screen, and the drawing has finer ones: a slow, shallow line would be a flight of
// stairs. The curve through the last reports tells where in its pixel the mouse is. Nothing is delayed, and
// no point leaves its pixel.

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
  QPointF fittedEnd() const;
  std::deque<Report> reports_;
};
