#include "ui/canvas/guides/ruler_geometry.h"

#include <algorithm>

double snappedAngle(double angle, double step) {
  const double nearest = std::round(angle / step) * step;
  return std::abs(angle - nearest) < kSnapAngle ? nearest : angle;
}

QPointF clampedInto(QPointF point, QRectF rect) {
  return {std::clamp(point.x(), rect.left(), rect.right()), std::clamp(point.y(), rect.top(), rect.bottom())};
}

QPointF intersectionToRect(QRectF rect, double angle, QPointF point) {
  const QPointF way = directionOf(angle);
  auto until = [](double start, double step, double low, double high) {
    return std::abs(step) < kNoLength ? INFINITY : ((step > 0 ? high : low) - start) / step;
  };
  return point + way * std::min(until(point.x(), way.x(), rect.left(), rect.right()),
                                until(point.y(), way.y(), rect.top(), rect.bottom()));
}

QTransform similarity(QPointF from, QPointF to, double scale, double turn) {
  return QTransform().translate(to.x(), to.y()).rotateRadians(turn).scale(scale, scale).translate(-from.x(), -from.y());
}

TwoFingers::TwoFingers(QLineF before, QLineF now) : shift(now.center() - before.center()) {
  if (before.length() < kNoLength || now.length() < kNoLength) return;
  scale = now.length() / before.length();
  turn = angleOf(now.p2() - now.p1()) - angleOf(before.p2() - before.p1());
}

double limitedScale(double scale, double size) {
  constexpr double kSmallest = 40, kLargest = 20000;  // points across
  if (size < kNoLength) return 1;
  return std::clamp(scale, std::min(kSmallest / size, 1.0), std::max(kLargest / size, 1.0));
}
