#include "ui/common/helpers/path_elements.h"

#include <cstdio>

#include "ui/common/helpers/path_drawing.h"
#include "ui/common/helpers/path_measure.h"

namespace {

constexpr int kCurveSteps = 60;
constexpr double kEverywhere = 1e6;  // points; beyond every picture, and still within what a painter can clip

QString inBraces(QPointF point) { return QString("{%1, %2}").arg(point.x()).arg(point.y()); }

}  // namespace

BezierElement elementByApplyingBlock(BezierElement element, const PointBlock& block) {
  if (!block) return element;
  for (QPointF* point : {&element.point, &element.controlPoint1, &element.controlPoint2})
    if (!isNullPoint(*point)) *point = block(*point, element);
  return element;
}

Path adjustPathElementsWithBlock(const Path& path, const PointBlock& block) {
  Path adjusted;
  for (const BezierElement& element : path.elements()) adjusted.add(elementByApplyingBlock(element, block));
  return adjusted;
}

Path pathApplyTransform(const Path& path, const QTransform& transform) {
  const QPointF c = pathCenter(path);
  return path.mapped(QTransform::fromTranslate(-c.x(), -c.y()) * transform * QTransform::fromTranslate(c.x(), c.y()));
}

QList<Path> subpaths(const Path& path) {
  QList<Path> all;
  bool isOpen = false;
  for (const BezierElement& element : path.elements()) {
    if (element.elementType == Path::Move) {
      all.append(Path());
    } else if (!isOpen) {
      qWarning("Error: cannot add element to nil path: %s", qPrintable(stringValue(element)));
      continue;
    }
    all.last().add(element);
    isOpen = element.elementType != Path::Close;
  }
  return all;
}

QList<QPointF> destinationPoints(const Path& path) {
  QList<QPointF> points;
  for (const BezierElement& element : path.elements())
    if (!isNullPoint(element.point)) points.append(element.point);
  return points;
}

QList<QPointF> interpolatedPathPoints(const Path& path) {
  QList<QPointF> points;
  PathPosition at;
  for (const BezierElement& element : path.elements()) {
    if (element.elementType == Path::Quadratic || element.elementType == Path::Cubic)
      for (int step = 1; step < kCurveSteps; ++step)
        points.append(bezierElementPointAtPercent(element, at, double(step) / kCurveSteps));
    if (element.elementType != Path::Close) points.append(element.point);
    at.pass(element);
  }
  return points;
}

Path interpolatedPath(const Path& path) { return pathFromPoints(interpolatedPathPoints(path)); }

bool subpathIsClosed(const Path& path) {
  return path.elements().size() > 2 && path.elements().last().elementType == Path::Close;
}

bool closeSafely(Path& path) {
  if (path.elements().size() < 2 || path.elements().last().elementType == Path::Close) return false;
  path.close();
  return true;
}

Path reverseSubpath(const Path& subpath) {
  Path back;
  back.style = subpath.style;
  QList<BezierElement> elements = subpath.elements();
  const bool isClosed = elements.removeIf([](const BezierElement& e) { return e.elementType == Path::Close; }) > 0;
  if (elements.isEmpty()) return back;

  if (isClosed)
    back.moveTo(elements.first().point).lineTo(elements.last().point);
  else
    back.moveTo(elements.last().point);
  for (qsizetype i = elements.size() - 1; i > 0; --i) {
    BezierElement element = elements[i];
    element.point = elements[i - 1].point;
    if (element.elementType == Path::Cubic) std::swap(element.controlPoint1, element.controlPoint2);
    if (element.elementType == Path::Move) element.elementType = Path::Line;
    back.add(element);
  }
  if (isClosed) back.close();
  return back;
}

Path reversed(const Path& path) {
  Path back;
  const QList<Path> all = subpaths(path);
  for (auto subpath = all.crbegin(); subpath != all.crend(); ++subpath) back.add(reverseSubpath(*subpath));
  return back;
}

Path inverseInRect(const Path& path, QRectF rect) {
  Path outside = path;
  outside.add(pathFromPoints({rect.topLeft(), rect.topRight(), rect.bottomRight(), rect.bottomLeft()}));
  outside.style.usesEvenOddFillRule = true;
  return outside;
}

Path inverse(const Path& path) {
  return inverseInRect(path, {-kEverywhere, -kEverywhere, 2 * kEverywhere, 2 * kEverywhere});
}

Path boundedInverse(const Path& path) { return inverseInRect(path, path.bounds()); }

QString stringValue(const BezierElement& element) {
  const QString point = inBraces(element.point), first = inBraces(element.controlPoint1);
  switch (element.elementType) {
    case Path::Move:
      return "Move to point " + point;
    case Path::Line:
      return "Add line to point " + point;
    case Path::Quadratic:
      return QString("Add quad curve to point %1 with control point %2").arg(point, first);
    case Path::Cubic:
      return QString("Add curve to point %1 with control points %2 and %3")
          .arg(point, first, inBraces(element.controlPoint2));
    case Path::Close:
      return "Close Path";
  }
  return {};
}

QString stringValue(const Path& path) {
  QString text = "\n";
  for (const BezierElement& element : path.elements()) text += stringValue(element) + "\n";
  return text;
}

void showTheCode(const BezierElement& element) {
  constexpr const char* kCalls[] = {"moveTo", "lineTo", "quadTo", "cubicTo", "close"};
  QStringList arguments;
  for (QPointF point : {element.controlPoint1, element.controlPoint2, element.point})
    if (!isNullPoint(point)) arguments.append(QString::asprintf("{%f, %f}", point.x(), point.y()));
  std::printf("  path.%s(%s);\n", kCalls[element.elementType], qPrintable(arguments.join(", ")));
}

void showTheCode(const Path& path) {
  std::puts("Path buildPath() {\n  Path path;");
  for (const BezierElement& element : path.elements()) showTheCode(element);
  std::puts("  return path;\n}");
}
