#include "ui/common/helpers/path_measure.h"

#include <QTextBoundaryFinder>
#include <QtMath>

#include "ui/common/geometry.h"
#include "ui/common/helpers/path_drawing.h"

namespace {

constexpr int kChords = 6;
constexpr double kSlopeFrom = 0.9;  // a curve's slope is its chord from this part of the way

template <class Curve>
double lengthOfChords(Curve pointAt) {
  double length = 0;
  for (int i = 0; i < kChords; ++i)
    length += distanceBetweenPoints(pointAt(double(i) / kChords), pointAt(double(i + 1) / kChords));
  return length;
}

// Each with the style of its run. An accent stays with its letter.
QList<StyledText> lettersOf(const StyledText& text) {
  QList<StyledText> letters;
  for (const TextRun& run : text.runs) {
    QTextBoundaryFinder finder(QTextBoundaryFinder::Grapheme, run.text);
    for (qsizetype start = 0; finder.toNextBoundary() > 0; start = finder.position()) {
      TextRun letter = run;
      letter.text = run.text.sliced(start, finder.position() - start);
      letters.emplaceBack().runs = {letter};
    }
  }
  return letters;
}

}  // namespace

void PathPosition::pass(const Path::Element& element) {
  if (element.elementType == Path::Move) subpathStart = element.point;
  current = element.elementType == Path::Close ? subpathStart : element.point;
}

QPointF cubicBezierPoint(double t, QPointF p0, QPointF p1, QPointF p2, QPointF p3) {
  const double u = 1 - t;
  return u * u * u * p0 + 3 * u * u * t * p1 + 3 * u * t * t * p2 + t * t * t * p3;
}

QPointF quadBezierPoint(double t, QPointF p0, QPointF p1, QPointF p2) {
  const double u = 1 - t;
  return u * u * p0 + 2 * u * t * p1 + t * t * p2;
}

double cubicBezierLength(QPointF p0, QPointF p1, QPointF p2, QPointF p3) {
  return lengthOfChords([&](double t) { return cubicBezierPoint(t, p0, p1, p2, p3); });
}

double quadBezierLength(QPointF p0, QPointF p1, QPointF p2) {
  return lengthOfChords([&](double t) { return quadBezierPoint(t, p0, p1, p2); });
}

double bezierElementLength(const Path::Element& element, PathPosition from) {
  switch (element.elementType) {
    case Path::Move:
      break;
    case Path::Line:
      return distanceBetweenPoints(from.current, element.point);
    case Path::Close:
      return distanceBetweenPoints(from.current, from.subpathStart);
    case Path::Quadratic:
      return quadBezierLength(from.current, element.controlPoint1, element.point);
    case Path::Cubic:
      return cubicBezierLength(from.current, element.controlPoint1, element.controlPoint2, element.point);
  }
  return 0;
}

QPointF bezierElementPointAtPercent(const Path::Element& element, PathPosition from, double t, QPointF* slope) {
  if (element.elementType == Path::Move) {
    if (slope) *slope = kNullPoint;
    return from.current;
  }
  if (element.elementType == Path::Line || element.elementType == Path::Close) {
    const QPointF way = (element.elementType == Path::Line ? element.point : from.subpathStart) - from.current;
    if (slope) *slope = way;
    return from.current + t * way;
  }
  const auto pointAt = [&](double part) {
    return element.elementType == Path::Cubic
               ? cubicBezierPoint(part, from.current, element.controlPoint1, element.controlPoint2, element.point)
               : quadBezierPoint(part, from.current, element.controlPoint1, element.point);
  };
  if (slope) *slope = pointAt(t) - pointAt(kSlopeFrom * t);
  return pointAt(t);
}

double pathLength(const Path& path) {
  double length = 0;
  PathPosition at;
  for (const Path::Element& element : path.elements()) {
    length += bezierElementLength(element, at);
    at.pass(element);
  }
  return length;
}

QPointF pointAtPercent(const Path& path, double percent, QPointF* slope) {
  if (path.isEmpty()) return kNullPoint;
  if (percent == 0) return path.elements().first().point;
  const double wanted = percent * pathLength(path);
  double walked = 0;
  PathPosition at;
  for (const Path::Element& element : path.elements()) {
    const double length = bezierElementLength(element, at);
    if (length > 0 && walked + length >= wanted)
      return bezierElementPointAtPercent(element, at, (wanted - walked) / length, slope);
    walked += length;
    at.pass(element);
  }
  return kNullPoint;
}

void drawAttributedString(QPainter& painter, const Path& path, const StyledText& text, const TextLook& look) {
  const double length = pathLength(path);
  double advance = 0;
  for (const StyledText& letter : lettersOf(text)) {
    const double width = QFontMetricsF(letter.runs[0].font.value_or(look.font)).horizontalAdvance(letter.plain());
    if (advance + width / 2 >= length) return;
    QPointF slope(1, 0);
    const QPointF point = pointAtPercent(path, (advance + width / 2) / length, &slope);
    const QSizeF box = measure(letter, look);
    drawInSavedGraphicsState(painter, [&] {
      painter.translate(point);
      painter.rotate(qRadiansToDegrees(std::atan2(slope.y(), slope.x())));
      drawText(painter, letter, look, {QPointF(-width / 2, -box.height() / 2), box});
    });
    advance += width;
  }
}
