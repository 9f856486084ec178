// What the user chooses on the stylus page becomes a preference here.

#include "services/app.h"
#include "ui/canvas/stylus/stylus_state.h"
#include "ui/preferences/panel/info_panel.h"

using Panel = QuilloraInfoViewController;

namespace {

QuilloraStylusViewController& screen() { return *QuilloraStylusViewController::currentViewController(); }

void store(const char* key, const Slider& slider) {
  if (!slider.highlighted()) app().defaults.set(key, slider.value());  // not at every step of a drag
}

}  // namespace

void Panel::stylusPressureMinimal(const Slider& slider) { store("QuilloraInfoMinimumPressure", slider); }
void Panel::stylusPressureMaximal(const Slider& slider) { store("QuilloraInfoMaximumPressure", slider); }
void Panel::stylusPressureGamma(const Slider& slider) { store("QuilloraInfoPressureGamma", slider); }

// --- Actions --------------------------------------------------------------------------------------------------------

void Panel::stylusFinger(View& button) { chooseAction(StylusPart::Finger, button); }
void Panel::pencilEraser(View& button) { chooseAction(StylusPart::EraserEnd, button); }
void Panel::stylusButton1(View& button) { chooseAction(StylusPart::Button1, button); }
void Panel::stylusButton2(View& button) { chooseAction(StylusPart::Button2, button); }

void Panel::chooseAction(StylusPart part, View& button) {
  chosenPart_ = part;
  const auto list = makeActionListFor(part);
  list->delegate = this;
  presentInPopover(list, button);
}

void Panel::stylusButtonControllerDidSelectAction(QuilloraStylusButtonActionsViewController&, int action) {
  setActionOf(chosenPart_, action);
  auto& stylus = QuilloraStylusState::shared();
  if (chosenPart_ == StylusPart::Finger && !stylus.isStylusConnected()) stylus.setCurrentStylus(StylusType::Pen);
  screen().update();
}

// --- The model ------------------------------------------------------------------------------------------------------

void Panel::stylusSelect(View& button) {
  const auto discovery = make<DiscoveryPopoverViewController>();
  discovery->delegate = this;
  presentInPopover(discovery, button);
}

void Panel::discoveryViewControllerDidSelect(DiscoveryPopoverViewController&, const QString& name) {
  screen().takeDiscovered(name);
}
