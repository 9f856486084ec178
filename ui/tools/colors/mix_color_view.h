#pragma once
// Two colours, the band between them, and a knob that shows where their mix is taken.

#include "kit/controls/control.h"

class QuilloraMixColorView : public Control {
 public:
  static constexpr int positionMaximum = 120;
  explicit QuilloraMixColorView(QRectF frame);

  int position() const { return position_; }
  void setPosition(int position);  // only a touch sends ValueChanged
  QColor color0() const { return colors_[0]; }
  QColor color1() const { return colors_[1]; }
  void setColor(int which, const QColor& color);
  QColor interpolatedColor() const;
  Control& end(int which) { return *ends_[which]; }  // the patch of one of the two colours

 protected:
  bool beginTracking(Touch& touch) override { return continueTracking(touch); }
  bool continueTracking(Touch& touch) override;

 private:
  void drawRect(QPainter& painter) override;
  void placeKnob();

  std::array<QColor, 2> colors_{Qt::white, Qt::black};
  int position_ = positionMaximum;
  std::array<Ref<Control>, 2> ends_;
  Ref<View> knob_;
};
