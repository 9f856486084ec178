#include "screens/drawing/tools/color_state.h"

#include "document/drawing/color_palettes.h"
#include "document/drawing/quillora_document.h"
#include "engine/engine.h"
#include "screens/drawing/controls/screen_controls.h"
#include "services/app.h"
#include "services/info_settings.h"
#include "ui/canvas/engine_wrapper.h"
#include "ui/canvas/quillora_view.h"
#include "ui/tools/brushes/brush_popup.h"

ColorState::ColorState(ScreenControls& controls, QuilloraView& canvas)
    : controls_(controls),
      canvas_(canvas),
      bar_(controls.colorBar()),
      button_(controls.colorButton()),
      pipette_(make<PipetteManager>(
          canvas, PipetteManager::Answers{.shownChanged = [this](bool shown) { pipetteShownChanged(shown); },
                                          .picked = [this](const QColor& picked) { choose(picked); }})) {
  bar_->pipetteManager = pipette_;
  button_->updateColorDelegate(bar_);
  QuilloraInfoSettings::changed().connect(this, "panels", [this](const auto&) { followPreferences(); });
}

void ColorState::use(const ColorComponents& color, const ColorComponents* adjacent) {
  putPipetteAway();  // the next touch would take another one
  color_ = color;
  adjacent_ = adjacent ? std::optional(*adjacent) : std::nullopt;
  if (erasing_) setErasing(false);
  Engine_SetColor(color[0], color[1], color[2]);
  QuilloraEngineWrapper::sharedInstance().putOffDrying();
  colorGradients();
  button_->setSelectedColor(color, adjacent);
  controls_.dock().setColor(opaqueColor(color));
  if (auto* popup = FullScreenPastelPopupViewController::currentViewController()) popup->colorDidChange();
}

// Two-colour gradients run between the ends of the mixing panel; without one, from the colour in use to white.
void ColorState::colorGradients() {
  GradientSettings& gradient = canvas_.gradient;
  gradient.color = opaqueColor(color_);
  gradient.startColor = mixingColor(1).value_or(gradient.color);
  gradient.endColor = mixingColor(0).value_or(Qt::white);
}

// --- The bar and picked colours ----------------------------------------------------------------------------------

void ColorState::barReported(const ColorComponents& color, const ColorComponents* adjacent) {
  if (!mixing_) return use(color, adjacent);
  mixing_->mixColorView().setColor(1, opaqueColor(color));
  use(opaqueComponents(mixing_->mixColorView().interpolatedColor()), adjacent);
}

void ColorState::chosenByUser() {
  if (mixing_) mixing_->moveTo(QuilloraMixColorView::positionMaximum);
}

void ColorState::choose(const QColor& picked) {
  if (mixing_ && mixing_->isEditingOwnColor()) {
    mixing_->takeForOwnColor(picked);
  } else {
    showInBar(picked);
    if (auto* picker = bar_->colorPicker()) picker->takeColor(picked);
  }
  byTool_.choose(opaqueColor(color_));
}

// Either way the colour comes back through the screen, which may have more to do with it.
void ColorState::showInBar(const QColor& color) {
  const int index = indexOfColor(ColorPalettes::shared().currentColors(), color);
  if (index < 0) {
    bar_->deselect();
    toolHost()->updateColorWithIndex(-1, opaqueComponents(color), {}, nullptr);
  } else {
    bar_->view();
    bar_->setColorIndex(index);
  }
  chosenByUser();
}

std::optional<QColor> ColorState::pickedColor() const {
  return bar_->isDeselected() ? std::optional(opaqueColor(color_)) : std::nullopt;
}

// The bar has found it already if it can.
void ColorState::useColorOfDrawing() {
  const auto drawing = QuilloraDocument::currentDocument();
  if (!mixing_ && drawing && drawing->state.color0 && drawing->color0Index() < 0) showInBar(*drawing->state.color0);
}

void ColorState::erase() {
  putPipetteAway();
  setErasing(true);
  button_->setEraseColorMode();
}

void ColorState::setErasing(bool erasing) {
  erasing_ = erasing;
  Engine_SetEraseMode(erasing);
  bar_->showErasing(erasing);
  if (mixing_) mixing_->showErasing(erasing);
}

void ColorState::pipetteShownChanged(bool shown) {
  if (shown) controls_.popAllBoxAndMenu(true);
  button_->setPipetteSelected(shown);
  button_->setPipetteColor({});
}

// --- Tools -------------------------------------------------------------------------------------------------------

void ColorState::brushWasLoaded() {
  QuilloraEngineWrapper::sharedInstance().putOffDrying();
  putPipetteAway();
  bar_->offerEraser();
  const PresetName brush = brushInHand();
  const bool isAnother = std::exchange(brush_, brush) != brush;
  if (const auto own = byTool_.take(brush)) {
    showInBar(*own);
    autoColor(true);
  } else if (erasing_ && isAnother) {
    use(color_, adjacent_ ? &*adjacent_ : nullptr);
  } else if (erasing_) {
    Engine_SetEraseMode(1);  // a preset that has been read anew paints
  }
}

// The patterns' tool borrows its presets, so each pattern counts as one of its own, however it is laid down.
PresetName ColorState::brushInHand() const {
  const auto& patterns = controls_.dock().decalBox();
  return patterns.isInHand() ? PresetName{QString("fill.%1").arg(patterns.lastSelectedTool)} : currentPresetName();
}

void ColorState::autoColor(bool on) {
  if (on)
    button_->setAutoColorMode();
  else
    byTool_.choose(opaqueColor(color_));
}

// --- Mixing ------------------------------------------------------------------------------------------------------

QColor ColorState::colorForPicker() const { return mixing_ ? mixing_->colorForPicker() : opaqueColor(color_); }

std::optional<QColor> ColorState::mixingColor(int which) const {
  if (!mixing_) return {};
  return which ? mixing_->mixColorView().color1() : mixing_->mixColorView().color0();
}

void ColorState::followPreferences() {
  const auto& preferences = QuilloraInfoSettings::shared();
  const bool phone = app().device.isPhone();  // has no room for either
  button_->setPipetteButtonHidden(phone || !preferences.enableColorEyedropper);
  showMixingPanel(!phone && preferences.displayColorMix);
}

void ColorState::showMixingPanel(bool shown) {
  if (shown == (mixing_ != nullptr)) return;
  if (shown) {
    mixing_ = make<QuilloraMixColorViewController>(
        bar_, opaqueColor(color_),
        QuilloraMixColorViewController::Actions{
            .mixed = [this](const QColor& mix) { use(opaqueComponents(mix), nullptr); },
            .toggleMainBar = [this] { controls_.toggleColorBar(); }});
    colorGradients();
    return controls_.setMixingPanel(mixing_->viewRef());
  }
  controls_.setMixingPanel(nullptr);
  std::exchange(mixing_, nullptr)->removeFromScreen();
  colorGradients();
  showInBar(opaqueColor(color_));  // the mix stays in use
}
