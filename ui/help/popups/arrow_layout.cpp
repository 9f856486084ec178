#include "ui/help/popups/arrow_layout.h"

namespace {

enum class Along { Middle, Start, End };

Along alongOf(Arrow direction) { return Along(int(direction) / 4); }
Arrow arrowAt(Arrow side, Along along) { return Arrow(int(side) + 4 * int(along)); }
bool pointsSideways(Arrow direction) { return sideOf(direction) == Arrow::Left || sideOf(direction) == Arrow::Right; }

// One point from the tip towards the box.
QPointF inwards(Arrow direction) {
  constexpr QPointF kWays[] = {{0, 1}, {0, -1}, {1, 0}, {-1, 0}};
  return kWays[int(sideOf(direction))];
}

QPointF tipIn(QRectF bounds, Arrow direction) {
  constexpr double kParts[] = {0.5, 0, 1};
  const double along = kParts[int(alongOf(direction))];
  const double across = sideOf(direction) == Arrow::Top || sideOf(direction) == Arrow::Left ? 0 : 1;
  const QPointF unit = pointsSideways(direction) ? QPointF(across, along) : QPointF(along, across);
  return bounds.topLeft() + QPointF(unit.x() * bounds.width(), unit.y() * bounds.height());
}

Arrow sideWithRoom(QSizeF body, QRectF container, double offset, QPointF point, Arrow side) {
  switch (side) {
    case Arrow::Top:
      return point.y() + offset + body.height() > container.bottom() ? Arrow::Bottom : side;
    case Arrow::Bottom:
      return point.y() - offset - body.height() < container.top() ? Arrow::Top : side;
    case Arrow::Left:
      return point.x() + offset + body.width() > container.right() ? Arrow::Right : side;
    default:
      return point.x() - offset - body.width() < container.left() ? Arrow::Left : side;
  }
}

Along alongWithRoom(double size, double before, double after, Along wish) {
  const bool fitsCentred = before > size / 2 && after > size / 2;
  if (wish == Along::Middle && !fitsCentred) return before > size ? Along::End : Along::Start;
  if (wish == Along::Start && after <= size) return fitsCentred ? Along::Middle : Along::End;
  if (wish == Along::End && before <= size) return fitsCentred ? Along::Middle : Along::Start;
  return wish;
}

}  // namespace

Arrow sideOf(Arrow direction) { return Arrow(int(direction) % 4); }

Arrow directionForFrame(QSizeF body, QRectF container, double offset, QPointF point, Arrow wish) {
  const QPointF before = point - container.topLeft(), after = container.bottomRight() - point;
  const Along along = pointsSideways(wish) ? alongWithRoom(body.height(), before.y(), after.y(), alongOf(wish))
                                           : alongWithRoom(body.width(), before.x(), after.x(), alongOf(wish));
  return arrowAt(sideWithRoom(body, container, offset, point, sideOf(wish)), along);
}

QPointF tipForPoint(QPointF point, Arrow direction, double offset) { return point + inwards(direction) * offset; }

QPointF tipForTarget(QRectF target, Arrow direction) {
  const QPointF way = inwards(direction);
  return target.center() + QPointF(way.x() * target.width(), way.y() * target.height()) / 2;
}

QRectF frameForTip(QPointF tip, QSizeF body, Arrow direction) {
  const QRectF bounds(QPointF(),
                      body + (pointsSideways(direction) ? QSizeF(kArrowLength, 0) : QSizeF(0, kArrowLength)));
  return bounds.translated(tip - tipIn(bounds, direction));
}

QRectF arrowBody(QRectF bounds, Arrow direction) {
  return bounds & bounds.translated(inwards(direction) * kArrowLength);
}

QPolygonF arrowTriangle(QRectF bounds, Arrow direction) {
  const Along along = alongOf(direction);
  const QPointF leg =
      pointsSideways(direction) ? QPointF(0, along == Along::End ? -1 : 1) : QPointF(along == Along::Start ? 1 : -1, 0);
  const QPointF tip = tipIn(bounds, direction), corner = tip + inwards(direction) * kArrowLength;
  return QList<QPointF>{tip, corner, corner + leg * kArrowLength};
}
