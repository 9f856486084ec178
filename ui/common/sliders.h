#pragma once
#include "kit/control.h"

class HorizontalLinearSlider;

struct HorizontalLinearSliderDelegate {
  virtual ~HorizontalLinearSliderDelegate() = default;
  virtual void horizontalLinearSliderDidStartUpdating(HorizontalLinearSlider&) {}
  virtual void horizontalLinearSliderDidUpdateValue(HorizontalLinearSlider&) {}
  virtual void horizontalLinearSliderDidEndUpdating(HorizontalLinearSlider&) {}
};

// A horizontal track with a round handle. A touch near the handle moves it along, one far from it makes it jump there.
class HorizontalLinearSlider : public Control {
 public:
  explicit HorizontalLinearSlider(QRectF frame = {}, double min = 0, double max = 1);
  Delegate<HorizontalLinearSliderDelegate> delegate;
  double min() const { return min_; }
  double max() const { return max_; }
  double value() const { return value_; }
  void setValue(double value);
  void layoutSubviews() override;
  void drawRect(QPainter& painter) override;

 protected:
  bool beginTracking(Touch& touch) override;
  bool continueTracking(Touch& touch) override;
  void endTracking(Touch& touch) override;
  void cancelTracking() override;
  bool grab(Touch& touch);  // whether it is near enough to the handle to take it along

 private:
  double handleX() const;
  void follow(Touch& touch);
  double min_, max_, value_;
  double grab_ = 0;  // from the touch to the handle's centre
  Ref<View> handle_;
};

// Moves only when its handle is grabbed, so that a touch that was meant for something else changes nothing.
class LinearSlider : public HorizontalLinearSlider {
 public:
  using HorizontalLinearSlider::HorizontalLinearSlider;

 protected:
  bool beginTracking(Touch& touch) override;
};

// A dial that turns with the finger around its centre and catches at the four directions of the axes.
class CircularSlider : public Control {
 public:
  using Control::Control;
  double angle() const { return angle_; }  // radians, clockwise from straight up
  void setAngle(double angle);
  void drawRect(QPainter& painter) override;

 protected:
  bool beginTracking(Touch& touch) override;
  bool continueTracking(Touch& touch) override;

 private:
  double angleOf(const Touch& touch) const;
  double angle_ = 0;
  double touchStartAngle_ = 0;  // from the touch to the dial
};
