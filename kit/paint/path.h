#pragma once
// A path that keeps its own elements. QPainterPath forgets quadratic curves and closes, and has no nearest point.

#include <QPainterPath>
#include <limits>
#include <memory>

// No point at all: what an element has in the places that its kind doesn't use.
inline constexpr QPointF kNullPoint{std::numeric_limits<double>::infinity(), std::numeric_limits<double>::infinity()};
inline bool isNullPoint(QPointF point) { return point.x() == kNullPoint.x() && point.y() == kNullPoint.y(); }

// How a path is stroked and filled. Lengths are in points.
struct PathStyle {
  double lineWidth = 1;
  Qt::PenCapStyle lineCap = Qt::FlatCap;
  Qt::PenJoinStyle lineJoin = Qt::SvgMiterJoin;
  double miterLimit = 10;
  bool usesEvenOddFillRule = false;
  QList<double> dashes;  // on, off, on …; empty: a solid line
  double dashPhase = 0;
  bool operator==(const PathStyle&) const = default;
};

class Path {
 public:
  enum ElementType { Move, Line, Quadratic, Cubic, Close };
  struct Element {
    ElementType elementType = Move;
    // A quadratic curve has one control point, a close has no point at all.
    QPointF point = kNullPoint, controlPoint1 = kNullPoint, controlPoint2 = kNullPoint;
  };
  PathStyle style;

  Path() = default;
  explicit Path(const QPainterPath& path);
  static Path circle(QPointF center, double radius) { return ellipse(center, radius, radius); }
  static Path ellipse(QPointF center, double radiusX, double radiusY);

  Path& moveTo(QPointF point) { return add({Move, point}); }
  Path& lineTo(QPointF point) { return add({Line, point}); }
  Path& quadTo(QPointF control, QPointF point) { return add({Quadratic, point, control}); }
  Path& cubicTo(QPointF controlPoint1, QPointF controlPoint2, QPointF point) {
    return add({Cubic, point, controlPoint1, controlPoint2});
  }
  Path& close() { return add({Close}); }
  Path& add(const Element& element);
  Path& add(const Path& other);

  const QList<Element>& elements() const { return elements_; }
  bool isEmpty() const { return elements_.isEmpty(); }
  QPainterPath painterPath() const;
  Path mapped(const QTransform& transform) const;
  QRectF bounds() const { return painterPath().boundingRect(); }  // of the curves, without their control points
  bool contains(QPointF point) const { return painterPath().contains(point); }

  // Straight pieces that stay within a twentieth of a point of the curves: one list for each subpath.
  const QList<QList<QPointF>>& flattened() const;
  double length() const;
  // Asked for every sample of a touch, so the path is flattened once. An empty path answers the point itself.
  QPointF nearestPoint(QPointF point) const;

 private:
  QList<Element> elements_;
  mutable std::shared_ptr<const QList<QList<QPointF>>> flat_;
};

Path pathFromPoints(const QList<QPointF>& points);  // a closed polygon
