#include "ui/tools/brushes/brush_card.h"

#include "kit/animate.h"
#include "services/app.h"
#include "ui/common/helpers/texts.h"
#include "ui/common/look.h"
#include "ui/common/tools.h"
#include "ui/tools/brushes/preset_tip.h"

using Card = QuilloraPopupSettingsViewController;

namespace {
constexpr double kMargin = 16, kSwitchGap = 4;
constexpr QSizeF kToolPicture{40, 40};

// From the top of the card.
struct Rows {
  double head, sampleTop, sample, firstSlider, sliderStep, switches;
  std::optional<double> hairline;
};
constexpr Rows kRoomy{
    .head = 52, .sampleTop = 54, .sample = 104, .firstSlider = 172, .sliderStep = 58, .switches = 424, .hairline = 410};
constexpr Rows kTight{.head = 48, .sampleTop = 48, .sample = 80, .firstSlider = 138, .sliderStep = 56, .switches = 372};

QuilloraSettings& store() { return *QuilloraSettings::sharedSettings(); }
QString currentKey() { return QuilloraSettings::presetIsFill().text; }

// With its caption and its value.
void setSliderEnabled(HorizontalLinearSlider& slider, bool enabled) {
  slider.superview()->setAlpha(enabled ? 1 : 0.5);
  slider.superview()->setUserInteractionEnabled(enabled);
}
}  // namespace

// A choice of two words with a caption below; the word is in the accent while the choice is on.
class Card::Switch : public Control {
 public:
  Switch(QRectF frame, const QString& caption) : Control(frame), caption_(caption) {}
  void show(const QString& word, bool on, bool usable) {
    word_ = word;
    setSelected(on);
    setEnabled(usable);
    setAlpha(usable ? 1 : 0.35);
    setNeedsDisplay();
  }

 private:
  void drawRect(QPainter& painter) override {
    painter.setPen(Qt::NoPen);
    painter.setBrush(colorNamed(highlighted() ? "line" : "well"));
    painter.drawRoundedRect(bounds(), 8, 8);
    const QColor color = colorNamed(selected() ? "accent" : "ink");
    drawText(painter, word_, {.font = systemFont(15, 600), .color = color, .alignment = Qt::AlignCenter},
             QRectF(0, 11, width(), 20));
    drawText(painter, caption_, {.font = systemFont(11), .color = colorNamed("quiet"), .alignment = Qt::AlignCenter},
             QRectF(0, 34, width(), 14));
  }

  QString word_, caption_;
};

// --- Building --------------------------------------------------------------------------------------------------------

void Card::loadView() {
  const Rows& rows = size_.height() < kSize.height() ? kTight : kRoomy;
  const double width = size_.width(), inner = width - 2 * kMargin;
  setView(make<View>(QRectF({}, size_)));
  dressPanel(view());

  toolPicture_ = make<ImageView>(QRectF(QPointF(12, rows.head - 45), kToolPicture));
  titleLabel_ = makeTitle({}, {62, 0, width - 120, rows.head - 14});
  view().addSubview(makeCaption(tr("All its settings"), {62, rows.head - 22, width - 120, 16}));
  auto close = makeIconButton("ql20.close", {width - 50, 1, 50, rows.head - 2});
  close->setName("Close");
  close->on(Control::UpInside, this, "close", &Card::closeButtonClicked);
  previewImageView_ = make<QuilloraPopupSettingsPreviewView>(QRectF(kMargin, rows.sampleTop, inner, rows.sample));
  dressPicture(*previewImageView_, 8);
  for (const Ref<View>& part : QList<Ref<View>>{toolPicture_, titleLabel_, close, previewImageView_})
    view().addSubview(part);

  const auto sliderTop = [&](int place) { return rows.firstSlider + place * rows.sliderStep; };
  std::tie(opacitySlider_, opacityLabelVal_) = addSlider(Opacity, tr("Opacity"), sliderTop(0));
  std::tie(sizeSlider_, sizeLabelVal_) = addSlider(Size, tr("Size"), sliderTop(1));
  std::tie(textureSlider_, textureLabelVal_) = addSlider(Texture, tr("Texture"), sliderTop(2));
  std::tie(contrastSlider_, contrastLabelVal_) = addSlider(Contrast, tr("Contrast"), sliderTop(3));

  if (rows.hairline) view().addSubview(makeHairline({0, *rows.hairline, width, 1}));
  const auto switchFrame = [&](int place) {
    const double step = (inner + kSwitchGap) / 3;
    return QRectF(kMargin + place * step, rows.switches, step - kSwitchGap, 60);
  };
  textureEnabledSwitch_ = addSwitch(tr("Texture"), switchFrame(0), &Card::textureEnabledSwitchClicked);
  multiplyButton_ = addSwitch(tr("Ink"), switchFrame(1), &Card::multiplyButtonClicked);
  colorBlendingButton_ = addSwitch(tr("Colour blending"), switchFrame(2), &Card::colorBlendingButtonClicked);
}

std::pair<Ref<HorizontalLinearSlider>, Ref<Label>> Card::addSlider(SliderTag tag, const QString& caption, double y) {
  const double inner = size_.width() - 2 * kMargin;
  auto slider = make<HorizontalLinearSlider>(QRectF(0, 16, inner, 40), 0, 1);
  slider->setTag(tag);
  slider->delegate = this;
  slider->on(Control::ValueChanged, this, "move", &Card::sliderMoved);
  auto value = make<Label>(QRectF(inner - 100, 0, 100, 22));
  value->setFont(systemFont(13, 500));
  value->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
  auto container = make<View>(QRectF(kMargin, y, inner, 56));
  for (const Ref<View>& part : QList<Ref<View>>{makeCaption(caption, {0, 0, 160, 22}), value, slider})
    container->addSubview(part);
  view().addSubview(container);
  return {slider, value};
}

