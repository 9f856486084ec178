#include "ui/canvas/fill/path_tools.h"

#include <QLoggingCategory>

#include "ui/canvas/input/direction_lock.h"
#include "ui/canvas/quillora_view.h"
#include "ui/common/geometry.h"
#include "ui/common/helpers/path_elements.h"

namespace {

Q_LOGGING_CATEGORY(log, "quillora.lasso", QtInfoMsg)

constexpr double kEndShare = 0.05, kLongestEnd = 30;  // how much of a stroke tells where its end leads
constexpr double kFarApart = 100;                     // ends that are closed whatever their directions

struct StrokeEnd {
  QPointF direction;  // in which the stroke leaves; a unit vector, or none
  int count = 0;      // points that told it
};

template <class Iterator>
StrokeEnd strokeEnd(Iterator tip, Iterator other, double width) {
  QPointF sum;
  double length = 0;
  int count = 0;
  for (auto p = tip; p != other && (count < 2 || length < width); ++p, ++count) {
    if (p != tip) length += distanceBetweenPoints(*std::prev(p), *p);
    sum += *p;
  }
  const QPointF way = *tip - sum / count;
  const double far = std::hypot(way.x(), way.y());
  return {far > 0 ? way / far : QPointF(), count};
}

double side(QPointF chord, QPointF way) { return chord.x() * way.y() - chord.y() * way.x(); }

}  // namespace

QPainterPath legacyPathWithPoints(const QPolygonF& points) {
  QPainterPath path;
  path.addPolygon(points);
  return path;
}

QPolygonF filterPoints(const QPolygonF& points) {
  if (!Engine_IsFilteringEnabled()) return points;
  QPolygonF smooth;
  for (int i = 1; i < points.size(); ++i) {
    const QPointF p2 = points[i - 1], p3 = points[i];
    if (i > 1) {
      const QPointF p1 = points[i - 2];
      smooth << 0.1875 * p1 + 0.75 * p2 + 0.0625 * p3 << 0.0625 * p1 + 0.75 * p2 + 0.1875 * p3;
    }
    smooth << 0.625 * p2 + 0.375 * p3 << 0.375 * p2 + 0.625 * p3;
  }
  return smooth;
}

QPointF renderedPoint(const QuilloraView& view, QPointF point) {
  auto* guide = QuilloraTouch::brushHandler();
  if (!guide) return point;
  const QRectF frame = view.quilloraFrame();
  const QSizeF document = view.documentSize();
  if (frame.isEmpty() || document.isEmpty()) return guide->handledPosition(point);
  const QPointF origin = frame.topLeft() / view.contentScaleFactor();
  const double x = frame.width() / document.width(), y = frame.height() / document.height();
  const QPointF handled = guide->handledPosition({point.x() * x + origin.x(), point.y() * y + origin.y()});
  return {(handled.x() - origin.x()) / x, (handled.y() - origin.y()) / y};
}

QPainterPath pathWithPoints(const QuilloraView& view, QPolygonF& points) {
  QPolygonF shown;
  for (QPointF p : points) shown << renderedPoint(view, p);
  if (shown.isEmpty()) return {};
  const QPointF first = shown.first(), last = shown.last();
  QPainterPath path = legacyPathWithPoints(shown);
  if (view.directionLocked()) {
    path.lineTo(view.directionLock().corner(last, first));
    path.closeSubpath();
    return path;
  }
  if (shown.size() <= 7) return {};

  double length = 0;
  for (int i = 1; i < shown.size(); ++i) length += distanceBetweenPoints(shown[i - 1], shown[i]);
  qCDebug(log, "Distance: %f", length);
  const double width = std::min(kEndShare * length, kLongestEnd);
  const StrokeEnd start = strokeEnd(shown.cbegin(), shown.cend(), width);
  const StrokeEnd end = strokeEnd(shown.crbegin(), shown.crend(), width);
  const double gap = distanceBetweenPoints(first, last);
  const QPointF fromLast = gap / 2 * end.direction, fromFirst = gap / 2 * start.direction;
  path.cubicTo(last + fromLast, first + fromFirst, first);
  points.resize(points.size() - end.count / 2);
  const QPointF chord = last - first;
  return gap > kFarApart || side(chord, fromLast) * side(chord, fromFirst) > 0
             ? interpolatedPath(Path(path)).painterPath()
             : QPainterPath();
}

AutocroppedImage autocroppedImage(const QImage& image) {
  const QImage pixels = image.convertToFormat(QImage::Format_ARGB32_Premultiplied);
  int left = pixels.width(), top = pixels.height(), right = -1, bottom = -1;
  for (int y = 0; y < pixels.height(); ++y) {
    const auto* row = reinterpret_cast<const QRgb*>(pixels.constScanLine(y));
    for (int x = 0; x < pixels.width(); ++x) {
      if (!qAlpha(row[x])) continue;
      left = std::min(left, x), right = std::max(right, x);
      top = std::min(top, y), bottom = y;
    }
  }
  if (right < 0) return {};
  const QRect box(QPoint(left, top), QPoint(right, bottom));
  return {image.copy(box), box};
}
