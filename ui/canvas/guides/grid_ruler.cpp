#include "ui/canvas/guides/grid_ruler.h"

#include "services/app.h"

namespace {

struct Cells {
  double angle = 0, size = 40;
};
Cells& cells() { return app().shared<Cells>(); }

constexpr double kStray = 0.9;  // cells

}  // namespace

double QuilloraGridRuler::angle() const { return cells().angle; }
double QuilloraGridRuler::size() const { return cells().size; }

void QuilloraGridRuler::setAngle(double angle) {
  cells().angle = angle;
  rebuild();
}

void QuilloraGridRuler::setSize(double size) {
  cells().size = std::max(1.0, std::trunc(size));
  rebuild();
}

void QuilloraGridRuler::buildPathsFromRect(QRectF) {
  linePath_ = {};
  const QRectF shown = shownDocument(), rect = bounds();
  if (shown.isEmpty() || rect.isEmpty()) return;
  fromCells_ = similarity({}, shown.center(), size() * shown.width() / rect.width(), angle());
  const QRect seen = fromCells_.inverted().mapRect(rect).toAlignedRect();
  const int left = seen.x(), top = seen.y(), right = left + seen.width(), bottom = top + seen.height();
  for (int x = left; x <= right; ++x) linePath_.moveTo(QPointF(x, top)).lineTo(QPointF(x, bottom));
  for (int y = top; y <= bottom; ++y) linePath_.moveTo(QPointF(left, y)).lineTo(QPointF(right, y));
  linePath_ = linePath_.mapped(fromCells_);
}

QPointF QuilloraGridRuler::bend(QPointF point, bool begins) {
  const QPointF at = fromCells_.inverted().map(point), crossing(std::round(at.x()), std::round(at.y()));
  if (begins) {
    upright_ = std::abs(at.x() - crossing.x()) <= std::abs(at.y() - crossing.y());
    line_ = upright_ ? crossing.x() : crossing.y();
    return fromCells_.map(crossing);
  }
  const bool strays = std::abs((upright_ ? at.x() : at.y()) - line_) > kStray;
  const QPointF wanted = strays ? crossing : at;
  const QPointF onLine = upright_ ? QPointF(line_, wanted.y()) : QPointF(wanted.x(), line_);
  if (strays) {
    upright_ = !upright_;
    line_ = upright_ ? crossing.x() : crossing.y();
  }
  return fromCells_.map(onLine);
}
