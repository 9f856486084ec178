#include "ui/tools/brushes/brush_editor.h"

#include <cmath>

#include "kit/animate.h"
#include "services/app.h"
#include "ui/canvas/engine_wrapper.h"
#include "ui/common/look.h"
#include "ui/common/tools.h"
#include "ui/help/popups/help_popup.h"

using Editor = QuilloraSettingsViewController;

namespace {
constexpr double kMargin = 16, kHead = 52, kDialsTop = 170, kFoot = 50, kDisabled = 0.35;
constexpr double kHelpSeconds = 15;
const QString kHelp = "QuilloraBrushEditorHelp";

QuilloraSettings& store() { return *QuilloraSettings::sharedSettings(); }
bool multiplies() { return store().compositingMode() == ToolCompositing::Multiply; }

// Captions teach the icons, during the first three runs in which a dial is used.
bool animateDescriptionLabels() {
  struct Runs {
    const QString key = "QuilloraSettings.animateDescriptionLabels";
    const qint64 before = app().defaults.integerForKey(key);
    Runs() { app().defaults.set(key, before + 1); }
  };
  return app().shared<Runs>().before < 3;
}
}  // namespace

// --- Building --------------------------------------------------------------------------------------------------------

void Editor::loadView() {
  setView(make<View>(QRectF({}, size_)));
  dressPanel(view());
  const double width = size_.width();
  view().addSubview(makeTitle(tr("Brush editor"), {kMargin, 0, width - 96, kHead - 14}));
  view().addSubview(makeCaption(tr("Quick changes"), {kMargin, kHead - 22, width - 96, 16}));
  auto close = makeIconButton("ql20.close", {width - 46, 1, 44, 50});
  close->setName("Close");
  close->on(Control::UpInside, this, "close", [] { toolHost()->hideDials(); });
  view().addSubview(close);
  if (!app().device.isPhone()) {
    multiplyButton_ = makeIconButton("ql20.blending.normal.32", {width - 84, 1, 40, 50});
    multiplyButton_->setImage(imageNamed("ql20.blending.darken.32").tinted(colorNamed("accent")), Control::Selected);
    multiplyButton_->setName("dial.multiply");
    multiplyButton_->on(Control::UpInside, this, "multiply", &Editor::multiply);
    view().addSubview(multiplyButton_);
  }
  previewView_ = make<QuilloraPreviewView>(QRectF(kMargin, kHead, width - 2 * kMargin, 88));
  view().addSubview(previewView_);

  addDial(Opacity, "dial.opacity", tr("Opacity"), "bt.layer.opacity");
  addDial(Size, "dial.size", tr("Size"), "bt.brush.size");
  addDial(Texture, "dial.texture", tr("Texture"), "bt.brush.texture");
  addDial(Contrast, "dial.contrast", tr("Contrast"), "bt.brush.contrast");
}

void Editor::addDial(Setting setting, const char* name, const QString& caption, const char* icon) {
  const double width = (size_.width() - 2 * kMargin) / double(dials_.size()), x = kMargin + int(setting) * width;
  const double bottom = size_.height() - kFoot;
  Dial& dial = dials_[setting];
  dial.slider = make<VerticalLinearSlider>(QRectF(x, kDialsTop, width, bottom - kDialsTop));
  dial.slider->setName(name);
  dial.slider->delegate = this;
  dial.slider->on(Control::ValueChanged, this, "notify", [this, setting] {
    synchronizeUserDefaults(false);
    notify(setting);
  });
  dial.caption = makeCaption(caption, {x - 4, kDialsTop - 20, width + 8, 14});
  dial.caption->setFont(systemFont(11));
  dial.caption->setAlignment(Qt::AlignCenter);
  dial.caption->setAlpha(0);
  dial.icon = make<ImageView>(imageNamed(icon).asTemplate());
  dial.icon->setCenter({x + width / 2, bottom + 24});
  dial.icon->setTintColor(colorNamed("ink"));
  for (const Ref<View>& part : QList<Ref<View>>{dial.slider, dial.caption, dial.icon}) view().addSubview(part);
}

// --- From the store to the controls ----------------------------------------------------------------------------------

