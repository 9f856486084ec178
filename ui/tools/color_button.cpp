#include "ui/tools/color_button.h"

#include "ui/common/look.h"

namespace {
// A patch of paint with a white rim, so that it stands out from any ground.
void patch(QPainter& painter, QPointF centre, double radius, const QColor& color) {
  painter.setPen(Qt::NoPen);
  painter.setBrush(colorNamed("line"));
  painter.drawEllipse(centre, radius + 3, radius + 3);
  painter.setBrush(Qt::white);
  painter.drawEllipse(centre, radius + 2, radius + 2);
  painter.setBrush(color);
  painter.drawEllipse(centre, radius, radius);
}
}  // namespace

QuilloraColorButtonView::QuilloraColorButtonView(QRectF frame) : DrawingPimmButton(frame) { setAddCircle(false); }

void QuilloraColorButtonView::setSelectedColor(const ColorComponents& selected, const ColorComponents* adjacent) {
  selected_ = opaqueColor(selected);
  adjacent_ = adjacent ? std::optional(opaqueColor(*adjacent)) : std::nullopt;
  erasing_ = false;
  setNeedsDisplay();
}

void QuilloraColorButtonView::setEraseColorMode() {
  erasing_ = true;
  setNeedsDisplay();
}

void QuilloraColorButtonView::drawRect(QPainter& painter) {
  const double x = width() / 2;
  if (erasing_) {
    patch(painter, {x, 24}, 18, Qt::white);
    imageNamed("bt.color.eraser").draw(painter, QRectF(x - 12, 12, 24, 24));
    return;
  }
  patch(painter, {x, 24}, 18, selected_);
  if (adjacent_) patch(painter, {x, 68}, 9, *adjacent_);
}
