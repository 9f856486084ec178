#include "ui/canvas/guides/shape_ruler.h"

#include "ui/canvas/guides/ruler_record.h"

using Record = RulerRecord<QuilloraShapeRuler::Layout>;

QuilloraShapeRuler::QuilloraShapeRuler(QuilloraView& canvas, RulerShape type)
    : QuilloraQuadraticRuler(canvas),
      layout_(Record::restoreValues(canvas, {{}, standardRadius() / 50})),  // the widest outline has 100 units
      type_(type),
      body_([this](auto& touch) { return locate(touch); }) {}

void QuilloraShapeRuler::setType(RulerShape type) {
  type_ = type;
  rebuild();
}

void QuilloraShapeRuler::buildPathsFromRect(QRectF) {
  const Path outline = bezierPathForShape(type_);
  const QRectF box = outline.painterPath().controlPointRect();
  auto placed = [&](double scale) {
    return outline.mapped(similarity(box.center(), layout_.origin, scale, snappedAngle(layout_.angle, M_PI / 2)));
  };
  linePath_ = placed(layout_.scale);
  areaPath_ = linePath_.painterPath();
  size_ = std::min(box.width(), box.height()) * layout_.scale;
  const double inner = std::max(size_ - kEvenThreshold / 2, size_ / 2);  // a small one keeps a middle to hold it by
  touchPath_ = size_ > 0 ? placed(layout_.scale * inner / size_).painterPath() : QPainterPath();
}

bool QuilloraShapeRuler::hitTest(QPointF point) const {
  return (isUpdateAllowed() && touchPath_.contains(point)) || QuilloraQuadraticRuler::hitTest(point);
}

void QuilloraShapeRuler::move(QPointF shift, double scale, double turn) {
  layout_ = {layout_.origin + shift, layout_.scale * limitedScale(scale, size_), layout_.angle + turn};
  rebuild();
}

void QuilloraShapeRuler::touchesBegan(const Touches& touches) {
  for (auto& touch : touches) body_.add(touch);
}

void QuilloraShapeRuler::touchesMoved(const Touches&) {
  if (!body_.isHeld()) return;
  const TwoFingers fingers = body_.takeMovement();
  move(fingers.shift, fingers.scale, fingers.turn);
}

void QuilloraShapeRuler::touchesEnded(const Touches& touches) {
  body_.remove(touches);
  keepInReach(layout_.grips());
  Record::saveValues(layout_, canvas_);
}

bool QuilloraShapeRuler::scaleAndTurn(double scale, double turn) {
  move({}, scale, turn);
  keepInReach(layout_.grips());
  Record::saveValues(layout_, canvas_);
  return true;
}
