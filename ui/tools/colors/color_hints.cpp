#include "ui/tools/colors/color_hints.h"

#include "services/app.h"
#include "services/info_settings.h"
#include "ui/help/decks/help_view.h"
#include "ui/help/popups/help_popup.h"

namespace color_hints {
namespace {

using Help = QuilloraHelpPopup;

constexpr const char* kLongPress = "QuilloraColorBarLongPressHelp";
constexpr const char* kPalettes = "QuilloraPaletteColorBarHelp";
constexpr const char* kPin = "QuilloraPinColorBarHelp";
constexpr const char* kPickColor = "QuilloraHelpStackPickColor";
constexpr const char* kHasPicked = "QuilloraHelpStackPickColorFlag";

bool offer(const char* key, View* target, View& container, Arrow direction, const QString& text) {
  return target && Help::showHelpForKey(key, 3, [&](qint64) {
           Help::showArrowBoxHelpForKey(key, *target, container, direction, {-4, 0}, text);
         });
}

void end(const char* key) {
  Help::disableHelpForKey(key);
  Help::dismissHelpForKey(key, true);
}

}  // namespace

void showBarHelp(View& bar, View* paletteButton, View* pinButton) {
  View* container = bar.superview();
  if (!container || !QuilloraInfoSettings::shared().canvasHelp) return;
  if (offer(kLongPress, &bar, *container, Arrow::Right, tr("Long press a color to change it"))) return;
  if (offer(kPalettes, paletteButton, *container, Arrow::RightTop, tr("Choose another palette"))) return;
  offer(kPin, pinButton, *container, Arrow::RightTop, tr("Keep the colors on screen"));
}

void dismissBarHelp() {
  for (const char* key : {kLongPress, kPalettes, kPin}) Help::dismissHelpForKey(key, true);
}

void showPickColorHelp(View& interface) {
  if (Help::helpKeyIsDisabled(kHasPicked) || !QuilloraInfoSettings::shared().enableColorEyedropper) return;
  Help::showHelpForKey(kPickColor, Help::kUnlimited, [&](qint64) {
    Help::showCenteredOverlayForKey(kPickColor, HelpStyle::Blue, interface,
                                    tr("Long press on canvas to pick an existing color"), {}, {}, 10,
                                    helpActionForHint(kPickColor, "help.colors"));
  });
}

void colorWasLongPressed() { end(kLongPress); }
void palettesWereOpened() { end(kPalettes); }
void barWasPinned() { end(kPin); }

void colorWasPicked() {
  Help::disableHelpForKey(kHasPicked);
  Help::dismissHelpForKey(kPickColor, true);
}

}  // namespace color_hints
