#pragma once
// The loupe: a ring round the point whose colour is taken, and above it, clear of the finger, the colour itself, if
// there is one.

#include "kit/view.h"

class QuilloraColorPickerView : public View {
 public:
  QuilloraColorPickerView();
  QColor color() const { return color_; }
  void setColor(const QColor& color);
  void drawRect(QPainter& painter) override;

 private:
  QColor color_;
};
