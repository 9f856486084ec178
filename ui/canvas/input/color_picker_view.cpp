#include "ui/canvas/input/color_picker_view.h"

namespace {

constexpr QSizeF kSize(96, 296);
constexpr double kSwatch = 88, kRing = 44, kBorder = 4;
const QColor kOutline(0, 0, 0, 90);

}  // namespace

QuilloraColorPickerView::QuilloraColorPickerView() : View(QRectF({}, kSize)) { setUserInteractionEnabled(false); }

void QuilloraColorPickerView::setColor(const QColor& color) {
  if (color == color_) return;
  color_ = color;
  setNeedsDisplay();
}

void QuilloraColorPickerView::drawRect(QPainter& painter) {
  painter.setRenderHint(QPainter::Antialiasing);
  const QPointF middle = bounds().center();
  auto circle = [&](QPointF centre, double diameter, const QPen& pen, const QBrush& brush) {
    painter.setPen(pen);
    painter.setBrush(brush);
    painter.drawEllipse(centre, diameter / 2, diameter / 2);
  };
  // The sampled point stays free, and the ring is seen on every colour.
  circle(middle, kRing, QPen(kOutline, kBorder + 2), Qt::NoBrush);
  circle(middle, kRing, QPen(Qt::white, kBorder), Qt::NoBrush);
  if (!color_.isValid()) return;
  const QPointF swatch(middle.x(), kSwatch / 2 + kBorder);
  circle(swatch, kSwatch, Qt::NoPen, kOutline);
  circle(swatch, kSwatch - 2, Qt::NoPen, Qt::white);
  circle(swatch, kSwatch - 2 - 2 * kBorder, Qt::NoPen, color_);
}
