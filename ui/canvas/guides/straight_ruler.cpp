#include "ui/canvas/guides/straight_ruler.h"

#include "kit/paint/text.h"
#include "ui/canvas/guides/ruler_record.h"

namespace {
using Record = RulerRecord<QuilloraStraightRuler::Layout>;

constexpr double kBody = 120, kDialRadius = 62;
constexpr double kOpenZone = 60, kBodyZone = 30;  // beside the edge a touch draws along it
}  // namespace

QuilloraStraightRuler::QuilloraStraightRuler(QuilloraView& canvas)
    : QuilloraRuler(canvas), layout_(Record::restoreValues(canvas, {})) {}

QList<DrawOption> QuilloraStraightRuler::allowedOptions() const {
  return {DrawOption::OnLine, DrawOption::Outside, DrawOption::Inside};
}

double QuilloraStraightRuler::snappedAngle() const { return ::snappedAngle(layout_.angle, M_PI / 4); }

QString QuilloraStraightRuler::readout() const {
  const double turn = std::remainder(snappedAngle() - horizontalAngle_, 2 * M_PI);
  return QString::number(std::abs(turn) * 180 / M_PI, 'f', 0) + "°";
}

double QuilloraStraightRuler::distanceFromEdge(QPointF point) const {
  return along(point - layout_.origin, normalOf(directionOf(snappedAngle())));
}

QList<QPointF> QuilloraStraightRuler::rotationHandles() const {
  if (app().device.isPhone()) return {};
  const QPointF arm = directionOf(snappedAngle()) * bounds().width() / 3;
  return {layout_.origin + arm, layout_.origin - arm};
}

bool QuilloraStraightRuler::isHandle(QPointF point) const {
  return std::ranges::any_of(rotationHandles(),
                             [&](QPointF handle) { return lengthOf(point - handle) <= kGrabRadius; });
}

void QuilloraStraightRuler::buildPathsFromRect(QRectF rect) {
  // Long enough to cross the screen wherever a zoom has taken the centre handle.
  const QPointF way = directionOf(snappedAngle());
  const QPointF middle = layout_.origin + way * along(rect.center() - layout_.origin, way);
  const QPointF reach = way * (std::hypot(rect.width(), rect.height()) / 2 + 1);
  const QPointF across = normalOf(way) * (option() == DrawOption::Inside ? -kBody : kBody);
  const QPointF from = middle - reach, to = middle + reach;
  linePath_ = Path().moveTo(from).lineTo(to);
  areaPath_ = pathFromPoints({from, to, to + across, from + across}).painterPath();
}

QPointF QuilloraStraightRuler::bend(QPointF point, bool begins) {
  const double distance = distanceFromEdge(point);
  if (begins) side_ = distance > kBodyZone ? Side::Body : distance >= -kOpenZone ? Side::Edge : Side::Open;
  const bool held = side_ == Side::Edge || (side_ == Side::Body ? distance < 0 : distance > 0);
  return held ? point - normalOf(directionOf(snappedAngle())) * distance : point;
}

// --- Sliding and turning --------------------------------------------------------------------------------------------

bool QuilloraStraightRuler::hitTest(QPointF point) const {
  return isUpdateAllowed() && (isHandle(point) || (distanceFromEdge(point) > kBodyZone && isInBody(point)));
}

void QuilloraStraightRuler::touchesBegan(const Touches& touches) {
  for (auto& touch : touches) {
    const bool isPointedAt = touch->kind() == TouchKind::Mouse;  // its two fingers may lie beside it
    if (turning_ || !(isPointedAt || hitTest(locate(touch)))) continue;
    (sliding_ || isHandle(locate(touch)) ? turning_ : sliding_) = touch;
    takeReference();
  }
}

void QuilloraStraightRuler::takeReference() {
  if (sliding_) previousLocation_ = locate(sliding_);
  if (turning_) previousRotation_ = angleOf(locate(turning_) - (sliding_ ? previousLocation_ : layout_.origin));
  if (sliding_ && turning_) {
    const QPointF middle = (previousLocation_ + locate(turning_)) / 2;
    distanceToOrigin_ = along(middle - layout_.origin, normalOf(directionOf(layout_.angle)));
  }
}

void QuilloraStraightRuler::touchesMoved(const Touches& touches) {
  if (!touches.contains(sliding_) && !touches.contains(turning_)) return;
  if (turning_) {
    const double rotation = angleOf(locate(turning_) - (sliding_ ? locate(sliding_) : layout_.origin));
    layout_.angle = std::remainder(layout_.angle + rotation - std::exchange(previousRotation_, rotation), 2 * M_PI);
  }
  if (sliding_ && turning_) {
    const QPointF middle = (locate(sliding_) + locate(turning_)) / 2;
    layout_.origin = middle - normalOf(directionOf(layout_.angle)) * distanceToOrigin_;
  } else if (sliding_) {
    // Along the edge first: after a zoom the handle may be far out, and pulling it straight in would shift the edge.
    if (!bounds().contains(layout_.origin)) layout_.origin = linePath_.nearestPoint(previousLocation_);
    const QPointF shift = locate(sliding_) - previousLocation_;
    previousLocation_ += shift;
    layout_.origin = clampedInto(layout_.origin + shift, bounds());
  }
  rebuild();
}

void QuilloraStraightRuler::touchesEnded(const Touches& touches) {
  if (touches.contains(turning_)) turning_ = nullptr;
  if (touches.contains(sliding_)) sliding_ = std::exchange(turning_, nullptr);
  takeReference();
  keepInReach(layout_.grips());
  Record::saveForEveryTurn(layout_, canvas_);
}

// --- Drawing --------------------------------------------------------------------------------------------------------

void QuilloraStraightRuler::drawRect(QPainter& painter) const {
  QuilloraRuler::drawRect(painter);
  if (!isUpdateAllowed()) return;
  painter.save();
  painter.translate(layout_.origin);
  painter.rotate(snappedAngle() * 180 / M_PI);
  QPainterPath marks;
  for (QPointF handle : rotationHandles() + layout_.grips()) {
    const double x = along(handle - layout_.origin, directionOf(snappedAngle()));
    marks.moveTo(x, -kTick);
    marks.lineTo(x, kTick);
  }
  marks.moveTo(kDialRadius, 0);
  marks.arcTo(-kDialRadius, -kDialRadius, 2 * kDialRadius, 2 * kDialRadius, 0, -180);
  drawLine(painter, marks);
  drawText(painter, readout(), {.font = systemFont(16), .color = lineStrokeColor(), .alignment = Qt::AlignCenter},
           {-60, 20, 120, 20});
  painter.restore();
}

RulerHelp QuilloraStraightRuler::help() const {
  return {"QuilloraRulerHelpStraightRuler", tr("Rotate"), rotationHandles().mid(0, 1)};
}
