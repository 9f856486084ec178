#include "kit/paint/path.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kTolerance = 0.05;        // points
constexpr int kMostPieces = 200;           // of one curve
constexpr double kQuarter = 0.5522847498;  // control points of a quarter circle

double sizeOf(QPointF vector) { return std::hypot(vector.x(), vector.y()); }
double dot(QPointF a, QPointF b) { return QPointF::dotProduct(a, b); }

// `bend` is the largest second difference of the control points: it tells how far a piece leaves its chord.
int piecesFor(double bend) { return std::clamp(int(std::ceil(std::sqrt(bend * 0.75 / kTolerance))), 1, kMostPieces); }

}  // namespace

Path::Path(const QPainterPath& path) {
  for (int i = 0; i < path.elementCount(); ++i) {
    const QPainterPath::Element at = path.elementAt(i);
    if (at.isMoveTo()) moveTo(at);
    if (at.isLineTo()) lineTo(at);
    if (!at.isCurveTo() || i + 2 >= path.elementCount()) continue;
    cubicTo(at, path.elementAt(i + 1), path.elementAt(i + 2));
    i += 2;
  }
}

Path Path::ellipse(QPointF c, double rx, double ry) {
  const double kx = rx * kQuarter, ky = ry * kQuarter;
  auto at = [&](double x, double y) { return c + QPointF(x, y); };
  return Path()
      .moveTo(at(rx, 0))
      .cubicTo(at(rx, ky), at(kx, ry), at(0, ry))
      .cubicTo(at(-kx, ry), at(-rx, ky), at(-rx, 0))
      .cubicTo(at(-rx, -ky), at(-kx, -ry), at(0, -ry))
      .cubicTo(at(kx, -ry), at(rx, -ky), at(rx, 0))
      .close();
}

Path pathFromPoints(const QList<QPointF>& points) {
  Path path;
  for (QPointF point : points) path.add({path.isEmpty() ? Path::Move : Path::Line, point});
  if (!path.isEmpty()) path.close();
  return path;
}

Path& Path::add(const Element& element) {
  elements_.append(element);
  flat_.reset();
  return *this;
}

Path& Path::add(const Path& other) {
  elements_.append(other.elements_);
  flat_.reset();
  return *this;
}

QPainterPath Path::painterPath() const {
  QPainterPath path;
  path.setFillRule(style.usesEvenOddFillRule ? Qt::OddEvenFill : Qt::WindingFill);
  for (auto& e : elements_) switch (e.elementType) {
      case Move:
        path.moveTo(e.point);
        break;
      case Line:
        path.lineTo(e.point);
        break;
      case Quadratic:
        path.quadTo(e.controlPoint1, e.point);
        break;
      case Cubic:
        path.cubicTo(e.controlPoint1, e.controlPoint2, e.point);
        break;
      case Close:
        path.closeSubpath();
        break;
    }
  return path;
}

Path Path::mapped(const QTransform& transform) const {
  Path path;
  path.style = style;
  const auto map = [&](QPointF point) { return isNullPoint(point) ? point : transform.map(point); };
  for (auto& e : elements_)
    path.elements_.append({e.elementType, map(e.point), map(e.controlPoint1), map(e.controlPoint2)});
  return path;
}

const QList<QList<QPointF>>& Path::flattened() const {
  if (flat_) return *flat_;
  QList<QList<QPointF>> lines;
  QPointF start, at;
  auto reach = [&](QPointF point) {
    if (lines.isEmpty()) lines.append(QList{at});
    lines.last().append(at = point);
  };
  for (auto& e : elements_) switch (e.elementType) {
      case Move:
        lines.append(QList{e.point});
        start = at = e.point;
        break;
      case Line:
        reach(e.point);
        break;
      case Quadratic: {
        const QPointF from = at;
        const int pieces = piecesFor(sizeOf(from - 2 * e.controlPoint1 + e.point) / 3);
        for (int i = 1; i <= pieces; ++i) {
          const double t = double(i) / pieces, u = 1 - t;
          reach(u * u * from + 2 * u * t * e.controlPoint1 + t * t * e.point);
        }
        break;
      }
      case Cubic: {
        const QPointF from = at;
        const int pieces = piecesFor(std::max(sizeOf(from - 2 * e.controlPoint1 + e.controlPoint2),
                                              sizeOf(e.controlPoint1 - 2 * e.controlPoint2 + e.point)));
        for (int i = 1; i <= pieces; ++i) {
          const double t = double(i) / pieces, u = 1 - t;
          reach(u * u * u * from + 3 * u * u * t * e.controlPoint1 + 3 * u * t * t * e.controlPoint2 +
                t * t * t * e.point);
        }
        break;
      }
      case Close:
        if (at != start) reach(start);
        break;
    }
  flat_ = std::make_shared<const QList<QList<QPointF>>>(std::move(lines));
  return *flat_;
}

double Path::length() const {
  double sum = 0;
  for (auto& line : flattened())
    for (int i = 1; i < line.size(); ++i) sum += sizeOf(line[i] - line[i - 1]);
  return sum;
}

QPointF Path::nearestPoint(QPointF point) const {
  QPointF nearest = point;
  double least = INFINITY;
  auto offer = [&](QPointF candidate) {
    const double distance = dot(candidate - point, candidate - point);
    if (distance < least) least = distance, nearest = candidate;
  };
  for (auto& line : flattened()) {
    offer(line.first());
    for (int i = 1; i < line.size(); ++i) {
      const QPointF way = line[i] - line[i - 1];
      const double square = dot(way, way);
      offer(square > 0 ? line[i - 1] + way * std::clamp(dot(point - line[i - 1], way) / square, 0., 1.) : line[i]);
    }
  }
  return nearest;
}
