#pragma once
// The plane geometry that the guides share. Angles are radians, clockwise on the screen.

#include <QLineF>
#include <QRectF>
#include <QTransform>
#include <cmath>

inline constexpr double kNoLength = 1e-5;  // points; anything shorter has no direction and divides nothing
inline constexpr double kSnapAngle = 2 * M_PI / 180;

inline double lengthOf(QPointF v) { return std::hypot(v.x(), v.y()); }
inline double angleOf(QPointF v) { return std::atan2(v.y(), v.x()); }
inline QPointF directionOf(double angle) { return {std::cos(angle), std::sin(angle)}; }
inline QPointF normalOf(QPointF v) { return {-v.y(), v.x()}; }  // a quarter turn clockwise
inline QPointF unitOf(QPointF v) { return lengthOf(v) < kNoLength ? QPointF() : v / lengthOf(v); }
inline double along(QPointF v, QPointF unit) { return QPointF::dotProduct(v, unit); }

inline QPointF mappedVector(const QTransform& t, QPointF v) { return t.map(v) - t.map(QPointF()); }
inline double scaleOf(const QTransform& t) { return std::hypot(t.m11(), t.m12()); }
inline double turnOf(const QTransform& t) { return std::atan2(t.m12(), t.m11()); }

// The nearest multiple of `step` when that is less than two degrees away.
double snappedAngle(double angle, double step);
QPointF clampedInto(QPointF point, QRectF rect);
// Where the ray from a point inside the rectangle leaves it.
QPointF intersectionToRect(QRectF rect, double angle, QPointF point);

// Scales and turns about `from`, and moves that point to `to`.
QTransform similarity(QPointF from, QPointF to, double scale, double turn);

// What two fingers did since they stood at `before`. Fingers on one spot only move.
struct TwoFingers {
  TwoFingers(QLineF before, QLineF now);
  QPointF shift;
  double scale = 1, turn = 0;
};
// The factor nearest to `scale` that keeps something of this size large enough to be grabbed, and finite.
double limitedScale(double scale, double size);
