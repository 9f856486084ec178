#pragma once
// The brush as a disc of its true size, colour and opacity, in a well that cuts off what is too large for it.

#include "kit/view.h"

class QuilloraPreviewView : public View {
 public:
  using View::View;
  void show(const QColor& color, double opacity, double diameter);  // points

 private:
  void drawRect(QPainter& painter) override;

  QColor color_;
  double opacity_ = 1, diameter_ = 0;
};
