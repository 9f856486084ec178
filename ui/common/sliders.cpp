#include "ui/common/sliders.h"

#include "ui/common/look.h"

namespace {
constexpr double kRadius = 11, kTrack = 4, kReach = 18;
}

HorizontalLinearSlider::HorizontalLinearSlider(QRectF frame, double min, double max)
    : Control(frame), min_(min), max_(max), value_(min), handle_(make<View>(QRectF(0, 0, 2 * kRadius, 2 * kRadius))) {
  handle_->setBackgroundColor(Qt::white);
  handle_->setCornerRadius(kRadius);
  handle_->setBorderColor(QColor(0, 0, 0, 31));
  handle_->setBorderWidth(0.5);
  handle_->setShadow({QColor(0, 0, 0, 56), 2, {0, 1}});
  handle_->setUserInteractionEnabled(false);
  addSubview(handle_);
}

void HorizontalLinearSlider::setValue(double value) {
  if (value == value_) return;
  value_ = value;
  setNeedsLayout();
  setNeedsDisplay();
}

double HorizontalLinearSlider::handleX() const {
  const double part = max_ == min_ ? 0 : std::clamp((value_ - min_) / (max_ - min_), 0.0, 1.0);
  return bounds().x() + kRadius + part * (width() - 2 * kRadius);
}

void HorizontalLinearSlider::layoutSubviews() { handle_->setCenter({handleX(), bounds().center().y()}); }

void HorizontalLinearSlider::drawRect(QPainter& painter) {
  const double x = handleX(), y = bounds().center().y();
  painter.setPen(Qt::NoPen);
  painter.setBrush(colorNamed("track"));
  painter.drawRoundedRect(QRectF(bounds().x(), y - kTrack / 2, width(), kTrack), kTrack / 2, kTrack / 2);
  painter.setBrush(colorNamed("ink"));
  painter.drawRoundedRect(QRectF(bounds().x(), y - kTrack / 2, x - bounds().x(), kTrack), kTrack / 2, kTrack / 2);
}

bool HorizontalLinearSlider::beginTracking(Touch& touch) {
  const QPointF away = QPointF(handleX(), bounds().center().y()) - touch.locationInView(this);
  grab_ = std::hypot(away.x(), away.y()) < kReach ? away.x() : 0;
  delegate->horizontalLinearSliderDidStartUpdating(*this);
  follow(touch);
  return true;
}

bool HorizontalLinearSlider::continueTracking(Touch& touch) {
  follow(touch);
  delegate->horizontalLinearSliderDidUpdateValue(*this);
  return true;
}

void HorizontalLinearSlider::endTracking(Touch&) { delegate->horizontalLinearSliderDidEndUpdating(*this); }
void HorizontalLinearSlider::cancelTracking() { delegate->horizontalLinearSliderDidEndUpdating(*this); }

void HorizontalLinearSlider::follow(Touch& touch) {
  const double way = std::max(1.0, width() - 2 * kRadius);
  const double part = (touch.locationInView(this).x() + grab_ - bounds().x() - kRadius) / way;
  setValue(min_ + std::clamp(part, 0.0, 1.0) * (max_ - min_));
  sendActions(ValueChanged);
}
