#include "ui/tools/brushes/vertical_linear_slider.h"

#include <QLineF>

namespace {
constexpr double kRadius = 6, kGroove = 20, kEnd = kGroove / 2;  // points; the handle stops kEnd before the ends
const QColor kGrooveColor(0xd9, 0xd5, 0xce), kIdleTrack(255, 255, 255, 77), kHeldTrack(180, 180, 180, 51);
}  // namespace

void VerticalLinearSlider::setValue(double value) {
  value_ = value;
  setNeedsDisplay();
}

double VerticalLinearSlider::travel() const { return std::max(height() - 2 * kEnd, 1.0); }

QPointF VerticalLinearSlider::handlePosition() const {
  return {width() / 2, kEnd + travel() * (1 - (value_ - min_) / (max_ - min_))};
}

bool VerticalLinearSlider::beginTracking(Touch& touch) {
  const QLineF toHandle(touch.locationInView(this), handlePosition());
  offset_ = toHandle.length() <= 3 * kRadius ? toHandle.dy() : 0;
  tracking_ = true;
  delegate->verticalLinearSliderDidStartUpdating(*this);
  return continueTracking(touch);
}

bool VerticalLinearSlider::continueTracking(Touch& touch) {
  const double down = std::clamp((touch.locationInView(this).y() + offset_ - kEnd) / travel(), 0.0, 1.0);
  setValue(min_ + (1 - down) * (max_ - min_));
  sendActions(ValueChanged);
  return true;
}

void VerticalLinearSlider::cancelTracking() {
  tracking_ = false;
  setNeedsDisplay();
  delegate->verticalLinearSliderDidEndUpdating(*this);
}

void VerticalLinearSlider::drawRect(QPainter& painter) {
  const QPointF handle = handlePosition();
  const double top = kEnd, bottom = height() - kEnd;
  const auto line = [&](double from, double to, const QColor& color, double thickness) {
    painter.setPen(QPen(color, thickness, Qt::SolidLine, Qt::RoundCap));
    if (from < to) painter.drawLine(QPointF(handle.x(), from), QPointF(handle.x(), to));
  };
  painter.setRenderHint(QPainter::Antialiasing);
  line(top, bottom, kGrooveColor, kGroove);
  const QColor track = tracking_ ? kHeldTrack : kIdleTrack;
  line(top, handle.y() - 2 * kRadius, track, 2 * kRadius);
  line(handle.y() + 2 * kRadius, bottom, track, 2 * kRadius);
  painter.setPen(Qt::NoPen);
  painter.setBrush(Qt::black);
  painter.drawEllipse(handle, kRadius, kRadius);
}
