#include "ui/tools/colors/color_picker.h"

#include <QLinearGradient>
#include <QPainterPath>

#include "kit/animate.h"
#include "kit/layout.h"
#include "kit/overlay.h"
#include "services/app.h"
#include "ui/common/helpers/path_drawing.h"
#include "ui/common/look.h"

namespace {
struct Frames {
  QRectF sheet;  // on the screen, the others on the sheet
  QRectF field, strip, oldColor, cancel, add, accept;
};

Frames tabletFrames(QSizeF screen) {
  constexpr QSizeF kSheet(1024, 316);
  return {.sheet = {QPointF((screen.width() - kSheet.width()) / 2, screen.height() - kSheet.height()), kSheet},
          .field = {62, 64, 900, 156},
          .strip = {62, 236, 900, 44},
          .oldColor = {452, 14, 60, 36},
          .cancel = {62, 10, 120, 44},
          .add = {786, 10, 66, 44},
          .accept = {872, 10, 90, 44}};
}

Frames phoneFrames(const Device& device) {
  const double width = device.screen.width(), height = 300 + device.safeArea.bottom();
  return {.sheet = {0, device.screen.height() - height, width, height},
          .field = {16, 64, width - 32, 156},
          .strip = {16, 236, width - 32, 44},
          .oldColor = {std::round(width / 2) - 44, 12, 44, 40},
          .cancel = {16, 10, 68, 44},
          .add = {width - 140, 10, 56, 44},
          .accept = {width - 80, 10, 64, 44}};
}

Frames frames() { return app().device.isPhone() ? phoneFrames(app().device) : tabletFrames(app().device.screen); }

QRectF sheetBelowScreen() { return frames().sheet.translated(0, frames().sheet.height()); }

// The small triangle that points at the hue in use.
struct Pointer : View {
  using View::View;
  void drawRect(QPainter& painter) override {
    painter.setPen(Qt::NoPen);
    painter.setBrush(colorNamed("ink"));
    painter.drawPolygon(QPolygonF({{0, 0}, {width(), 0}, {width() / 2, height()}}));
  }
};
}  // namespace

// Saturation across, brightness up.
class QuilloraColorPickerViewController::Field : public View {
 public:
  Field(QRectF frame, QuilloraColorPickerViewController& picker)
      : View(frame), picker_(picker), knob_(make<View>(QRectF(0, 0, 30, 30))) {
    knob_->setCornerRadius(15);
    knob_->setBorderColor(Qt::white);
    knob_->setBorderWidth(3);
    knob_->setShadow({QColor(0, 0, 0, 76), 2.5, {0, 1}});
    knob_->setUserInteractionEnabled(false);
    addSubview(knob_);
    multipleTouchEnabled = false;
  }

  // At an edge half of the knob stands outside, and can be taken there, too.
  bool pointInside(QPointF point) const override { return View::pointInside(point) || knob_->frame().contains(point); }

  void showColor() {
    knob_->setCenter({picker_.saturation_ * width(), (1 - picker_.brightness_) * height()});
    knob_->setBackgroundColor(picker_.color());
    if (const double hue = picker_.hues_->hue(); hue != std::exchange(hue_, hue)) setNeedsDisplay();
  }

  void drawRect(QPainter& painter) override {
    QPainterPath corners;
    corners.addRoundedRect(bounds(), 8, 8);
    QLinearGradient across(bounds().topLeft(), bounds().topRight()), up(bounds().bottomLeft(), bounds().topLeft());
    across.setColorAt(0, Qt::white);
    across.setColorAt(1, QColor::fromHsvF(hue_, 1, 1));
    up.setColorAt(0, Qt::black);
    up.setColorAt(1, QColor(0, 0, 0, 0));
    painter.fillPath(corners, across);
    painter.fillPath(corners, up);
    strokeInside(painter, Path(corners), 1, colorNamed("line"));
  }

 protected:
  void touchesBegan(const Touches& touches, const TouchEvent&) override { follow(*touches.first(), true); }
  void touchesMoved(const Touches& touches, const TouchEvent&) override { follow(*touches.first(), false); }

 private:
  void follow(const Touch& touch, bool first) {
    const QPointF at = touch.locationInView(this);
    picker_.saturation_ = std::clamp(at.x() / width(), 0.0, 1.0);
    picker_.brightness_ = 1 - std::clamp(at.y() / height(), 0.0, 1.0);
    picker_.changed(first);
  }
  QuilloraColorPickerViewController& picker_;
  Ref<View> knob_;
  double hue_ = 0;
};

void QuilloraColorPickerViewController::setupWithColor(const QColor& color) {
  start_ = color;
  view();
  oldColor_->setBackgroundColor(color);
  showColor(color);
}

void QuilloraColorPickerViewController::takeColor(const QColor& color) {
  showColor(color);
  changed(true);
}

