#include "ui/canvas/guides/circle_ruler.h"

#include "ui/canvas/guides/ruler_record.h"

namespace {

using Arc = QuilloraCircleRuler;
using Record = RulerRecord<Arc::Layout>;

constexpr double kHalfCircleSnap = 10, kLargestRadius = 1e5;  // points

QPointF acrossOf(QLineF line) { return normalOf(unitOf(line.p2() - line.p1())); }

// The usual four curves would miss the handles of a flat arc by many points.
Path exactCircle(QPointF centre, double radius) {
  constexpr int kCurves = 16;
  constexpr double kStep = 2 * M_PI / kCurves;
  const double arm = 4. / 3 * std::tan(kStep / 4);
  Path path = Path().moveTo(centre + QPointF(radius, 0));
  for (int i = 0; i < kCurves; ++i) {
    const QPointF from = directionOf(i * kStep) * radius, to = directionOf((i + 1) * kStep) * radius;
    path.cubicTo(centre + from + normalOf(from) * arm, centre + to - normalOf(to) * arm, centre + to);
  }
  return path.close();
}

}  // namespace

Arc::Layout Arc::Layout::mapped(const QTransform& t) const {
  return {t.map(origin), radius * scaleOf(t), {t.map(handles[Start]), t.map(handles[Middle]), t.map(handles[End])}};
}

Arc::QuilloraCircleRuler(QuilloraView& canvas)
    : QuilloraQuadraticRuler(canvas), body_([this](auto& touch) { return locate(touch); }) {
  const double r = standardRadius(kHandleRadius + kTick);
  layout_ = Record::restoreValues(canvas, {{}, r, {QPointF(-r, 0), QPointF(0, -r), QPointF(r, 0)}});
}

QPointF Arc::handle(int index) const {
  const QPointF bulge = layout_.handles[Middle] - chord().center();
  const double half = chord().length() / 2;
  const bool snaps = index == Middle && std::abs(lengthOf(bulge) - half) < kHalfCircleSnap;
  return snaps ? chord().center() + unitOf(bulge) * half : layout_.handles[index];
}

void Arc::update() {
  const QPointF a = handle(Start) - handle(Middle), b = handle(End) - handle(Middle);
  const double area = 2 * along(b, normalOf(a));
  if (std::abs(area) < kNoLength) return;  // on one line: the last circle stays
  const QPointF centre = (normalOf(a) * along(b, b) - normalOf(b) * along(a, a)) / area;
  if (lengthOf(centre) > kLargestRadius) return;
  layout_.origin = handle(Middle) + centre;
  layout_.radius = lengthOf(centre);
}

void Arc::buildPathsFromRect(QRectF) {
  linePath_ = exactCircle(layout_.origin, layout_.radius);
  areaPath_ = linePath_.painterPath();
}

// --- Dragging -------------------------------------------------------------------------------------------------------

int Arc::handleAt(QPointF point) const {
  auto distance = [&](int index) { return lengthOf(point - handle(index)); };
  const int nearest = std::ranges::min({Start, Middle, End}, {}, distance);
  return distance(nearest) <= kGrabRadius ? nearest : -1;
}

bool Arc::hitTest(QPointF point) const {
  return (isUpdateAllowed() && handleAt(point) >= 0) || QuilloraQuadraticRuler::hitTest(point);
}

void Arc::touchesBegan(const Touches& touches) {
  for (auto& touch : touches) {
    if (const int index = handleAt(locate(touch)); index >= 0 && !body_.isHeld()) {
      fingers_[index] = touch;
      previous_[index] = locate(touch);
    } else if (!holdsHandle()) {
      body_.add(touch);
    }
  }
}

void Arc::moveHandles() {
  auto shiftOf = [&](Handle index) {
    if (!fingers_[index]) return QPointF();
    const QPointF now = locate(fingers_[index]);
    return now - std::exchange(previous_[index], now);
  };
  const double height = along(layout_.handles[Middle] - chord().center(), acrossOf(chord()));
  const QLineF moved(layout_.handles[Start] + shiftOf(Start), layout_.handles[End] + shiftOf(End));
  if (moved.length() < 1) return;  // ends on one spot have no side for the bulge
  const QPointF across = acrossOf(moved);
  layout_.handles = {moved.p1(), moved.center() + across * (height + along(shiftOf(Middle), across)), moved.p2()};
}

void Arc::touchesMoved(const Touches&) {
  if (body_.isHeld()) {
    const TwoFingers fingers = body_.takeMovement();
    const double scale = limitedScale(fingers.scale, 2 * layout_.radius);
    layout_ = layout_.mapped(similarity(layout_.origin, layout_.origin + fingers.shift, scale, 0));
  } else {
    moveHandles();
  }
  update();
  rebuild();
}

void Arc::touchesEnded(const Touches& touches) {
  body_.remove(touches);
  for (auto& finger : fingers_)
    if (touches.contains(finger)) finger = nullptr;
  keepInReach(layout_.grips());
  Record::saveValues(layout_, canvas_);
}

// --- Drawing --------------------------------------------------------------------------------------------------------

void Arc::drawRect(QPainter& painter) const {
  drawAreaPathInRect(painter);
  if (!isUpdateAllowed()) return;
  drawFadingLine(painter, areaPath_, QColor::fromRgbF(0.5f, 0.5f, 0.5f, 0.6f), chord().center(),
                 chord().center() - handle(Middle));
  const QPointF tick = unitOf(handle(Middle) - layout_.origin) * kTick;
  Path handles = Path().moveTo(handle(Middle) - tick).lineTo(handle(Middle) + tick);
  handles.add(Path::circle(handle(Start), kHandleRadius)).add(Path::circle(handle(End), kHandleRadius));
  drawLine(painter, handles.painterPath());
}

QRectF Arc::extent() const {
  return QuilloraRuler::extent() |
         grown(QPolygonF({handle(Start), handle(Middle), handle(End)}).boundingRect(), kGrabRadius);
}

RulerHelp Arc::help() const {
  return {"QuilloraRulerHelpArc", tr("Modify arc"), {handle(Start), handle(Middle), handle(End)}};
}
