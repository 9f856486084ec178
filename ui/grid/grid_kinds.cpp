// The kinds of sheets: each has its layout and its direction.

#include <cmath>

#include "ui/grid/grid_view.h"

GridLayout QuilloraHorizontalGridView::layout(const QList<QSizeF>& shapes) const {
  return layoutInLanes(shapes, parameters, bounds().size());
}

// A wheel turns up and down, the sheet moves sideways.
bool QuilloraHorizontalGridView::wheelMoved(const Wheel& wheel) {
  const QPointF way = wheel.delta;
  const double along = std::abs(way.x()) > std::abs(way.y()) ? way.x() : way.y();
  return QuilloraGridView::wheelMoved({wheel.point, {along, 0}, wheel.zoom, wheel.notches});
}

double QuilloraUpdatableHorizontalGridView::getFisrtRowOffset() const {
  return isReady() ? firstLaneOffset(parameters, bounds().size()) : 0;
}

GridLayout QuilloraVerticalGridView::layout(const QList<QSizeF>& shapes) const {
  return layoutInRows(shapes, parameters, bounds().size());
}

QPointF QuilloraVerticalGridView::makePointOffscreen(QPointF point) const {
  return point + QPointF(0, point.y() < bounds().center().y() ? -height() : height());
}

GridLayout QuilloraNewVerticalGridView::layout(const QList<QSizeF>& shapes) const {
  return layoutInClampedLanes(shapes, parameters, bounds().size());
}
