#include "kit/controls/widgets.h"

#include <algorithm>
#include <cmath>

#include "kit/animate.h"
#include "services/app.h"

namespace {

constexpr double kTrack = 4, kThumb = 22;
constexpr QSizeF switchSize(52, 31);
constexpr double kSwitchThumb = 27, kSwitchMargin = 2;
constexpr double kDot = 7, kDotStep = 16;
constexpr int kSpokes = 12;
const QColor emptyTrack(0xe6, 0xe4, 0xe0), offGround(0xd9, 0xd5, 0xce);

Ref<View> plate(QRectF frame, const QColor& color, double radius) {
  auto view = make<View>(frame);
  view->setBackgroundColor(color);
  view->setCornerRadius(radius);
  view->setUserInteractionEnabled(false);
  return view;
}

Ref<View> knob(double size) {
  auto view = plate({0, 0, size, size}, Qt::white, size / 2);
  view->setShadow({QColor(0, 0, 0, 56), 2, {0, 1}});
  view->setBorderColor(QColor(0, 0, 0, 30));
  view->setBorderWidth(0.5);
  return view;
}

void perhapsAnimated(bool animated, const std::function<void()>& changes) {
  if (animated)
    animate({.seconds = 0.2, .touches = true}, changes);
  else
    changes();
}

}  // namespace

// Slider

Slider::Slider(QRectF frame)
    : Control(frame),
      track_(plate({}, emptyTrack, kTrack / 2)),
      filled_(plate({}, app().bundle.color("ink"), kTrack / 2)),
      thumb_(knob(kThumb)) {
  for (auto& part : {track_, filled_, thumb_}) addSubview(part);
}

void Slider::setRange(double minimum, double maximum) {
  minimum_ = minimum;
  maximum_ = std::max(minimum, maximum);
  setValue(value_);
}

void Slider::setValue(double value, bool animated) {
  value_ = std::clamp(value, minimum_, maximum_);
  perhapsAnimated(animated, [this] { layoutSubviews(); });
}

void Slider::layoutSubviews() {
  const double y = height() / 2, way = std::max(0., width() - kThumb);
  const double part = maximum_ > minimum_ ? (value_ - minimum_) / (maximum_ - minimum_) : 0;
  track_->setFrame({0, y - kTrack / 2, width(), kTrack});
  filled_->setFrame({0, y - kTrack / 2, part * way + kThumb / 2, kTrack});
  thumb_->setCenter({part * way + kThumb / 2, y});
}

void Slider::stateChanged() { setAlpha(enabled() ? 1 : 0.5); }

bool Slider::beginTracking(Touch& touch) {
  const double x = touch.locationInView(this).x();
  const bool onThumb = std::abs(x - thumb_->center().x()) <= kThumb;
  grip_ = onThumb ? x - thumb_->center().x() : 0;  // the thumb doesn't jump under the finger
  return onThumb || continueTracking(touch);
}

bool Slider::continueTracking(Touch& touch) {
  const double way = std::max(1., width() - kThumb), x = touch.locationInView(this).x() - grip_ - kThumb / 2;
  const double before = value_;
  setValue(minimum_ + (maximum_ - minimum_) * x / way);
  if (value_ != before) sendActions(ValueChanged);
  return true;
}

QSizeF Slider::sizeThatFits(QSizeF limit) const { return {std::min(limit.width(), 200.), 40}; }

// Switch

Switch::Switch(QPointF corner) : Control(QRectF(corner, switchSize)), thumb_(knob(kSwitchThumb)) {
  setCornerRadius(switchSize.height() / 2);
  addSubview(thumb_);
  setOn(false);
}

void Switch::setOn(bool on, bool animated) {
  on_ = on;
  perhapsAnimated(animated, [this] {
    setBackgroundColor(on_ ? app().bundle.color("ink") : offGround);
    const double x = on_ ? switchSize.width() - kSwitchMargin - kSwitchThumb : kSwitchMargin;
    thumb_->setFrame({x, kSwitchMargin, kSwitchThumb, kSwitchThumb});
  });
}

bool Switch::pointInside(QPointF point) const { return bounds().adjusted(0, -5, 0, 5).contains(point); }

void Switch::stateChanged() { setAlpha(enabled() ? 1 : 0.5); }

void Switch::endTracking(Touch& touch) {
  if (!highlighted()) return;
  setOn(!on_, true);
  sendActions(ValueChanged);
}

// Segments

Segments::Segments(const QStringList& titles, QRectF frame) : Control(frame), plate_(plate({}, Qt::white, 6)) {
  setBackgroundColor(app().bundle.color("well"));
  setCornerRadius(8);
  plate_->setShadow({QColor(0, 0, 0, 26), 3, {}});
  addSubview(plate_);
  for (auto& title : titles) {
    auto label = make<Label>();
    label->setText(title);
    label->setAlignment(Qt::AlignCenter);
    labels_.append(label);
    addSubview(label);
  }
  setSelectedIndex(0);
}

