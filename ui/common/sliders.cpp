#include "ui/common/sliders.h"

#include <QLoggingCategory>
#include <cmath>
#include <numbers>

namespace {

Q_LOGGING_CATEGORY(log, "quillora.sliders", QtInfoMsg)

constexpr double kReach = 18;
constexpr double kRing = 45, kKnob = 6;  // radii of the dial and its handle
constexpr double kPi = std::numbers::pi;

// Within four degrees of an axis it is meant to lie on it.
double caughtByAxes(double angle) {
  const double near = std::sin(4 * kPi / 180), x = std::cos(angle), y = std::sin(angle);
  if (std::abs(x) < near) return y > 0 ? kPi / 2 : -kPi / 2;
  if (std::abs(y) < near) return x > 0 ? 0 : kPi;
  return angle;
}

}  // namespace

TrackSlider::TrackSlider(QRectF frame, double min, double max, double number)
    : Control(frame), min_(min), max_(max), number_(number), track_(make<Slider>()) {
  track_->setUserInteractionEnabled(false);
  addSubview(track_);
  showNumber();
}

void TrackSlider::setMin(double min) {
  min_ = min;
  showNumber();
}

void TrackSlider::setMax(double max) {
  max_ = max;
  showNumber();
}

void TrackSlider::setNumber(double number) {
  number_ = number;
  showNumber();
}

double TrackSlider::part() const { return max_ == min_ ? 0 : std::clamp((number_ - min_) / (max_ - min_), 0.0, 1.0); }

QPointF TrackSlider::handlePosition() const {
  return {bounds().x() + handleRadius + part() * (width() - 2 * handleRadius), bounds().center().y()};
}

void TrackSlider::showNumber() {
  track_->setValue(part());
  qCDebug(log) << "Handle Pos" << handlePosition();
}

void TrackSlider::layoutSubviews() { track_->setFrame(bounds()); }

bool TrackSlider::grab(Touch& touch) {
  const QPointF away = handlePosition() - touch.locationInView(this);
  const bool reached = std::hypot(away.x(), away.y()) < kReach;
  offset_ = reached ? away.x() : 0;
  return reached;
}

void TrackSlider::follow(Touch& touch) {
  const double way = std::max(1.0, width() - 2 * handleRadius);
  const double part = (touch.locationInView(this).x() + offset_ - bounds().x() - handleRadius) / way;
  setNumber(min_ + std::clamp(part, 0.0, 1.0) * (max_ - min_));
  sendActions(ValueChanged);
}

bool HorizontalLinearSlider::beginTracking(Touch& touch) {
  grab(touch);
  delegate->horizontalLinearSliderDidStartUpdating(*this);
  follow(touch);
  qCDebug(log, "New val %f", value());
  return true;
}

bool HorizontalLinearSlider::continueTracking(Touch& touch) {
  follow(touch);
  delegate->horizontalLinearSliderDidUpdateValue(*this);
  return true;
}

void HorizontalLinearSlider::endTracking(Touch&) {
  qCDebug(log, "%f", value());
  delegate->horizontalLinearSliderDidEndUpdating(*this);
}
void HorizontalLinearSlider::cancelTracking() { delegate->horizontalLinearSliderDidEndUpdating(*this); }

bool LinearSlider::continueTracking(Touch& touch) {
  follow(touch);
  return true;
}

void CircularSlider::setAngle(double angle) {
  angle_ = angle;
  setNeedsDisplay();
}

void CircularSlider::drawRect(QPainter& painter) {
  const QPointF centre = bounds().center(), direction(std::sin(angle_), -std::cos(angle_));
  painter.setPen(QPen(tintColor(), 1));
  painter.setBrush(Qt::NoBrush);
  // The ring stops at the handle's edge. Arcs count in sixteenths of a degree, against the clock from the right.
  const double gap = std::atan(kKnob / kRing) * 180 / kPi, handle = 90 - angle_ * 180 / kPi;
  const QRectF ring(centre - QPointF(kRing, kRing), QSizeF(2 * kRing, 2 * kRing));
  painter.drawArc(ring, int(std::lround(16 * (handle + gap))), int(std::lround(16 * (360 - 2 * gap))));
  painter.drawEllipse(centre + kRing * direction, kKnob, kKnob);
  painter.drawLine(centre, centre + (kRing - kKnob) * direction);
}

double CircularSlider::angleOf(const Touch& touch) const {
  const QPointF away = touch.locationInView(this) - bounds().center();
  return std::atan2(away.x(), -away.y());
}

bool CircularSlider::beginTracking(Touch& touch) {
  touchStartAngle_ = angle_ - angleOf(touch);
  return true;
}

bool CircularSlider::continueTracking(Touch& touch) {
  setAngle(caughtByAxes(angleOf(touch) + touchStartAngle_));
  sendActions(ValueChanged);
  return true;
}
