#include "ui/common/paint_dish.h"

#include "ui/common/look.h"

namespace {
constexpr double kRim = 3;  // points
}

PaintDish::PaintDish(double diameter) : ImageView(QRectF(0, 0, diameter, diameter)) {
  dressPicture(*this, diameter / 2);
  setContentMode(Fill::Center);
  setUserInteractionEnabled(false);
}

void PaintDish::setPaint(const QColor& color) {
  const double side = width() - 2 * kRim;
  setImage(imageNamed("Fond-Color", {side, side}).tinted(color));
}
