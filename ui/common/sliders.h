#pragma once
#include "kit/controls/widgets.h"

class HorizontalLinearSlider;

struct HorizontalLinearSliderDelegate {
  virtual ~HorizontalLinearSliderDelegate() = default;
  virtual void horizontalLinearSliderDidStartUpdating(HorizontalLinearSlider&) {}
  virtual void horizontalLinearSliderDidUpdateValue(HorizontalLinearSlider&) {}
  virtual void horizontalLinearSliderDidEndUpdating(HorizontalLinearSlider&) {}
};

// What the two straight sliders share: a track with a round handle, and a number between its ends.
class TrackSlider : public Control {
 public:
  static constexpr double handleRadius = 11;
  double min() const { return min_; }  // at the left end; it may be the larger one
  double max() const { return max_; }
  void setMin(double min);
  void setMax(double max);
  QPointF handlePosition() const;
  void layoutSubviews() override;

 protected:
  TrackSlider(QRectF frame, double min, double max, double number);
  double number() const { return number_; }
  void setNumber(double number);
  bool grab(Touch& touch);  // whether it is near enough to the handle to take it along
  void follow(Touch& touch);

 private:
  double part() const;  // of the track, from the left
  void showNumber();
  double min_, max_, number_;
  double offset_ = 0;        // from the touch to the handle's centre
  const Ref<Slider> track_;  // takes no touches
};

// A touch near the handle moves it along, one far from it makes it jump there.
class HorizontalLinearSlider : public TrackSlider {
 public:
  explicit HorizontalLinearSlider(QRectF frame = {}) : TrackSlider(frame, 100, 8, 40) {}
  HorizontalLinearSlider(QRectF frame, double min, double max) : TrackSlider(frame, min, max, min) {}
  Delegate<HorizontalLinearSliderDelegate> delegate;
  double value() const { return number(); }
  void setValue(double value) { setNumber(value); }

 protected:
  bool beginTracking(Touch& touch) override;
  bool continueTracking(Touch& touch) override;
  void endTracking(Touch& touch) override;
  void cancelTracking() override;
};

// Moves only when its handle is grabbed, so that a touch that was meant for something else changes nothing.
class LinearSlider : public TrackSlider {
 public:
  explicit LinearSlider(QRectF frame = {}) : TrackSlider(frame, 8, 100, 40) {}
  double size() const { return number(); }
  void setSize(double size) { setNumber(size); }

 protected:
  bool beginTracking(Touch& touch) override { return grab(touch); }
  bool continueTracking(Touch& touch) override;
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
