#include "ui/canvas/import/marching_ants.h"

#include "services/app.h"

namespace {
constexpr double kDash = 8, kStep = 2, kStepSeconds = 0.25, kPhoneReach = 1.5;

struct SharedPhase {
  double points = 0;
};
}  // namespace

QuilloraMarchingAnts::QuilloraMarchingAnts(QPainterPath path) : path_(std::move(path)) {
  setUserInteractionEnabled(false);
  setKeepsDrawing(false);  // a thin line isn't worth a picture of the whole view
  loop().every(kStepSeconds, this, "march", [this] {
    double& phase = app().shared<SharedPhase>().points;
    phase = std::fmod(phase + kStep, 2 * kDash);
    const double line = std::max(1 / scale_, 1.0);
    setNeedsDisplayInRect(path_.boundingRect().adjusted(-line, -line, line, line));
  });
}

void QuilloraMarchingAnts::scale(double factor) {
  scale_ *= factor;
  setNeedsDisplay();
}

bool QuilloraMarchingAnts::isPointInside(QPointF point) const {
  if (!app().device.isPhone()) return path_.contains(point);
  const QPointF middle = path_.boundingRect().center();
  return path_.contains(middle + (point - middle) / kPhoneReach);
}

void QuilloraMarchingAnts::drawRect(QPainter& painter) {
  const double width = std::max(1 / scale_, 1.0);
  const double unit = scale_ * width;  // a pen measures its dashes in line widths
  QPen pen(Qt::black, width, Qt::CustomDashLine, Qt::FlatCap);
  pen.setDashPattern({kDash / unit, kDash / unit});
  pen.setDashOffset(app().shared<SharedPhase>().points / unit);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.strokePath(path_, pen);
}
