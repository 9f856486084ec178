#include "ui/canvas/guides/symmetry_ruler.h"

#include "services/app.h"
#include "ui/canvas/quillora_view.h"

namespace {

struct Axes {
  double angle = 0;
  int count = 1;
};
Axes& axes() { return app().shared<Axes>(); }

QTransform mirror(QPointF through, double direction) {
  const double c = std::cos(2 * direction), s = std::sin(2 * direction);
  return QTransform::fromTranslate(-through.x(), -through.y()) * QTransform(c, s, s, -c, through.x(), through.y());
}

}  // namespace

double QuilloraSymmetryRuler::angle() const { return axes().angle; }
int QuilloraSymmetryRuler::axisCount() const { return axes().count; }

void QuilloraSymmetryRuler::setAngle(double angle) {
  axes().angle = angle;
  rebuild();
}

void QuilloraSymmetryRuler::setAxisCount(int count) {
  axes().count = std::clamp(count, 1, kMostAxes);
  rebuild();
}

void QuilloraSymmetryRuler::buildPathsFromRect(QRectF) {
  const QRectF shown = shownDocument();
  const QPointF middle = QRectF({}, canvas_.documentSize() / canvas_.contentScaleFactor()).center();
  linePath_ = {};
  mirrors_.clear();
  fillMirrors_.clear();
  for (int i = 0; i < axisCount(); ++i) {
    const double direction = angle() + M_PI / 2 + horizontalAngle_ + i * M_PI / axisCount();
    mirrors_ << mirror(shown.center(), direction);
    fillMirrors_ << mirror(middle, direction);
    const QPointF end = intersectionToRect(shown, direction, shown.center());
    linePath_.moveTo(2 * shown.center() - end).lineTo(end);
  }
}

QPolygonF QuilloraSymmetryRuler::onRenderAtPoint(QPointF point) {
  QPolygonF images;
  images << point << mirrors_.first().map(point);
  for (const QTransform& other : mirrors_.mid(1)) images << other.map(point) << other.map(images[1]);
  return images;
}

// Mirror images are reversed, so that where they overlap their windings add up and leave no hole.
QPainterPath QuilloraSymmetryRuler::modifyFillPath(const QPainterPath& path) {
  QPainterPath all = path;
  for (const QTransform& each : fillMirrors_) all.addPath(each.map(all).toReversed());
  all.setFillRule(Qt::WindingFill);
  return all;
}

QList<QPolygonF> QuilloraSymmetryRuler::modifyFillPathPoints(const QPolygonF& points) {
  QList<QPolygonF> all{points};
  for (const QTransform& each : fillMirrors_) {
    for (const QPolygonF& polygon : QList(all)) {
      all << each.map(polygon);
      std::ranges::reverse(all.last());
    }
  }
  return all;
}
