#include "ui/preferences/stylus/stylus_form.h"

#include "kit/controls/alert.h"
#include "services/app.h"
#include "services/desktop/desktop.h"
#include "services/info_settings.h"
#include "services/settings.h"
#include "ui/canvas/stylus/stylus_state.h"
#include "ui/common/helpers/texts.h"
#include "ui/common/look.h"
#include "ui/preferences/stylus_button.h"

namespace {

using Preferences = QuilloraInfoSettings;

constexpr double kRow = 44, kTallRow = 56;
constexpr float kLeastRange = 5;  // percent

struct PressureRow {
  const char* caption;
  float Preferences::*value;
  double lowest, highest;
};
constexpr PressureRow kPressureRows[] = {
    {"Lightest touch", &Preferences::minimumPressure, 0, 100},
    {"Firmest touch", &Preferences::maximumPressure, 0, 100},
    {"Curve", &Preferences::pressureGamma, 0.1, 2.8},
};

float heldApart(StylusForm::Pressure which, float value) {
  const auto& now = Preferences::shared();
  if (which == StylusForm::Pressure::Minimum) return std::min(value, now.maximumPressure - kLeastRange);
  if (which == StylusForm::Pressure::Maximum) return std::max(value, now.minimumPressure + kLeastRange);
  return value;
}

Ref<Label> makeLabel(const QString& text, QRectF frame) {
  auto label = make<Label>(frame);
  label->setText(text);
  return label;
}

}  // namespace

QRectF StylusForm::nextRow(double rowHeight) {
  const QRectF row(kMargin, height(), width() - 2 * kMargin, rowHeight);
  setFrame({frame().topLeft(), QSizeF(width(), row.bottom())});
  return row;
}

void StylusForm::keepShowing(std::function<void()> show) {
  show();
  shows_ << std::move(show);
}

void StylusForm::refresh() {
  for (auto& show : shows_) show();
}

void StylusForm::addPressureSwitch(std::function<void(bool)> enable) {
  const QRectF row = nextRow(kTallRow);
  auto toggle = make<Switch>();
  toggle->setName("stylus.pressure");
  toggle->setCenter({row.right() - toggle->width() / 2, row.center().y()});
  toggle->on(Control::ValueChanged, this, "enablePressure",
             [enable = std::move(enable), toggle = toggle.get()] { enable(toggle->on()); });
  addSubview(makeLabel(tr("Enable pressure"), row.adjusted(0, 0, -toggle->width(), 0)));
  addSubview(toggle);
  keepShowing([toggle] {
    if (const bool on = QuilloraStylusState::shared().pressureEnabled; on != toggle->on()) toggle->setOn(on);
  });
}

void StylusForm::addSlider(Pressure which, std::function<void(const Slider&)> store) {
  const PressureRow& told = kPressureRows[int(which)];
  const QRectF row = nextRow(kTallRow), line(row.topLeft(), QSizeF(row.width(), 20));
  auto number = make<Label>(line);
  number->setLook({.font = systemFont(13, 500), .alignment = Qt::AlignRight | Qt::AlignVCenter});
  auto slider = make<Slider>(row.adjusted(0, 16, 0, 0));
  slider->setName(told.caption);
  slider->setRange(told.lowest, told.highest);
  slider->on(Control::ValueChanged, this, "pressure", [this, &told, which, slider = slider.get()] {
    Preferences::shared().*told.value = heldApart(which, float(slider->value()));
    refresh();
  });
  slider->on(Control::UpInside | Control::UpOutside | Control::Cancel, this, "release", [this] { refresh(); });
  for (const auto& part : QList<Ref<View>>{makeCaption(tr(told.caption), line), number, slider}) addSubview(part);
  keepShowing([&told, which, slider, number, store] {
    const float value = Preferences::shared().*told.value;
    slider->setValue(value);
    number->setText(which == Pressure::Gamma ? decimalText(value, 2) : QString::number(int(value)));
    store(*slider);
  });
}

void StylusForm::addChoice(const QString& caption, std::function<QString()> value, std::function<void(View&)> choose) {
  const QRectF row = nextRow(kRow);
  auto label = makeLabel(caption, row);
  auto button = make<QuilloraInfoStylusButton>(row.adjusted(measure(caption, label->look()).width() + 8, 0, 0, 0),
                                               Qt::AlignRight);
  button->titleLabel().setLook({.font = systemFont(15, 500), .minimumScale = 0.7});
  button->on(Control::UpInside, this, "choose", [choose, button = button.get()] { choose(button->titleLabel()); });
  for (const auto& part : QList<Ref<View>>{makeHairline({row.topLeft(), QSizeF(row.width(), 1)}), label, button})
    addSubview(part);
  keepShowing([button, value] { button->setTitle(value()); });
}

void StylusForm::addLink(const QString& title, const QString& settingKey) {
  if (!settings().isSet(settingKey)) return;
  const QRectF row = nextRow(kRow);
  auto button = makeTextButton(title, row, Qt::AlignLeft);
  button->setTitleColor(colorNamed("quiet"));
  button->on(Control::UpInside, this, "support", [settingKey] {
    if (desktop().openAddress(settings().address(settingKey))) return;
    make<QuilloraAlertView>(tr("This page can't be opened"), settings().text(settingKey))->button(tr("OK")).show();
  });
  addSubview(makeHairline({row.topLeft(), QSizeF(row.width(), 1)}));
  addSubview(button);
}

void StylusForm::addNote(const QString& text) {
  auto label = makeLabel(text, nextRow(101));
  label->setAlignment(Qt::AlignCenter);
  label->setNumberOfLines(0);
  addSubview(label);
}

void StylusForm::addView(const Ref<View>& view, double viewHeight) {
  view->setFrame(nextRow(viewHeight).adjusted(-kMargin, 0, kMargin, 0));
  addSubview(view);
}
