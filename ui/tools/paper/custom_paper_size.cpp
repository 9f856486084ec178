#include "ui/tools/paper/custom_paper_size.h"

#include "kit/controls/above_keyboard.h"
#include "kit/controls/alert.h"
#include "kit/controls/widgets.h"
#include "kit/layout.h"
#include "kit/overlay.h"
#include "services/app.h"
#include "ui/common/helpers/texts.h"
#include "ui/common/look.h"

using SizeCard = QuilloraCustomPaperSizeViewController;

namespace {
const QString kUnitKey = "QuilloraCustomPaperSizeViewController.unit";
const QString kDensityKey = "QuilloraCustomPaperSizeViewController.density";

constexpr QSizeF kCard{304, 388}, kField{128, 44};
constexpr double kHead = 52, kLeft = 16, kRight = 160, kUnitLabel = 40;
constexpr QRectF kPreview{kRight, 288, 128, 84};

bool isInUnits(CanvasSize::Field field) { return field == CanvasSize::UnitWidth || field == CanvasSize::UnitHeight; }

QString textOf(const CanvasSize& size, CanvasSize::Field field) {
  return isInUnits(field) ? decimalText(size.value(field), 2) : decimalText(std::trunc(size.value(field)), 0);
}
}  // namespace

void QuilloraCustomPaperSizeView::drawRect(QPainter& painter) {
  QPen pen(colorNamed("ink"), 1, Qt::CustomDashLine, Qt::FlatCap);
  pen.setDashPattern({5, 5});
  painter.setPen(pen);
  const double corner = std::min({12.0, width() / 4, height() / 4});
  painter.drawRoundedRect(bounds().adjusted(0.5, 0.5, -0.5, -0.5), corner, corner);
}

void SizeCard::loadView() {
  setView(make<View>(QRectF({}, app().device.screen)));
  view().setBackgroundColor(colorNamed("tracing"));
  auto card = make<View>(QRectF({}, kCard));
  card->setCenter(view().bounds().center());
  card->setAutoresizingMask(kStaysCentered);
  dressPanel(*card);
  card->setShadow({QColor(0, 0, 0, 36), 12, {0, 6}});
  view().addSubview(card);
  stayAboveKeyboard(*card);
  addHeading(*card);

  unitButton_ = make<Segments>(QStringList{tr("inch"), tr("cm")}, QRectF(kLeft, 66, kCard.width() - 2 * kLeft, 40));
  unitButton_->setName("size.unit");
  unitButton_->on(Control::ValueChanged, this, "unit", &SizeCard::toggleUnit);
  card->addSubview(unitButton_);
  card->addSubview(makeCaption(tr("Width"), {kLeft, 120, kField.width(), 20}));
  card->addSubview(makeCaption(tr("Height"), {kRight, 120, kField.width(), 20}));
  card->addSubview(makeCaption(tr("Pixels per inch"), {kLeft, 264, kField.width(), 20}));
  addField(*card, CanvasSize::UnitWidth, "size.unitWidth", {kLeft, 144});
  addField(*card, CanvasSize::UnitHeight, "size.unitHeight", {kRight, 144});
  addField(*card, CanvasSize::PixelWidth, "size.pixelWidth", {kLeft, 196});
  addField(*card, CanvasSize::PixelHeight, "size.pixelHeight", {kRight, 196});
  addField(*card, CanvasSize::Density, "size.density", {kLeft, 288});
  preview_ = make<QuilloraCustomPaperSizeView>();
  card->addSubview(preview_);
}

void SizeCard::onViewWillAppear() {
  presentOverlay(view(), {.cancel = [this] { cancel(); }, .confirm = [this] { accept(); }});
}

