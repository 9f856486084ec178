#pragma once
// Where an arrow box lies, and what shape it has.

#include <QPolygonF>
#include <QRectF>

// The side of the box that carries the arrow, then the end of that side at which it stands. With `Top` the box lies
// below what it points at; with `TopLeft` it also extends to the right. The values are the directions 0 to 11.
enum class Arrow {
  Top,
  Bottom,
  Left,
  Right,
  TopLeft,
  BottomLeft,
  LeftTop,
  RightTop,
  TopRight,
  BottomRight,
  LeftBottom,
  RightBottom
};

constexpr double kArrowLength = 16;

Arrow sideOf(Arrow direction);  // one of the first four

// The direction in which a body of this size, `offset` away from the point, stays inside the container.
Arrow directionForFrame(QSizeF body, QRectF container, double offset, QPointF point, Arrow wish);

QPointF tipForPoint(QPointF point, Arrow direction, double offset);
QPointF tipForTarget(QRectF target, Arrow direction);  // the middle of the side that faces the box
QRectF frameForTip(QPointF tip, QSizeF body, Arrow direction);

// Within the bounds of a box.
QRectF arrowBody(QRectF bounds, Arrow direction);
QPolygonF arrowTriangle(QRectF bounds, Arrow direction);
