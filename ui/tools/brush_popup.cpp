#include "ui/tools/brush_popup.h"

#include <cmath>

#include "kit/animate.h"
#include "services/app.h"
#include "ui/common/look.h"
#include "ui/tools/box_system.h"
#include "ui/tools/brush_size_box.h"

namespace {
const QRectF kCardFrame(QPointF(116, 134), QuilloraPopupSettingsViewController::kSize);

}  // namespace

// A choice of two words with a caption below; the word is in the accent while the choice is on.
class SwitchCard : public Control {
 public:
  SwitchCard(QRectF frame, const QString& caption) : Control(frame), caption_(caption) { setCornerRadius(8); }
  void set(const QString& word, bool on) {
    word_ = word;
    on_ = on;
    setNeedsDisplay();
  }
  void drawRect(QPainter& painter) override {
    painter.setPen(Qt::NoPen);
    painter.setBrush(colorNamed(highlighted() ? "line" : "well"));
    painter.drawRoundedRect(bounds(), 8, 8);
    drawText(painter, word_,
             {.font = systemFont(15, 600), .color = colorNamed(on_ ? "accent" : "ink"), .alignment = Qt::AlignCenter},
             QRectF(0, 11, width(), 20));
    drawText(painter, caption_, {.font = systemFont(11), .color = colorNamed("quiet"), .alignment = Qt::AlignCenter},
             QRectF(0, 34, width(), 14));
  }

 private:
  QString word_, caption_;
  bool on_ = false;
};

void QuilloraPopupSettingsViewController::loadView() {
  auto card = make<View>(QRectF({}, kSize));
  dressPanel(*card);
  setView(card);

  toolPicture_ = make<ImageView>(QRectF(12, 7, 40, 40));
  titleLabel_ = makeTitle({}, {62, 0, 220, 52});
  auto close = makeIconButton("ql20.close", {290, 1, 50, 50});
  close->on(Control::UpInside, this, "close", [this] {
    if (onClose) onClose();
  });
  preview_ = make<QuilloraPopupSettingsPreviewView>(QRectF(16, 54, 308, 104));
  dressPicture(*preview_, 8);
  for (const Ref<View>& view : QList<Ref<View>>{toolPicture_, titleLabel_, close, preview_}) card->addSubview(view);

  addSlider(Opacity, tr("Opacity"), 172);
  addSlider(Size, tr("Size"), 230);
  addSlider(Texture, tr("Texture"), 288);
  addSlider(Contrast, tr("Contrast"), 346);

  card->addSubview(makeHairline({0, 410, kSize.width(), 1}));
  using Self = QuilloraPopupSettingsViewController;
  textureEnabled_ = addSwitch(tr("Texture"), 16, &Self::textureEnabledClicked);
  multiply_ = addSwitch(tr("Ink"), 120, &Self::multiplyClicked);
  colorBlending_ = addSwitch(tr("Colour blending"), 224, &Self::colorBlendingClicked);
}

void QuilloraPopupSettingsViewController::addSlider(Row row, const QString& caption, double y) {
  Line line{make<View>(QRectF(16, y, 308, 56)), make<HorizontalLinearSlider>(QRectF(0, 16, 308, 40)),
            make<Label>(QRectF(208, 0, 100, 22))};
  line.value->setFont(systemFont(13, 500));
  line.value->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
  line.slider->setTag(row);
  line.slider->delegate = this;
  line.slider->on(Control::ValueChanged, this, "change", [this, row] {
    updateLabel(row);
    write(false);
  });
  for (const Ref<View>& part : QList<Ref<View>>{makeCaption(caption, {0, 0, 160, 22}), line.slider, line.value})
    line.container->addSubview(part);
  view().addSubview(line.container);
  lines_[row] = line;
}

Ref<SwitchCard> QuilloraPopupSettingsViewController::addSwitch(const QString& caption, double x,
                                                               void (QuilloraPopupSettingsViewController::*action)()) {
  auto card = make<SwitchCard>(QRectF(x, 424, 100, 60), caption);
  card->on(Control::UpInside, this, "switch", action);
  view().addSubview(card);
  return card;
}

void QuilloraPopupSettingsViewController::viewDidLoad() {
  NoAnimation none;
  setupSliders();
  updateSwitches();
  updateTitle();
  app().notices.observe(QuilloraSettings::kDidChange, this, "settings",
                        [this](const Notice& notice) { settingsDidChange(notice); });
}

void QuilloraPopupSettingsViewController::settingsDidChange(const Notice& notice) {
  if (writing_) return;
  setupSliders();
  updateSwitches();
  if (notice.info.contains("preset")) updateTitle();
}

void QuilloraPopupSettingsViewController::colorDidChange() {
  setupPreview();
  updateTitle();
}

void QuilloraPopupSettingsViewController::setupSliders() {
  const BrushRecord record = QuilloraSettings::sharedSettings()->record(QuilloraSettings::currentKey().text);
  lines_[Opacity].slider->setValue(record.opacity);
  lines_[Size].slider->setValue(record.size);
  lines_[Texture].slider->setValue(1 - record.texture);
  lines_[Contrast].slider->setValue(record.contrast);
  for (auto& line : lines_) updateLabel(line.first);
  setupPreview();
}

void QuilloraPopupSettingsViewController::setupPreview() {
  preview_->setBrush(PresetName::fromFile(drawingScreen()->previousPreset()).family(),
                     opaqueColor(drawingScreen()->color()));
  preview_->setOpacity(lines_[Opacity].slider->value());
  preview_->setSize(Engine_GetSize());
  const auto settings = QuilloraSettings::sharedSettings();
  const bool textured = settings->record(QuilloraSettings::currentKey().text).textureEnabled;
  preview_->setTexture(textured ? lines_[Texture].slider->value() : 0);
  preview_->setContrast(lines_[Contrast].slider->value());
  preview_->setNeedsDisplay();
}