void SizeCard::addHeading(View& card) {
  constexpr double kButton = 80;
  auto title = makeTitle(tr("Canvas size"), {kButton, 0, kCard.width() - 2 * kButton, kHead});
  title->setAlignment(Qt::AlignCenter);
  auto cancelButton = makeTextButton(tr("Cancel"), {kLeft, 0, kButton, kHead}, Qt::AlignLeft);
  cancelButton->on(Control::UpInside, this, "cancel", &SizeCard::cancel);
  auto okButton = makeTextButton(tr("OK"), {kCard.width() - kLeft - kButton, 0, kButton, kHead}, Qt::AlignRight, true);
  okButton->on(Control::UpInside, this, "accept", &SizeCard::accept);
  for (const Ref<View>& part :
       QList<Ref<View>>{title, cancelButton, okButton, makeHairline({0, kHead, kCard.width(), 1})})
    card.addSubview(part);
}

void SizeCard::addField(View& card, CanvasSize::Field field, const QString& name, QPointF place) {
  auto text = make<TextField>(QRectF(place, kField));
  text->setName(name);
  text->setTag(field);
  text->delegate = this;
  card.addSubview(text);
  fields_[field] = text;
  if (field == CanvasSize::Density) return;
  auto unit = makeCaption("px", text->frame().adjusted(kField.width() - kUnitLabel - 12, 0, -12, 0));
  unit->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
  card.addSubview(unit);
  if (isInUnits(field)) unitLabels_[field] = unit;
}

void SizeCard::setPixelSize(QSizeF pixels) {
  const QVariant density = app().defaults.value(kDensityKey);
  size_ = {pixels, app().defaults.integerForKey(kUnitKey) > 0 ? CanvasSize::Centimetre : CanvasSize::Inch,
           density.isValid() ? density.toDouble() : CanvasSize::kUsualDensity};
  canClose_ = true;
  view();
  fillFields();
}

void SizeCard::fillFields() {
  unitButton_->setSelectedIndex(size_.unit());
  for (auto& [field, text] : fields_) text->setText(textOf(size_, field));
  for (auto& [field, label] : unitLabels_) label->setText(size_.unit() == CanvasSize::Inch ? tr("inch") : tr("cm"));
  preview_->setFrame(fitted(size_.pixelSize(), kPreview, Fill::AspectFit).toAlignedRect());
}

void SizeCard::toggleUnit() {
  const auto unit = CanvasSize::Unit(unitButton_->selectedIndex());
  for (auto& [field, text] : fields_) text->resignFirstResponder();  // what was typed is meant in the old unit
  size_.setUnit(unit);
  fillFields();
}

void SizeCard::textFieldDidEndEditing(TextField& text) {
  const auto field = CanvasSize::Field(text.tag());
  if (text.text() == textOf(size_, field)) return;  // only looked at: its rounded figure mustn't replace the size
  const CanvasSize::Refusal refusal = size_.set(field, text.text().replace(',', '.').toDouble());
  fillFields();
  if (refusal) explain(refusal);
}

void SizeCard::explain(CanvasSize::Refusal refusal) {
  QStringList reasons;
  if (refusal.tooSmall) reasons << tr("Type a number that leaves at least one pixel on each side.");
  if (refusal.sideTooLong) reasons << tr("You can't setup a pixel size above 8000");
  if (refusal.areaTooLarge) reasons << tr("Document size is limited to 16Mb, roughly 4000 x 4000 pixels.");
  canClose_ = false;
  auto alert = make<QuilloraAlertView>(refusal.tooSmall ? tr("Canvas size") : tr("Maximum size"), reasons.join("\n\n"));
  alert->button(tr("Ok"), QuilloraAlertView::Normal, [self = Weak<SizeCard>(this)] {
    if (self) self->canClose_ = true;
  });
  alert->show();
}

void SizeCard::accept() {
  for (auto& [field, text] : fields_) text->resignFirstResponder();
  if (!canClose_) return;
  app().defaults.set(kUnitKey, int(size_.unit()));
  app().defaults.set(kDensityKey, size_.value(CanvasSize::Density));
  dismiss(true);
  delegate->customPaperSizeViewControllerDidEndEditing(*this);
}

void SizeCard::cancel() {
  fillFields();  // what is being typed is dropped, not judged
  dismiss(true);
  delegate->customPaperSizeViewControllerCancelEditing(*this);
}
