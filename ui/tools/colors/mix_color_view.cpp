#include "ui/tools/colors/mix_color_view.h"

#include <cmath>

#include "ui/common/look.h"

namespace {
constexpr double kEnd = 50, kKnob = 30;  // points
constexpr double kPatch = kEnd - 10;     // the knob can be grabbed where it reaches over an end
}  // namespace

QuilloraMixColorView::QuilloraMixColorView(QRectF frame)
    : Control(frame), knob_(make<View>(QRectF(0, 0, kKnob, kKnob))) {
  for (int which : {0, 1}) {
    ends_[which] = make<Control>(QRectF(which ? width() - kPatch : 0, 0, kPatch, height()));
    addSubview(ends_[which]);
  }
  knob_->setCornerRadius(kKnob / 2);
  knob_->setBorderColor(Qt::white);
  knob_->setBorderWidth(3);
  knob_->setShadow({QColor(0, 0, 0, 77), 2.5, {0, 1}});
  knob_->setUserInteractionEnabled(false);
  addSubview(knob_);
  placeKnob();
}

void QuilloraMixColorView::setPosition(int position) {
  position_ = std::clamp(position, 0, positionMaximum);
  placeKnob();
}

void QuilloraMixColorView::setColor(int which, const QColor& color) {
  colors_[which] = color;
  placeKnob();
  setNeedsDisplay();
}

QColor QuilloraMixColorView::interpolatedColor() const {
  const float share = float(position_) / positionMaximum;
  const auto mix = [&](float (QColor::*channel)() const) {
    return std::lerp((colors_[0].*channel)(), (colors_[1].*channel)(), share);
  };
  return QColor::fromRgbF(mix(&QColor::redF), mix(&QColor::greenF), mix(&QColor::blueF));
}

void QuilloraMixColorView::placeKnob() {
  knob_->setCenter({kEnd + (width() - 2 * kEnd) * position_ / positionMaximum, height() / 2});
  knob_->setBackgroundColor(interpolatedColor());
}

bool QuilloraMixColorView::continueTracking(Touch& touch) {
  const double share = (touch.locationInView(this).x() - kEnd) / (width() - 2 * kEnd);
  setPosition(int(std::round(share * positionMaximum)));
  sendActions(ValueChanged);
  return true;
}

void QuilloraMixColorView::drawRect(QPainter& painter) {
  QLinearGradient band(kEnd, 0, width() - kEnd, 0);
  band.setColorAt(0, colors_[0]);
  band.setColorAt(1, colors_[1]);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(colorNamed("line"));  // white would be lost on the panel
  painter.setBrush(band);
  painter.drawRoundedRect(bounds().adjusted(0.5, 0.5, -0.5, -0.5), 6, 6);
}
