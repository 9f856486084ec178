#include "ui/canvas/input/direction_lock.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kHalfTurn = 0.7071067811865476;  // sine and cosine of 45°
constexpr double kClear = 0.9848;                 // within 10° of a direction

double snap(double value, double step) { return step > 0 ? step * std::round(value / step) : value; }

// The grid turned by 45°, and back.
QPointF turned(QPointF p) { return {(p.x() + p.y()) * kHalfTurn, (p.y() - p.x()) * kHalfTurn}; }
QPointF turnedBack(QPointF p) { return {(p.x() - p.y()) * kHalfTurn, (p.x() + p.y()) * kHalfTurn}; }

}  // namespace

void DirectionLock::begin(QPointF point, const Grid& grid) {
  location_ = {snap(point.x(), grid.step), snap(point.y(), grid.step)};
  decidedAt_ = point;
  undecided_ = true;
}

void DirectionLock::decide(QPointF finger, const Grid& grid) {
  const QPointF way = finger - decidedAt_;
  const double length = std::hypot(way.x(), way.y());
  if (length <= grid.tolerance || length == 0) return;
  const QPointF u = way / length, d = turned(u);
  const Direction axis = std::abs(u.x()) > std::abs(u.y()) ? (u.x() < 0 ? Left : Right) : (u.y() < 0 ? Up : Down);
  const Direction diagonal =
      std::abs(d.x()) > std::abs(d.y()) ? (d.x() < 0 ? UpLeft : DownRight) : (d.y() < 0 ? UpRight : DownLeft);
  const double alongAxis = std::max(std::abs(u.x()), std::abs(u.y()));
  const double alongDiagonal = std::max(std::abs(d.x()), std::abs(d.y()));

  if (!undecided_)
    direction_ = direction_ <= Down ? axis : diagonal;
  else if (!grid.diagonals)
    direction_ = axis;
  else if (std::max(alongAxis, alongDiagonal) <= kClear)
    return;  // waits until the finger shows where it wants to go
  else
    direction_ = alongDiagonal > alongAxis ? diagonal : axis;
  undecided_ = false;
  decidedAt_ = finger;
}

QPointF DirectionLock::updateDirectionWithLocation(QPointF finger, const Grid& grid) {
  decide(finger, grid);
  if (undecided_) return location_;
  const bool diagonal = direction_ > Down;
  QPointF at = diagonal ? turned(location_) : location_;
  const QPointF wanted = diagonal ? turned(finger) : finger;
  const double x = snap(wanted.x(), grid.step), y = snap(wanted.y(), grid.step);
  switch (direction_) {
    case Left:
    case UpLeft:
      at.setX(std::min(at.x(), x));
      break;
    case Right:
    case DownRight:
      at.setX(std::max(at.x(), x));
      break;
    case Up:
    case UpRight:
      at.setY(std::min(at.y(), y));
      break;
    case Down:
    case DownLeft:
      at.setY(std::max(at.y(), y));
      break;
  }
  return location_ = diagonal ? turnedBack(at) : at;
}

void DirectionLock::sheetDidMove(const QTransform& way) {
  location_ = way.map(location_);
  decidedAt_ = way.map(decidedAt_);
}

QPointF DirectionLock::corner(QPointF end, QPointF start) const {
  const bool diagonal = direction_ > Down;
  if (diagonal) end = turned(end), start = turned(start);
  QPointF at;
  switch (direction_) {
    case Left:
    case UpLeft:
      at = end.x() < start.x() ? QPointF(end.x(), start.y()) : QPointF(start.x(), end.y());
      break;
    case Right:
    case DownRight:
      at = end.x() > start.x() ? QPointF(end.x(), start.y()) : QPointF(start.x(), end.y());
      break;
    case Up:
    case UpRight:
      at = end.y() < start.y() ? QPointF(start.x(), end.y()) : QPointF(end.x(), start.y());
      break;
    case Down:
    case DownLeft:
      at = end.y() > start.y() ? QPointF(start.x(), end.y()) : QPointF(end.x(), start.y());
      break;
  }
  return diagonal ? turnedBack(at) : at;
}