void Segments::setSelectedIndex(int index) {
  selectedIndex_ = index >= 0 && index < labels_.size() ? index : -1;
  for (int i = 0; i < labels_.size(); ++i) {
    labels_[i]->setFont(systemFont(15, i == selectedIndex_ ? 600 : 400));
    labels_[i]->setTextColor(app().bundle.color(i == selectedIndex_ ? "accent.text" : "ink"));
  }
  setNeedsLayout();
}

void Segments::layoutSubviews() {
  const double step = width() / std::max(1, int(labels_.size()));
  for (int i = 0; i < labels_.size(); ++i) labels_[i]->setFrame({i * step, 0, step, height()});
  plate_->setHidden(selectedIndex_ < 0);
  plate_->setFrame({selectedIndex_ * step + 2, 2, step - 4, height() - 4});
}

void Segments::stateChanged() { setAlpha(enabled() ? 1 : 0.5); }

bool Segments::beginTracking(Touch& touch) {
  const int index = int(touch.locationInView(this).x() * double(labels_.size()) / width());
  if (index == selectedIndex_ || index < 0 || index >= labels_.size()) return false;
  setSelectedIndex(index);
  sendActions(ValueChanged);
  return true;
}

// PageControl

PageControl::PageControl(QRectF frame) : Control(frame), currentDot_(app().bundle.color("ink")) {
  dots_ = currentDot_;
  dots_.setAlphaF(0.25f);
}

void PageControl::setColors(const QColor& dots, const QColor& currentDot) {
  dots_ = dots;
  currentDot_ = currentDot;
  setNeedsDisplay();
}

void PageControl::setNumberOfPages(int pages) {
  pages_ = std::max(0, pages);
  setCurrentPage(current_);
  setNeedsDisplay();
}

void PageControl::setCurrentPage(int page) {
  current_ = std::clamp(page, 0, std::max(0, pages_ - 1));
  setNeedsDisplay();
}

void PageControl::endTracking(Touch& touch) {
  const double middle = width() / 2 + (current_ - (pages_ - 1) / 2.) * kDotStep;
  const int before = current_;
  setCurrentPage(current_ + (touch.locationInView(this).x() > middle ? 1 : -1));
  if (current_ != before) sendActions(ValueChanged);
}

void PageControl::drawRect(QPainter& painter) {
  painter.setPen(Qt::NoPen);
  for (int i = 0; i < pages_; ++i) {
    painter.setBrush(i == current_ ? currentDot_ : dots_);
    painter.drawEllipse(bounds().center() + QPointF((i - (pages_ - 1) / 2.) * kDotStep, 0), kDot / 2, kDot / 2);
  }
}

QSizeF PageControl::sizeThatFits(QSizeF) const { return {pages_ * kDotStep, 40}; }

// Spinner

Spinner::Spinner(double size) : View({0, 0, size, size}), color_(app().bundle.color("ink")) {
  setUserInteractionEnabled(false);
  setHidden(true);
}

void Spinner::start() {
  setHidden(false);
  loop().every(1. / kSpokes, this, "spin", [this] {
    step_ = (step_ + 1) % kSpokes;
    setNeedsDisplay();
  });
}

void Spinner::stop() {
  setHidden(true);
  loop().cancel(this, "spin");
}

void Spinner::setColor(const QColor& color) {
  color_ = color;
  setNeedsDisplay();
}

void Spinner::drawRect(QPainter& painter) {
  const double radius = std::min(width(), height()) / 2;
  painter.translate(bounds().center());
  painter.rotate(step_ * 360. / kSpokes);
  for (int i = 0; i < kSpokes; ++i) {
    painter.rotate(360. / kSpokes);
    painter.setOpacity(0.15 + 0.85 * std::pow(double(i + 1) / kSpokes, 2));
    painter.setPen(QPen(color_, radius / 6, Qt::SolidLine, Qt::RoundCap));
    painter.drawLine(QPointF(0, -radius * 0.5), QPointF(0, -radius * 0.88));
  }
}

// ProgressBar

ProgressBar::ProgressBar(QRectF frame) : View(frame), filled_(plate({}, app().bundle.color("ink"), kTrack / 2)) {
  setBackgroundColor(emptyTrack);
  setCornerRadius(kTrack / 2);
  addSubview(filled_);
}

void ProgressBar::setProgress(double progress, bool animated) {
  progress_ = std::clamp(progress, 0., 1.);
  perhapsAnimated(animated, [this] { layoutSubviews(); });
}

void ProgressBar::layoutSubviews() { filled_->setFrame({0, 0, width() * progress_, height()}); }
