#pragma once
// The brush as a disc of its true size, colour and opacity, in a well that cuts off what is too large for it. A fill
// has its pattern there.

#include "kit/paint/image.h"
#include "kit/view.h"

class QuilloraPreviewView : public View {
 public:
  using View::View;
  void show(const QColor& color, double opacity, double diameter);  // points
  void showPattern(const Image& pattern);                           // as large as the well

 private:
  void drawRect(QPainter& painter) override;

  QColor color_;
  double opacity_ = 1, diameter_ = 0;
  Image pattern_;
};
