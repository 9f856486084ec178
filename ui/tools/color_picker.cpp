#include "ui/tools/color_picker.h"

#include <QLinearGradient>
#include <QPainterPath>
#include <cmath>

#include "services/app.h"
#include "ui/common/button.h"

namespace {
constexpr double kFullTurn = 900;  // points
const QRectF kSheet(0, 452, 1024, 316), kField(62, 64, 900, 156), kStrip(62, 236, 900, 44);

double wrapped(double hue) { return hue - std::floor(hue); }

struct PassThrough : View {
  using View::View;
  View* hitTest(QPointF point) override {
    View* hit = View::hitTest(point);
    return hit == this ? nullptr : hit;
  }
};

// The small triangle that points at the hue in use.
struct Pointer : View {
  using View::View;
  void drawRect(QPainter& painter) override {
    painter.setPen(Qt::NoPen);
    painter.setBrush(app().bundle.color("ink"));
    painter.drawPolygon(QPolygonF({{0, 0}, {width(), 0}, {width() / 2, height()}}));
  }
};

Ref<DrawingPimmButton> textButton(const QString& title, QRectF frame, Qt::Alignment alignment, bool goesOn) {
  auto button = make<DrawingPimmButton>(frame);
  button->setAddCircle(false);
  button->setTitle(title);
  button->setTitleColor(app().bundle.color(goesOn ? "accent" : "ink"));
  button->titleLabel().setFont(systemFont(15, goesOn ? 600 : 400));
  button->contentAlignment = alignment;
  return button;
}
}  // namespace

void QuilloraColorPickerHueSelector::drawRect(QPainter& painter) {
  QPainterPath corners;
  corners.addRoundedRect(bounds(), 8, 8);
  painter.setClipPath(corners);
  for (int x = 0; x < width(); ++x)
    painter.fillRect(QRectF(bounds().x() + x, bounds().y(), 1, height()),
                     QColor::fromHsvF(wrapped(hue_ + (x - width() / 2) / kFullTurn), 1, 1));
  painter.fillRect(QRectF(bounds().center().x() - 0.5, bounds().y(), 1, height()), Qt::white);
}

void QuilloraColorPickerHueSelector::change(double hue) {
  hue_ = wrapped(hue);
  delegate->selectorHueDidChange(*this);
  setNeedsDisplay();
}

void QuilloraColorPickerHueSelector::touchesBegan(const Touches&, const TouchEvent&) {
  animated_ ? discarded_ = true : began_ = true;
}

void QuilloraColorPickerHueSelector::touchesMoved(const Touches& touches, const TouchEvent&) {
  if (discarded_) return;
  const auto& touch = touches.first();
  change(hue_ - (touch->locationInView(this).x() - touch->previousLocationInView(this).x()) / kFullTurn);
  began_ = false;
}

void QuilloraColorPickerHueSelector::touchesEnded(const Touches& touches, const TouchEvent&) {
  if (std::exchange(discarded_, false) || !std::exchange(began_, false)) return;
  // A tap: the hue under the finger moves to the centre line.
  animated_ = true;
  const double target = hue_ + (touches.first()->locationInView(this).x() - width() / 2) / kFullTurn;
  loop().after(0, this, "step", [this, start = hue_, target] { step(start, target, 0); });
}

void QuilloraColorPickerHueSelector::touchesCancelled(const Touches&, const TouchEvent&) {
  discarded_ = began_ = false;
}

void QuilloraColorPickerHueSelector::step(double start, double target, double time) {
  if (time >= 0.25) {
    animated_ = false;
    return change(target);
  }
  const double p = 4 * time, eased = p < 0.5 ? 2 * p * p : 1 - 2 * (1 - p) * (1 - p);
  change(start * (1 - eased) + target * eased);
  loop().after(1 / 60.0, this, "step", [=, this] { step(start, target, time + 1 / 60.0); });
}

// Saturation across, brightness up.
class QuilloraColorPickerViewController::Field : public View {
 public:
  Field(QRectF frame, QuilloraColorPickerViewController& picker) : View(frame), picker_(picker) {}

