#pragma once
// Keeps a stroke on a straight direction of a grid: it only moves forward, in steps, and turns corners when the finger
// clearly does.

#include <QPointF>
#include <QTransform>

class DirectionLock {
 public:
  struct Grid {
    double step = 0;       // drawable pixels; 0: no steps
    double tolerance = 0;  // how far the finger must go before a direction is chosen or left
    bool diagonals = false;
  };

  void begin(QPointF point, const Grid& grid);
  // Where the stroke is now; the same as before while the direction is undecided.
  QPointF updateDirectionWithLocation(QPointF finger, const Grid& grid);
  void sheetDidMove(const QTransform& way);
  QPointF location() const { return location_; }
  bool isUndecided() const { return undecided_; }
  // The right angle over which a line that goes on in the direction gets from its end back to its start.
  QPointF corner(QPointF end, QPointF start) const;

 private:
  enum Direction { Left, Right, Up, Down, UpLeft, DownLeft, UpRight, DownRight };
  void decide(QPointF finger, const Grid& grid);
  QPointF location_, decidedAt_;
  Direction direction_ = Right;
  bool undecided_ = true;
};
