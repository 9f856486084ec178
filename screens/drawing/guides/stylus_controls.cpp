#include "screens/drawing/guides/stylus_controls.h"

#include "services/app.h"
#include "services/info_settings.h"
#include "ui/canvas/quillora_view.h"
#include "ui/canvas/stylus/stylus_state.h"
#include "ui/help/popups/help_popup.h"
#include "ui/preferences/stylus/stylus_screen.h"

namespace {

enum class ButtonAction { Undo, Redo, Eyedropper, ColorPicker };  // stored as these numbers

const QString kFingerHelp = "QuilloraIgnoredFingerHelp";
constexpr int kFingerHelpTimes = 3;  // in one run: a resting hand is ignored all day
constexpr double kFingerHelpSeconds = 4;

}  // namespace

StylusControls::StylusControls(View& root, QuilloraView& canvas, Actions actions)
    : root_(root), canvas_(canvas), actions_(std::move(actions)) {
  QuilloraInfoSettings::changed().connect(this, "button", [this](const auto&) { updateButton(); });
}

// --- The stylus's own buttons ---------------------------------------------------------------------------------------

void StylusControls::loadBluetooth() {
  if (!root_.window() || std::exchange(loaded_, true)) return;
  root_.window()->penButtonPressed.connect(this, "button", [this](int button) { buttonPressed(button); });
  root_.window()->willSendEvent.connect(this, "classify", [](const QList<Window::Input>& event) {
    auto& adonit = JotStylusManager::sharedInstance();
    if (adonit.isStylusConnected()) adonit.classifyAdonitDeviceIdentificationForEvent(event);
  });
  const auto press = [self = Weak<StylusControls>(this)](void (StylusControls::*action)()) {
    return [self, action] {
      if (self) (self.get()->*action)();
    };
  };
  auto& adonit = JotStylusManager::sharedInstance();
  adonit.addShortcutOptionButton1Default({tr("Undo"), "undo", press(&StylusControls::firstButtonPressed)});
  adonit.addShortcutOptionButton2Default({tr("Redo"), "redo", press(&StylusControls::secondButtonPressed)});
  adonit.setUnconnectedPressure(JotStylusManager::kUnconnectedPressure);
  WacomManager::getManager().registerForNotifications(this);
  canvas_.registerWithStylusKits();
}

void StylusControls::stylusEvent(const WacomStylusEvent& event) {
  if (event.type == WacomStylusEvent::ButtonPressed) buttonPressed(event.button);
}

void StylusControls::firstButtonPressed() { perform(QuilloraInfoSettings::shared().button1Action); }
void StylusControls::secondButtonPressed() { perform(QuilloraInfoSettings::shared().button2Action); }

void StylusControls::perform(int action) {
  const bool picks = canvas_.state() == QuilloraView::LongPress;  // the same button ends it
  if (canvas_.state() != QuilloraView::Idle && !(picks && ButtonAction(action) == ButtonAction::Eyedropper)) return;
  if (!actions_.acceptsEvents()) return;
  switch (ButtonAction(action)) {
    case ButtonAction::Undo:
      return actions_.undo();
    case ButtonAction::Redo:
      return actions_.redo();
    case ButtonAction::Eyedropper:
      return canvas_.startColorPicker();
    case ButtonAction::ColorPicker:
      return actions_.showColorPicker();
  }
}

void StylusControls::explainIgnoredFinger() {
  if (actions_.isInfoPanelShown() || QuilloraHelpPopup::isHelpPopupDisplayeForKey(kFingerHelp) ||
      explained_ == kFingerHelpTimes)
    return;
  ++explained_;
  QuilloraHelpPopup::showCenteredOverlayForKey(
      kFingerHelp, HelpStyle::Plain, root_, tr("Fingers don't draw beside a stylus"), tr("Tap here to change that."),
      imageNamed("bt.stylus"), kFingerHelpSeconds, [this] { showStylusView(); });
}

// --- The corner button ----------------------------------------------------------------------------------------------

void StylusControls::updateButton() {
  actions_.showButton(!QuilloraInfoSettings::shared().stylusButtonHidden &&
                      QuilloraStylusState::lastConnectedStylus() != StylusType::None);
}

void StylusControls::setStylusButtonHidden(bool hidden) {
  app().defaults.set("hideStylusButton", hidden);
  updateButton();
}

void StylusControls::stylus(View& button) {
  if (QuilloraStylusState::shared().isStylusConnected()) return showStylusView();
  using ActionList = QuilloraStylusButtonActionsViewController;
  const auto list = make<ActionList>(ActionList::Kind::Connect, tr("Stylus"));
  list->delegate = this;
  presentInPopover(list, button);
}

void StylusControls::stylusButtonControllerDidSelectAction(QuilloraStylusButtonActionsViewController&, int action) {
  action == 0 ? showStylusView() : setStylusButtonHidden(true);
}

void StylusControls::connectStylus(View& sender) {
  if (canvas_.state() != QuilloraView::Idle || sender.hidden()) return;
  if (!pairing_) pairing_ = make<StylusPairing>();
  const auto discovery = make<DiscoveryPopoverViewController>(true);
  discovery->delegate = this;
  presentInPopover(discovery, sender);
}

void StylusControls::discoveryViewControllerDidSelect(DiscoveryPopoverViewController&, const QString&) {
  StylusPairing::takeWhatWasDiscovered();
}