  void drawRect(QPainter& painter) override {
    QPainterPath corners;
    corners.addRoundedRect(bounds(), 8, 8);
    painter.setClipPath(corners);
    QLinearGradient across(bounds().topLeft(), bounds().topRight()), up(bounds().bottomLeft(), bounds().topLeft());
    across.setColorAt(0, Qt::white);
    across.setColorAt(1, QColor::fromHsvF(picker_.hues_->hue(), 1, 1));
    up.setColorAt(0, Qt::black);
    up.setColorAt(1, QColor(0, 0, 0, 0));
    painter.fillRect(bounds(), across);
    painter.fillRect(bounds(), up);
    const QPointF at(bounds().x() + picker_.saturation_ * width(), bounds().y() + (1 - picker_.brightness_) * height());
    painter.setClipping(false);
    painter.setBrush(picker_.color());
    painter.setPen(QPen(QColor(0, 0, 0, 50), 4.5));
    painter.drawEllipse(at, 13.5, 13.5);
    painter.setPen(QPen(Qt::white, 3));
    painter.drawEllipse(at, 13.5, 13.5);
  }

 protected:
  void touchesBegan(const Touches& touches, const TouchEvent&) override { follow(*touches.first(), true); }
  void touchesMoved(const Touches& touches, const TouchEvent&) override { follow(*touches.first(), false); }

 private:
  void follow(const Touch& touch, bool first) {
    const QPointF at = touch.locationInView(this) - bounds().topLeft();
    picker_.saturation_ = std::clamp(at.x() / width(), 0.0, 1.0);
    picker_.brightness_ = 1 - std::clamp(at.y() / height(), 0.0, 1.0);
    picker_.changed(first);
  }
  QuilloraColorPickerViewController& picker_;
};

void QuilloraColorPickerViewController::setupWithColor(const QColor& color) {
  start_ = color;
  view();
  float hue, saturation, brightness;
  color.getHsvF(&hue, &saturation, &brightness);
  if (hue >= 0) hues_->setHue(hue);
  saturation_ = saturation;
  brightness_ = brightness;
  oldColor_->setBackgroundColor(color);
  newColor_->setBackgroundColor(color);
  hues_->setNeedsDisplay();
  field_->setNeedsDisplay();
}

QColor QuilloraColorPickerViewController::color() const {
  return QColor::fromHsvF(hues_->hue(), saturation_, brightness_);
}

void QuilloraColorPickerViewController::loadView() {
  auto root = make<PassThrough>(QRectF({}, app().device.screen));
  auto sheet = make<View>(kSheet);
  sheet->setBackgroundColor(app().bundle.color("panel"));
  sheet->setCornerRadius(10);
  sheet->setMaskedCorners(TopLeftCorner | TopRightCorner);
  sheet->setShadow({QColor(0, 0, 0, 26), 3, {}});
  root->addSubview(sheet);

  hues_ = make<QuilloraColorPickerHueSelector>(kStrip);
  hues_->delegate = this;
  field_ = make<Field>(kField, *this);
  oldColor_ = make<View>(QRectF(452, 14, 60, 36));
  newColor_ = make<View>(QRectF(512, 14, 60, 36));
  for (auto& swatch : {oldColor_, newColor_}) swatch->setCornerRadius(8);
  oldColor_->setMaskedCorners(TopLeftCorner | BottomLeftCorner);
  newColor_->setMaskedCorners(TopRightCorner | BottomRightCorner);
  for (const Ref<View>& part : QList<Ref<View>>{field_, hues_, oldColor_, newColor_}) sheet->addSubview(part);
  sheet->addSubview(make<Pointer>(QRectF(506, 228, 12, 6)));

  auto cancel = textButton(tr("Cancel"), {62, 10, 120, 44}, Qt::AlignLeft, false);
  cancel->on(Control::UpInside, this, "cancel", [this] { close(); });
  auto ok = textButton(tr(kind_ == Plain ? "OK" : "Modify"), {872, 10, 90, 44}, Qt::AlignRight, true);
  ok->on(Control::UpInside, this, "accept", [this] { accept(); });
  sheet->addSubview(cancel);
  sheet->addSubview(ok);
  if (kind_ == CancelModify) {
    auto add = textButton(tr("Add"), {786, 10, 66, 44}, Qt::AlignRight, false);
    add->on(Control::UpInside, this, "add", [this] {
      delegate->colorPickerWillAddColor(*this);
      accept();
    });
    sheet->addSubview(add);
  }
  setView(root);
}

void QuilloraColorPickerViewController::selectorHueDidChange(QuilloraColorPickerHueSelector&) {
  changed(!std::exchange(dragging_, true));
  loop().after(0.4, this, "gesture over", [this] { dragging_ = false; });
}

void QuilloraColorPickerViewController::changed(bool first) {
  newColor_->setBackgroundColor(color());
  field_->setNeedsDisplay();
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
