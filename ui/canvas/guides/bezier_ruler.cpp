#include "ui/canvas/guides/bezier_ruler.h"

#include "ui/canvas/guides/ruler_record.h"

namespace {

using Bezier = QuilloraBezierRuler;
using Record = RulerRecord<Bezier::Layout>;

constexpr double kControlRadius = 12.5;

// An end and its control point are each other's partners.
int partnerOf(int handle) { return handle ^ 1; }
bool isEnd(int handle) { return handle == Bezier::Start || handle == Bezier::End; }

// The corners that one passes on the way clockwise round the rectangle, from one point of its border to another.
QList<QPointF> cornersBetween(QRectF rect, QPointF from, QPointF to) {
  auto turnTo = [&](QPointF point) {
    return std::fmod(angleOf(point - rect.center()) - angleOf(from - rect.center()) + 2 * M_PI, 2 * M_PI);
  };
  QList<QPointF> corners{rect.topLeft(), rect.topRight(), rect.bottomRight(), rect.bottomLeft()};
  corners.removeIf([&](QPointF corner) { return turnTo(corner) > turnTo(to); });
  std::ranges::sort(corners, {}, turnTo);
  return corners;
}

}  // namespace

Bezier::Layout Bezier::Layout::mapped(const QTransform& t) const {
  return {t.map(origin), {t.map(handles[0]), t.map(handles[1]), t.map(handles[2]), t.map(handles[3])}};
}

Bezier::QuilloraBezierRuler(QuilloraView& canvas) : QuilloraQuadraticRuler(canvas) {
  const double l = standardRadius(kHandleRadius + kTick);
  layout_ = Record::restoreValues(canvas, {{}, {QPointF(-l, l), QPointF(-l, 0), QPointF(l, 0), QPointF(l, -l)}});
}

QList<DrawOption> Bezier::allowedOptions() const {
  return {DrawOption::OnLine, DrawOption::Outside, DrawOption::Inside};
}

QPointF Bezier::handle(int index) const {
  const QPointF point = layout_.handles[index], end = layout_.handles[partnerOf(index)];
  if (isEnd(index)) return point;
  const QPointF way = unitOf(point - end);
  if (std::abs(way.x()) < std::sin(kSnapAngle)) return {end.x(), point.y()};
  if (std::abs(way.y()) < std::sin(kSnapAngle)) return {point.x(), end.y()};
  return point;
}

// Away from the curve. A control point that lies on its end leaves the direction to the next point.
QPointF Bezier::tangentAt(Handle end) const {
  for (int step = 1; step <= 3; ++step)
    if (const QPointF way = unitOf(handle(end) - handle(end == Start ? step : End - step)); !way.isNull()) return way;
  return {end == Start ? -1. : 1., 0};
}

void Bezier::buildPathsFromRect(QRectF rect) {
  const QRectF room = rect | QPolygonF(layout_.grips()).boundingRect();  // a zoom takes handles off the screen
  const QPointF entry = intersectionToRect(room, angleOf(tangentAt(Start)), handle(Start));
  const QPointF exit = intersectionToRect(room, angleOf(tangentAt(End)), handle(End));
  auto curveFrom = [&](QPointF from) {
    return Path().moveTo(from).lineTo(handle(Start)).cubicTo(handle(StartControl), handle(EndControl), handle(End));
  };
  linePath_ = curveFrom(entry).lineTo(exit);

  QPointF crossing;
  if (QLineF(entry, handle(Start)).intersects({exit, handle(End)}, &crossing) == QLineF::BoundedIntersection) {
    areaPath_ = curveFrom(crossing).close().painterPath();
  } else {
    Path side = linePath_;
    for (QPointF corner : cornersBetween(room, exit, entry)) side.lineTo(corner);
    areaPath_ = side.close().painterPath();
  }
  areaPath_.setFillRule(Qt::OddEvenFill);  // a curve may loop, and what is not under it must be over it
}

// --- Dragging -------------------------------------------------------------------------------------------------------

// The nearest one, so that handles that lie close together can be parted again.
int Bezier::handleAt(QPointF point) const {
  auto distance = [&](int index) { return lengthOf(point - handle(index)); };
  const int nearest = std::ranges::min({StartControl, EndControl, Start, End}, {}, distance);
  return distance(nearest) <= kGrabRadius ? nearest : -1;
}

bool Bezier::isActive() const {
  return std::ranges::any_of(fingers_, [](auto& finger) { return finger != nullptr; });
}

void Bezier::touchesBegan(const Touches& touches) {
  for (auto& touch : touches) {
    const int index = handleAt(locate(touch));
    if (index < 0) continue;
    fingers_[index] = touch;
    previous_[index] = locate(touch);
  }
}

void Bezier::touchesMoved(const Touches& touches) {
  for (int index : {Start, StartControl, EndControl, End}) {
    if (!touches.contains(fingers_[index])) continue;
    const QPointF shift = locate(fingers_[index]) - previous_[index];
    previous_[index] += shift;
    layout_.handles[index] += shift;
    if (isEnd(index) && !fingers_[partnerOf(index)]) layout_.handles[partnerOf(index)] += shift;
  }
  rebuild();
}

void Bezier::touchesEnded(const Touches& touches) {
  for (auto& finger : fingers_)
    if (touches.contains(finger)) finger = nullptr;
  Record::saveValues(layout_, canvas_);
}

// --- Drawing --------------------------------------------------------------------------------------------------------

void Bezier::drawRect(QPainter& painter) const {
  if (!isUpdateAllowed()) return drawHalo(painter, linePath_.painterPath());
  Path lines = Path().moveTo(handle(Start)).cubicTo(handle(StartControl), handle(EndControl), handle(End));
  for (Handle index : {Start, End}) {
    const QPointF end = handle(index), control = handle(partnerOf(index)), way = tangentAt(index);
    drawFadingLine(painter, Path().moveTo(end).lineTo(end + way * kFadeLength).painterPath(), lineStrokeColor(), end,
                   way);
    lines.add(Path::circle(end, kHandleRadius)).add(Path::circle(control, kControlRadius));
    lines.moveTo(end).lineTo(control + unitOf(end - control) * kControlRadius);
  }
  drawLine(painter, lines.painterPath());
}

QRectF Bezier::extent() const {
  if (!isUpdateAllowed()) return QuilloraRuler::extent();
  return grown(QPolygonF(layout_.grips()).boundingRect(), kFadeLength);  // a curve stays among its handles
}

RulerHelp Bezier::help() const { return {"QuilloraRulerHelpBezier", tr("Modify curve"), {handle(End)}}; }
