#include "ui/preferences/panel/preference_cells.h"

#include "kit/localize.h"
#include "ui/common/helpers/texts.h"
#include "ui/common/look.h"
#include "ui/preferences/page_width.h"

namespace {

constexpr double kRow = 56, kSliderRow = 92;
const QString kUndoButtons = "QuilloraInfoUndoRedo", kUndoTap = "QuilloraInfoUndoTap";
const QString kGamma = "QuilloraInfoPressureGamma";

double fromRight(double distance) { return infoPageWidth() - distance; }

bool isPressure(const QString& preference) {
  return preference == "QuilloraInfoMinimumPressure" || preference == "QuilloraInfoMaximumPressure";
}

}  // namespace

double QuilloraPreferenceCell::heightOf(const PreferenceItem& item) {
  return item.type == PreferenceItem::Type::Slider ? kSliderRow : kRow;
}

QuilloraPreferenceCell::QuilloraPreferenceCell(const PreferenceItem& item) : TableCell(heightOf(item)), item_(item) {
  selectable = item.type == PreferenceItem::Type::Popup;
  auto titleLabel = make<Label>(QRectF(kMargin, 10, fromRight(100), 20));
  titleLabel->setText(tr(item.title));
  addSubview(makeHairline({kMargin, 0, infoPageWidth() - 2 * kMargin, 1}));
  addSubview(titleLabel);
  addSubview(makeCaption(tr(item.subtitle), {kMargin, 30, fromRight(96), 17}));
  fitTexts(*this);
}

void QuilloraPreferenceCell::store(const QVariant& value) const {
  app().defaults.set(item_.preference, value);
  app().defaults.synchronize();
}

Ref<Label> QuilloraPreferenceCell::addValueLabel(QRectF frame, double fontSize) {
  auto label = make<Label>(frame);
  label->setFont(systemFont(fontSize, 500));
  label->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
  addSubview(label);
  return label;
}

// --- Switch ---------------------------------------------------------------------------------------------------------

QuilloraPreferenceSwitchCell::QuilloraPreferenceSwitchCell(const PreferenceItem& item)
    : QuilloraPreferenceCell(item), control_(make<Switch>(QPointF(fromRight(72), 13))) {
  control_->setName(item.title);
  control_->on(ValueChanged, this, "changeValue", [this] { changeValue(); });
  addSubview(control_);
  showValue(false);
  // Another row may change it, or the user does on the canvas.
  app().defaults.changed.connect(this, "value", [this](const QStringList& keys) {
    if (keys.contains(item_.preference)) showValue(true);
  });
}

void QuilloraPreferenceSwitchCell::forbid() {
  control_->setEnabled(false);
  for (const auto& view : subviews())
    if (dynamic_cast<Label*>(view.get())) view->setAlpha(0.35);
}

void QuilloraPreferenceSwitchCell::showValue(bool animated) {
  const bool stored = app().defaults.boolForKey(item_.preference);
  if (stored != control_->on()) control_->setOn(stored, animated);
}

void QuilloraPreferenceSwitchCell::changeValue() {
  const bool isOn = control_->on();
  store(isOn);
  // One way to undo must be left.
  if (!isOn && item_.preference == kUndoButtons) app().defaults.set(kUndoTap, true);
  if (!isOn && item_.preference == kUndoTap) app().defaults.set(kUndoButtons, true);
}

// --- Slider ---------------------------------------------------------------------------------------------------------

QString QuilloraPreferenceSliderCell::valueText(const QString& preference, double value) {
  if (preference == kGamma) return decimalText(value, 2);
  return QString::number(int(isPressure(preference) ? value : value * 100));
}

QuilloraPreferenceSliderCell::QuilloraPreferenceSliderCell(const PreferenceItem& item)
    : QuilloraPreferenceCell(item),
      slider_(make<Slider>(QRectF(kMargin, 48, infoPageWidth() - 2 * kMargin, 40))),
      valueLabel_(addValueLabel({fromRight(80), 10, 60, 20}, 13)) {
  if (isPressure(item.preference)) slider_->setRange(0, 100);
  if (item.preference == kGamma) slider_->setRange(0.5, 2);
  slider_->setName(item.title);
  slider_->setValue(app().defaults.doubleForKey(item.preference));
  auto showValue = [this] { valueLabel_->setText(valueText(item_.preference, slider_->value())); };
  slider_->on(ValueChanged, this, "changeValue", showValue);
  slider_->on(UpInside | UpOutside | Cancel, this, "store", [this] { store(slider_->value()); });
  addSubview(slider_);
  showValue();
}

// --- Pop-up ---------------------------------------------------------------------------------------------------------

QuilloraPreferencePopupCell::QuilloraPreferencePopupCell(const PreferenceItem& item, const QString& value)
    : QuilloraPreferenceCell(item) {
  addValueLabel({fromRight(120), 0, 80, kRow}, 15)->setText(value);
  auto arrow = make<ImageView>(imageNamed("fm.bt.next", {20, 20}));
  arrow->setCenter({fromRight(26), kRow / 2});
  arrow->setTintColor(colorNamed("quiet"));
  addSubview(arrow);
}