void Editor::settingsDidChange() {
  const BrushRecord record = store().record(QuilloraSettings::presetIsFill().text);
  sizeGamma_ = toolOf(currentPresetName()).sizesEvenly ? 1 : 1.5;
  const auto show = [&](Setting setting, double value, bool usable) {
    const Dial& dial = dials_[setting];
    dial.slider->setValue(value);
    dial.slider->setEnabled(usable);
    dial.slider->setAlpha(usable ? 1 : kDisabled);
    dial.icon->setAlpha(usable ? 1 : kDisabled);
  };
  const BrushTraits follows = Engine_GetBrushTraits();
  show(Opacity, record.opacity, true);
  show(Size, std::pow(record.size, 1 / sizeGamma_), true);
  show(Texture, 1 - record.texture, follows.texture && record.textureEnabled);
  show(Contrast, record.contrast, follows.contrast);
  setupMultiplyButton();
  update();
}

void Editor::setupMultiplyButton() {
  if (!multiplyButton_) return;
  multiplyButton_->setHidden(!toolOf(currentPresetName()).inks);
  multiplyButton_->setSelected(multiplies());
}

void Editor::update() { notify(Size); }

void Editor::showCaptions(bool shown) {
  if (!animateDescriptionLabels()) return;
  animate({.touches = true}, [&] {
    for (const Dial& dial : dials_) dial.caption->setAlpha(shown ? 1 : 0);
  });
}

void Editor::showHelp() {
  const bool shown = QuilloraHelpPopup::showHelpForKey(kHelp, 3, [this](qint64) {
    const QString text = tr("Drag the dials for opacity, size, texture and contrast");
    if (app().device.isPhone())  // there is no room beside the card
      QuilloraHelpPopup::showArrowBoxHelpForKey(kHelp, view(), *view().superview(), Arrow::Bottom, {0, kDialsTop},
                                                text);
    else
      QuilloraHelpPopup::showArrowBoxHelpForKey(kHelp, *view().superview(), view().frame().center(), Arrow::Left,
                                                view().width() / 2, text);
  });
  if (shown) QuilloraHelpPopup::setDismissModeForKeyWithTap(kHelp, true, kHelpSeconds);
}

void Editor::hideHelp() { QuilloraHelpPopup::dismissHelpForKey(kHelp, true); }

// --- And back --------------------------------------------------------------------------------------------------------

float Editor::size() const { return float(std::pow(dials_[Size].slider->value(), sizeGamma_)); }

void Editor::verticalLinearSliderDidStartUpdating(VerticalLinearSlider& slider) {
  hideHelp();
  delegate->settingsViewControllerDidStartUpdating(*this);
  showCaptions(true);
  for (const Dial& dial : dials_) dial.icon->setTintColor(colorNamed(dial.slider.get() == &slider ? "accent" : "ink"));
}

void Editor::verticalLinearSliderDidEndUpdating(VerticalLinearSlider&) {
  synchronizeUserDefaults(true);
  delegate->settingsViewControllerDidFinishUpdating(*this);
  showCaptions(false);
  for (const Dial& dial : dials_) dial.icon->setTintColor(colorNamed("ink"));
}

void Editor::readControls(BrushRecord& record) const {
  record.opacity = opacity();
  record.size = size();
  record.texture = 1 - texture();
  record.contrast = contrast();
}

void Editor::notify(Setting setting) {
  switch (setting) {
    case Opacity:
      return delegate->settingsViewControllerOpacityDidChange(*this, opacity());
    case Size:
      return delegate->settingsViewControllerSizeDidChange(*this, size());
    case Texture:
      return delegate->settingsViewControllerTextureDidChange(*this, texture());
    case Contrast:
      return delegate->settingsViewControllerContrastDidChange(*this, contrast());
  }
}

void Editor::turn(Setting setting, double value) {
  dials_[setting].slider->setValue(value);
  synchronizeUserDefaults(true);
  notify(setting);
}

void Editor::setSize(float size) { turn(Size, std::pow(size, 1 / sizeGamma_)); }

// The box of the tool hears of it, and remembers.
void Editor::multiply() {
  const bool on = !multiplies();
  toolHost()->compositeLayersWithMode(on ? ToolCompositing::Multiply : ToolCompositing::Normal);
  if (toolOf(currentPresetName()).staysWet) {  // a wash lets the layers below show through, too
    auto& bridge = QuilloraEngineWrapper::sharedInstance();
    bridge.setLayerBlendMode(on ? BlendMode::Multiply : BlendMode::Normal, bridge.currentLayerIndex());
  }
  if (View* interface = toolHost()->userInterfaceView())
    QuilloraHelpPopup::showFeedbackInView(*interface, tr(on ? "Multiply" : "Normal"), {},
                                          imageNamed(on ? "help.multiply" : "help.normal"), 1);
}
