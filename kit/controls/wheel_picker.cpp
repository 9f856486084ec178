#include "kit/controls/wheel_picker.h"

#include "services/app.h"

namespace {

constexpr double kRowHeight = 30, kPlateInset = 8, kPlateCorner = 8;
constexpr double kFadePerRow = 0.45;
constexpr double kTurnSeconds = 0.15, kFrameSeconds = 1. / 60;

class Roller : public ScrollView {
 public:
  bool wheelMoved(const Wheel&) override { return false; }  // the picker goes by whole rows
};

}  // namespace

WheelPicker::WheelPicker(QRectF frame, const QStringList& titles)
    : Control(frame), roller_(make<Roller>()), titles_(titles) {
  roller_->delegate = this;
  roller_->fast = true;
  roller_->showsIndicators = false;
  auto tap = make<Tap>();
  tap->on(this, "choose", [this](Gesture& gesture) {
    choose(clampedRow(position() + (gesture.locationInView(this).y() - bounds().center().y()) / kRowHeight));
  });
  roller_->addGestureRecognizer(tap);
  addSubview(roller_);
  layoutSubviews();
}

void WheelPicker::layoutSubviews() {
  roller_->setFrame(bounds());
  roller_->setContentSize({width(), height() + kRowHeight * clampedRow(double(titles_.size()))});
}

int WheelPicker::clampedRow(double row) const {
  return int(std::clamp(std::round(row), 0., std::max(0., double(titles_.size()) - 1)));
}

double WheelPicker::position() const { return roller_->contentOffset().y() / kRowHeight; }

void WheelPicker::selectRow(int row, bool animated) {
  selectedRow_ = clampedRow(row);
  // Frame by frame, because the rows are drawn and fade by their place.
  const auto turn = [this, from = position(), start = loop().now(), animated] {
    const double part = animated ? std::min(1., (loop().now() - start) / kTurnSeconds) : 1;
    roller_->setContentOffset({0, std::lerp(from, selectedRow_, part) * kRowHeight});
    setNeedsDisplay();
    if (part == 1) loop().cancel(this, "turn");
  };
  if (animated)
    loop().every(kFrameSeconds, this, "turn", turn);
  else
    turn();
}

void WheelPicker::choose(int row) {
  const int before = selectedRow_;
  selectRow(row, true);
  if (selectedRow_ != before) sendActions(ValueChanged);
}

bool WheelPicker::wheelMoved(const Wheel& wheel) {
  wheelRest_ -= wheel.delta.y();
  if (std::abs(wheelRest_) >= kRowHeight) choose(selectedRow_ + (std::exchange(wheelRest_, 0) > 0 ? 1 : -1));
  return true;
}

void WheelPicker::scrollViewDidScroll(ScrollView&) {
  if (roller_->dragging()) loop().cancel(this, "turn");
  setNeedsDisplay();
}

void WheelPicker::scrollViewWillEndDragging(ScrollView&, QPointF, QPointF& target) {
  target.setY(clampedRow(target.y() / kRowHeight) * kRowHeight);
}

void WheelPicker::scrollViewDidEndDragging(ScrollView&, bool willGlide) {
  if (!willGlide) choose(clampedRow(position()));
}

void WheelPicker::scrollViewDidEndDecelerating(ScrollView&) { choose(clampedRow(position())); }

void WheelPicker::drawRect(QPainter& painter) {
  const QRectF middle(bounds().left(), bounds().center().y() - kRowHeight / 2, width(), kRowHeight);
  painter.setPen(Qt::NoPen);
  painter.setBrush(app().bundle.color("well"));
  painter.drawRoundedRect(middle.adjusted(kPlateInset, 0, -kPlateInset, 0), kPlateCorner, kPlateCorner);
  if (titles_.isEmpty()) return;

  const double reach = height() / kRowHeight / 2 + 1;
  for (int row = clampedRow(position() - reach); row <= clampedRow(position() + reach); ++row) {
    const double away = row - position();
    painter.setOpacity(std::pow(kFadePerRow, std::abs(away)));
    const TextLook look{.font = systemFont(17, std::abs(away) < 0.5 ? 600 : 400), .alignment = Qt::AlignCenter};
    drawText(painter, titles_[row], look, middle.translated(0, away * kRowHeight));
  }
}