void QuilloraColorPickerViewController::showColor(const QColor& color) {
  float hue, saturation, brightness;
  color.getHsvF(&hue, &saturation, &brightness);
  if (hue >= 0) hues_->setHue(hue);  // greys have none, so the strip stays where it is
  saturation_ = saturation;
  brightness_ = brightness;
  newColor_->setBackgroundColor(color);
  hues_->setNeedsDisplay();
  field_->showColor();
}

QColor QuilloraColorPickerViewController::color() const {
  return QColor::fromHsvF(hues_->hue(), saturation_, brightness_);
}

void QuilloraColorPickerViewController::showIn(View& screen) {
  view().setFrame(screen.bounds());
  view().setAutoresizingMask(kFills);
  {
    NoAnimation none;
    sheet_->setFrame(sheetBelowScreen());
  }
  screen.addSubview(viewRef());
  presentOverlay(view(), {.cancel = [this] { close(); }, .confirm = [this] { accept(); }, .modal = coversScreen});
  animate({.touches = true}, [this] { sheet_->setFrame(frames().sheet); });
}

void QuilloraColorPickerViewController::removeFromScreen() {
  delegate = nullptr;
  withdrawOverlay(view());
  view().setUserInteractionEnabled(false);
  animate(
      {}, [this] { sheet_->setFrame(sheetBelowScreen()); },
      [self = shared_from_this(), this] { view().removeFromSuperview(); });
}

void QuilloraColorPickerViewController::loadView() {
  const QRectF whole({}, app().device.screen);
  Ref<View> root = coversScreen ? make<View>(whole) : Ref<View>(make<QuilloraPassthroughView>(whole));
  const Frames place = frames();
  sheet_ = make<View>(place.sheet);
  sheet_->setAutoresizingMask(FlexibleLeft | FlexibleRight | FlexibleTop);
  dressPanel(*sheet_, TopLeftCorner | TopRightCorner);
  root->addSubview(sheet_);

  hues_ = make<QuilloraColorPickerHueSelector>(place.strip);
  hues_->delegate = this;
  field_ = make<Field>(place.field, *this);
  sheet_->addSubview(field_);
  sheet_->addSubview(hues_);
  sheet_->addSubview(make<Pointer>(QRectF(place.strip.center().x() - 6, place.strip.top() - 7, 12, 6)));
  addSwatches();
  addButtons();
  setView(root);
}

// The colour as it was and as it will be. A touch on the old one goes back to it.
void QuilloraColorPickerViewController::addSwatches() {
  constexpr double kRoomForAdd = 28;  // on a phone three buttons leave no room for them in the middle
  QRectF old = frames().oldColor;
  if (app().device.isPhone() && kind_ == CancelModify) old.translate(-kRoomForAdd, 0);
  oldColor_ = make<Control>(old);
  newColor_ = make<View>(old.translated(old.width(), 0));
  oldColor_->setMaskedCorners(TopLeftCorner | BottomLeftCorner);
  newColor_->setMaskedCorners(TopRightCorner | BottomRightCorner);
  for (const Ref<View>& swatch : QList<Ref<View>>{oldColor_, newColor_}) {
    swatch->setCornerRadius(8);
    swatch->setBorderColor(colorNamed("line"));
    swatch->setBorderWidth(1);
    sheet_->addSubview(swatch);
  }
  oldColor_->on(Control::Down, this, "back", [this] { takeColor(start_); });
}

void QuilloraColorPickerViewController::addButtons() {
  auto button = [&](const char* title, QRectF frame, Qt::Alignment alignment, bool goesOn, std::function<void()> act) {
    auto made = makeTextButton(tr(title), frame, alignment, goesOn);
    made->on(Control::UpInside, this, title, std::move(act));
    sheet_->addSubview(made);
  };
  button("Cancel", frames().cancel, Qt::AlignLeft, false, [this] { close(); });
  button(kind_ == Plain ? "OK" : "Modify", frames().accept, Qt::AlignRight, true, [this] { accept(); });
  if (kind_ == CancelModify)
    button("Add", frames().add, Qt::AlignRight, false, [this] {
      delegate->colorPickerWillAddColor(*this);
      accept();
    });
}

void QuilloraColorPickerViewController::selectorHueDidChange(QuilloraColorPickerHueSelector& selector) {
  changed(selector.startsGesture());
}

void QuilloraColorPickerViewController::changed(bool first) {
  newColor_->setBackgroundColor(color());
  field_->showColor();
  delegate->colorPickerUpdatedWithColor(*this, color(), first);
}

void QuilloraColorPickerViewController::accept() {
  auto self = weak_from_this().lock();  // the delegate may let go of the picker in its answer
  delegate->colorPickerAcceptedWithColor(*this, color());
  close();
}

void QuilloraColorPickerViewController::close() {
  auto self = weak_from_this().lock();
  delegate->colorPickerWillDismiss(*this);
}
