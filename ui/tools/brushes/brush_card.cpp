#include "ui/tools/brushes/brush_card.h"

#include "kit/animate.h"
#include "services/app.h"
#include "ui/common/look.h"
#include "ui/tools/brushes/preset_tip.h"

using Card = QuilloraPopupSettingsViewController;

namespace {
constexpr double kMargin = 16, kInner = Card::kSize.width() - 2 * kMargin;
constexpr QSizeF kToolPicture{40, 40};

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
  setView(make<View>(QRectF({}, kSize)));
  dressPanel(view());

  toolPicture_ = make<ImageView>(QRectF(QPointF(12, 7), kToolPicture));
  titleLabel_ = makeTitle({}, {62, 0, 220, 52});
  auto close = makeIconButton("ql20.close", {290, 1, 50, 50});
  close->setName("Close");
  close->on(Control::UpInside, this, "close", &Card::closeButtonClicked);
  previewImageView_ = make<QuilloraPopupSettingsPreviewView>(QRectF(kMargin, 54, kInner, 104));
  dressPicture(*previewImageView_, 8);
  for (const Ref<View>& part : QList<Ref<View>>{toolPicture_, titleLabel_, close, previewImageView_})
    view().addSubview(part);

  std::tie(opacitySlider_, opacityLabelVal_) = addSlider(Opacity, tr("Opacity"), 172);
  std::tie(sizeSlider_, sizeLabelVal_) = addSlider(Size, tr("Size"), 230);
  std::tie(textureSlider_, textureLabelVal_) = addSlider(Texture, tr("Texture"), 288);
  std::tie(contrastSlider_, contrastLabelVal_) = addSlider(Contrast, tr("Contrast"), 346);

  view().addSubview(makeHairline({0, 410, kSize.width(), 1}));
  textureEnabledSwitch_ = addSwitch(tr("Texture"), 16, &Card::textureEnabledSwitchClicked);
  multiplyButton_ = addSwitch(tr("Ink"), 120, &Card::multiplyButtonClicked);
  colorBlendingButton_ = addSwitch(tr("Colour blending"), 224, &Card::colorBlendingButtonClicked);
}

std::pair<Ref<HorizontalLinearSlider>, Ref<Label>> Card::addSlider(SliderTag tag, const QString& caption, double y) {
  auto slider = make<HorizontalLinearSlider>(QRectF(0, 16, kInner, 40));
  slider->setTag(tag);
  slider->delegate = this;
  slider->on(Control::ValueChanged, this, "move", &Card::sliderMoved);
  auto value = make<Label>(QRectF(kInner - 100, 0, 100, 22));
  value->setFont(systemFont(13, 500));
  value->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
  auto container = make<View>(QRectF(kMargin, y, kInner, 56));
  for (const Ref<View>& part : QList<Ref<View>>{makeCaption(caption, {0, 0, 160, 22}), value, slider})
    container->addSubview(part);
  view().addSubview(container);
  return {slider, value};
}

Ref<Card::Switch> Card::addSwitch(const QString& caption, double x, Action action) {
  auto made = make<Switch>(QRectF(x, 424, 100, 60), caption);
  made->on(Control::UpInside, this, "switch", action);
  view().addSubview(made);
  return made;
}

void Card::viewDidLoad() {
  settingsDidChange();
  app().notices.observe(QuilloraSettings::kDidChange, this, "settings", [this](const Notice&) {
    if (!writing_) settingsDidChange();
  });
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
  previewImageView_->setBrush(presetInHand(), opaqueColor(toolHost()->color()), Engine_GetBrushTraits().color);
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
      if (presetInHand().isFill()) return sizeLabelVal_->setText(percentText(value));  // of a pattern
      return sizeLabelVal_->setText(QString::number(Engine_GetSize(), 'f', 1));
    case Texture:
      return textureLabelVal_->setText(percentText(value));
    case Contrast:
      return contrastLabelVal_->setText(percentText(value));
  }
}

void Card::updateMultiplyButton() {
  const bool darkens = store().compositingMode() == ToolCompositing::Multiply;
  multiplyButton_->show(tr(darkens ? "Darken" : "Normal"), darkens, takesInkBlending(presetInHand().family()));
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
  const PresetName preset = presetInHand();
  if (const auto attributes = attributesOfPreset(preset)) {
    const QString name = QuilloraTipNameXMLParserDelegate(*attributes).tipName;
    titleLabel_->setText(name.isEmpty() ? tr("Brush editor") : tr(name));
  }
  const QString tool = preset.isPixelator() ? "smudge" : preset.family();  // in whose box it is
  toolPicture_->setImage(
      imageNamedInColor("tool." + tool, visibleOnPanel(opaqueColor(toolHost()->color())), kToolPicture));
}

// --- And back --------------------------------------------------------------------------------------------------------

void Card::sliderMoved(Control& sender) {
  synchronizeUserDefaults(false);
  updateLabelWithValue(static_cast<HorizontalLinearSlider&>(sender).value(), SliderTag(sender.tag()));
}

void Card::synchronizeUserDefaults(bool keep) {
  const QString key = currentKey();
  BrushRecord record = store().record(key);
  record.opacity = opacitySlider_->value();
  record.size = sizeSlider_->value();
  record.texture = 1 - textureSlider_->value();
  record.contrast = contrastSlider_->value();
  writing_ = true;
  store().set(record, key);
  writing_ = false;
  if (keep) store().synchronize();
  setupPreview();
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
