#include "ui/canvas/guides/quadratic_ruler.h"

#include "services/app.h"

double QuilloraQuadraticRuler::standardRadius(double beside) const {
  const double room = std::min(bounds().width(), bounds().height()) / 2 - beside;
  return std::clamp(room, kGrabRadius, app().device.isPhone() ? 150. : 200.);
}

QList<DrawOption> QuilloraQuadraticRuler::allowedOptions() const {
  return {DrawOption::OnLine, DrawOption::Inside, DrawOption::Outside};
}

bool QuilloraQuadraticRuler::hitTest(QPointF point) const {
  return isInBody(point) && lengthOf(point - closestPointToPoint(point)) > kOddThreshold;
}

QPointF QuilloraQuadraticRuler::bend(QPointF point, bool begins) {
  if (begins) followsCurve_ = catches(point) || lengthOf(point - closestPointToPoint(point)) <= kEvenThreshold;
  const QPointF there = handledPosition(point);
  hasLed_ = followsCurve_ || there != point || (hasLed_ && !begins);
  return there;
}

QPointF QuilloraQuadraticRuler::handledPosition(QPointF point) {
  return isUpdateAllowed() && (followsCurve_ || catches(point)) ? closestPointToPoint(point) : point;
}
