#pragma once
// A dial of the brush editor; its value grows upward. A touch near the handle takes it along, one far from it makes it
// jump there.

#include "kit/controls/control.h"

class VerticalLinearSlider;

struct VerticalLinearSliderDelegate {
  virtual ~VerticalLinearSliderDelegate() = default;
  virtual void verticalLinearSliderDidStartUpdating(VerticalLinearSlider&) {}
  virtual void verticalLinearSliderDidEndUpdating(VerticalLinearSlider&) {}
};

class VerticalLinearSlider : public Control {
 public:
  explicit VerticalLinearSlider(QRectF frame = {}, double min = 0, double max = 1)
      : Control(frame), min_(min), max_(max), value_(min) {}

  Delegate<VerticalLinearSliderDelegate> delegate;
  double value() const { return value_; }
  void setValue(double value);  // sends no event
  QPointF handlePosition() const;

 protected:
  bool beginTracking(Touch& touch) override;
  bool continueTracking(Touch& touch) override;
  void endTracking(Touch&) override { cancelTracking(); }
  void cancelTracking() override;

 private:
  void drawRect(QPainter& painter) override;
  double travel() const;

  double min_, max_, value_;
  double offset_ = 0;  // from the touch to the handle's centre
  bool tracking_ = false;
};