void QuilloraPopupSettingsViewController::updateLabel(Row row) {
  const double value = lines_[row].slider->value();
  QString text = percentText(row == Opacity ? value * 0.99 + 0.01 : value);
  if (row == Size) {
    // The engine knows how wide the brush gets; asked with the value that the settings will give it.
    const bool pixel = QuilloraSettings::currentKey().pixel;
    Engine_SetSize(pixel ? QuilloraSettings::pixelWidth(value) : value);
    text = QString::number(Engine_GetSize(), 'f', 1);
  }
  lines_[row].value->setText(text);
}

void QuilloraPopupSettingsViewController::updateSwitches() {
  auto settings = QuilloraSettings::sharedSettings();
  const BrushRecord record = settings->record(QuilloraSettings::currentKey().text);
  const bool darken = settings->compositingMode() == 5;
  multiply_->set(tr(darken ? "Darken" : "Normal"), darken);
  multiply_->setEnabled(takesInkBlending(PresetName::fromFile(drawingScreen()->previousPreset()).family()));
  multiply_->setAlpha(multiply_->enabled() ? 1 : 0.35);
  textureEnabled_->set(tr(record.textureEnabled ? "On" : "Off"), record.textureEnabled);
  colorBlending_->set(tr(record.colorBlending ? "On" : "Off"), record.colorBlending);
  lines_[Texture].container->setAlpha(record.textureEnabled ? 1 : 0.5);
  lines_[Texture].container->setUserInteractionEnabled(record.textureEnabled);
}

void QuilloraPopupSettingsViewController::updateTitle() {
  const PresetName preset = PresetName::fromFile(drawingScreen()->previousPreset());
  const QString name = presetAttribute(preset, "tipName");
  titleLabel_->setText(name.isEmpty() ? tr("Brush editor") : tr(name));
  toolPicture_->setImage(
      imageNamedInColor("tool." + preset.family(), visibleOnPanel(opaqueColor(drawingScreen()->color())), {40, 40}));
}

void QuilloraPopupSettingsViewController::write(bool keep) {
  writing_ = true;
  change(
      [this](BrushRecord& record) {
        record.opacity = lines_[Opacity].slider->value();
        record.size = lines_[Size].slider->value();
        record.texture = 1 - lines_[Texture].slider->value();
        record.contrast = lines_[Contrast].slider->value();
      },
      keep);
  writing_ = false;
  setupPreview();
}

void QuilloraPopupSettingsViewController::horizontalLinearSliderDidEndUpdating(HorizontalLinearSlider&) { write(true); }

void QuilloraPopupSettingsViewController::multiplyClicked() {
  drawingScreen()->compositeLayersWithMode(QuilloraSettings::sharedSettings()->compositingMode() == 5 ? 0 : 5);
}

void QuilloraPopupSettingsViewController::change(const std::function<void(BrushRecord&)>& edit, bool keep) {
  auto settings = QuilloraSettings::sharedSettings();
  const QString key = QuilloraSettings::currentKey().text;
  BrushRecord record = settings->record(key);
  edit(record);
  settings->set(record, key);
  if (keep) settings->synchronize();
}
void QuilloraPopupSettingsViewController::textureEnabledClicked() {
  change([](BrushRecord& record) { record.textureEnabled = !record.textureEnabled; });
}
void QuilloraPopupSettingsViewController::colorBlendingClicked() {
  change([](BrushRecord& record) { record.colorBlending = !record.colorBlending; });
}

namespace {
struct Popup {
  Ref<FullScreenPastelPopupViewController> shown;
  Signal<bool> changed;
};
}  // namespace

FullScreenPastelPopupViewController* FullScreenPastelPopupViewController::currentViewController() {
  return app().shared<Popup>().shown.get();
}

Signal<bool>& FullScreenPastelPopupViewController::shownChanged() { return app().shared<Popup>().changed; }

void FullScreenPastelPopupViewController::loadView() {
  auto root = make<PassThrough>(QRectF({}, app().device.screen));
  settings_ = make<QuilloraPopupSettingsViewController>();
  settings_->onClose = [this] { removeFromScreen(); };
  addChild(settings_);
  settings_->view().setFrame(kCardFrame);
  root->addSubview(settings_->viewRef());
  setView(root);
}

void FullScreenPastelPopupViewController::setCardVisible(bool visible) {
  View& card = settings_->view();
  card.setAlpha(visible ? 1 : 0);
  card.setTransform(visible ? QTransform() : QTransform::fromTranslate(-24, 0));
}

void FullScreenPastelPopupViewController::showIn(View& host) {
  auto& popup = app().shared<Popup>();
  if (popup.shown) return;
  popup.shown = make<FullScreenPastelPopupViewController>();
  host.addSubview(popup.shown->viewRef());
  {
    NoAnimation none;
    popup.shown->setCardVisible(false);
  }
  animate({}, [&] { popup.shown->setCardVisible(true); });
  popup.changed(true);
}

bool FullScreenPastelPopupViewController::removeFromScreen() {
  auto& popup = app().shared<Popup>();
  if (popup.shown.get() != this) return false;
  auto self = std::exchange(popup.shown, nullptr);
  popup.changed(false);
  view().setUserInteractionEnabled(false);
  animate(
      {}, [this] { setCardVisible(false); }, [self] { self->view().removeFromSuperview(); });
  if (!app().device.isPhone()) DrawingPimmBoxSystemViewController::popCurrentBoxAnimated(true);
  return true;
}