Ref<Card::Switch> Card::addSwitch(const QString& caption, QRectF frame, Action action) {
  auto made = make<Switch>(frame, caption);
  made->on(Control::UpInside, this, "switch", action);
  view().addSubview(made);
  return made;
}

// --- From the store to the controls ----------------------------------------------------------------------------------

void Card::settingsDidChange() {
  NoAnimation none;
  setupSlidersCurrentDefault();
  updateMultiplyButton();
  updateTextureEnabledButton();
  updateColorBlendingButton();
  updateTitle();
}

void Card::colorDidChange() {
  setupPreview();
  updateTitle();
}

void Card::setupSlidersCurrentDefault() {
  const QString key = currentKey();
  opacitySlider_->setValue(store().opacityForPreset(key));
  sizeSlider_->setValue(store().sizeForPreset(key));
  textureSlider_->setValue(1 - store().textureForPreset(key));
  contrastSlider_->setValue(store().contrastForPreset(key));
  for (const auto& slider : {opacitySlider_, sizeSlider_, textureSlider_, contrastSlider_})
    updateLabelWithValue(slider->value(), SliderTag(slider->tag()));

  const BrushTraits follows = Engine_GetBrushTraits();
  setSliderEnabled(*textureSlider_, follows.texture && store().isTextureEnabledForPreset(key));
  setSliderEnabled(*contrastSlider_, follows.contrast);
  setupPreview();
}

void Card::setupPreview() {
  previewImageView_->setBrush(currentPresetName(), opaqueColor(toolHost()->color()), Engine_GetBrushTraits().color);
  previewImageView_->setOpacity(opacitySlider_->value());
  previewImageView_->setSize(Engine_GetSize());
  previewImageView_->setTexture(textureSlider_->value());
  previewImageView_->setContrast(contrastSlider_->value());
  previewImageView_->setTextureEnabled(store().isTextureEnabledForPreset(currentKey()));
}

void Card::updateLabelWithValue(double value, SliderTag tag) {
  switch (tag) {
    case Opacity:
      return opacityLabelVal_->setText(percentText(value * 0.99 + 0.01));
    case Size:  // the engine has been given the value, and knows how wide that makes the brush
      if (toolOf(currentPresetName()).fills) return sizeLabelVal_->setText(percentText(value));  // of a pattern
      return sizeLabelVal_->setText(decimalText(Engine_GetSize(), 1));
    case Texture:
      return textureLabelVal_->setText(percentText(value));
    case Contrast:
      return contrastLabelVal_->setText(percentText(value));
  }
  qWarning("Unexpected case");
}

void Card::updateMultiplyButton() {
  const ToolCompositing mode = store().compositingMode();
  const bool darkens = mode == ToolCompositing::Multiply;
  if (!darkens && mode != ToolCompositing::Normal) return qWarning("UnexpectedState");
  multiplyButton_->show(tr(darkens ? "Darken" : "Normal"), darkens, toolOf(currentPresetName()).inks);
}

void Card::updateTextureEnabledButton() {
  const bool usable = Engine_GetBrushTraits().textureEnabled;
  const bool on = usable && store().isTextureEnabledForPreset(currentKey());
  textureEnabledSwitch_->show(tr(on ? "On" : "Off"), on, usable);
}

void Card::updateColorBlendingButton() {
  const bool usable = Engine_GetBrushTraits().colorBlending;
  const bool on = usable && store().colorBlendingForPreset(currentKey());
  colorBlendingButton_->show(tr(on ? "On" : "Off"), on, usable);
}

void Card::updateTitle() {
  const PresetName preset = currentPresetName();
  if (const auto attributes = attributesOfPreset(preset)) {
    const QString name = QuilloraTipNameXMLParserDelegate(*attributes).tipName;
    titleLabel_->setText(name.isEmpty() ? tr("Brush editor") : tr(name));
  }
  const char* other = toolOf(preset).offeredBy;
  const QString tool = other ? other : preset.family();
  toolPicture_->setImage(
      imageNamedInColor("tool." + tool, visibleOnPanel(opaqueColor(toolHost()->color())), kToolPicture));
}

// --- And back --------------------------------------------------------------------------------------------------------

void Card::sliderMoved(Control& sender) {
  synchronizeUserDefaults(false);
  setupPreview();
  updateLabelWithValue(static_cast<HorizontalLinearSlider&>(sender).value(), SliderTag(sender.tag()));
}

void Card::horizontalLinearSliderDidEndUpdating(HorizontalLinearSlider&) {
  synchronizeUserDefaults(true);
  setupPreview();
}

void Card::readControls(BrushRecord& record) const {
  record.opacity = opacitySlider_->value();
  record.size = sizeSlider_->value();
  record.texture = 1 - textureSlider_->value();
  record.contrast = contrastSlider_->value();
}

void Card::multiplyButtonClicked() {
  const bool darkens = store().compositingMode() == ToolCompositing::Multiply;
  toolHost()->compositeLayersWithMode(darkens ? ToolCompositing::Normal : ToolCompositing::Multiply);
}

void Card::toggle(bool BrushRecord::*setting) {
  const QString key = currentKey();
  BrushRecord record = store().record(key);
  record.*setting = !(record.*setting);
  store().set(record, key);
  store().synchronize();  // at once: it may be the last thing that is done today
}

void Card::closeButtonClicked() {
  if (onClose) onClose();
}
