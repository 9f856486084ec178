#pragma once
// The outline of a cut-out: a dashed line whose dashes creep along it.

#include <QPainterPath>

#include "kit/view.h"

class QuilloraMarchingAnts : public View {
 public:
  explicit QuilloraMarchingAnts(QPainterPath path = {});  // in the view's own coordinates

  void scale(double factor);                // the view is shown that much larger; dashes keep their size on the screen
  bool isPointInside(QPointF point) const;  // on a phone also a little beside it: fingers are large there
  void drawRect(QPainter& painter) override;

 private:
  QPainterPath path_;
  double scale_ = 1;
};
