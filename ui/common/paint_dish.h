#pragma once
// A round white dish with paint in it. Its hairline shows white paint, too.

#include "kit/controls/widgets.h"

class PaintDish : public ImageView {
 public:
  explicit PaintDish(double diameter);
  void setPaint(const QColor& color);
};
