#include "screens/drawing/controls/drawing_hints.h"

#include <span>

#include "engine/engine.h"
#include "kit/controls/control.h"
#include "services/app.h"
#include "services/info_settings.h"
#include "ui/common/helpers/zen_mode.h"
#include "ui/common/tools.h"
#include "ui/help/decks/help_view.h"
#include "ui/help/popups/help_popup.h"

namespace {

using Help = QuilloraHelpPopup;

constexpr double kPause = 1;  // seconds before a step, and between two looks whether it is quiet
constexpr qint64 kTimes = 3;  // for a notice
constexpr const char* kBrushesStep = "QuilloraHelpStackPastelButton";

struct Step {
  const char* key;
  const char* control;  // its name; none: the tool in hand
  Arrow direction;
  const char* text;
  bool endsByUse = true;  // of the control
  bool whatsNew = false;
  const char* deck = nullptr;  // of cards that tell more, to whoever follows the hint
};
constexpr Step kPinchStep{"QuilloraPinchFileManagerHelp", "gallery", Arrow::TopRight,
                          "Or pinch in to browse your drawings", false};
constexpr Step kZenStep{"QuilloraHelpZenColorPicker", "hideAll", Arrow::Left,
                        "With all hidden, a long press still picks a color", false};
constexpr Step kTabletSteps[] = {
    {kBrushesStep, nullptr, Arrow::Left, "Tap the tool again to choose a brush", false},
    {"QuilloraHelpStackPageButton", "gallery", Arrow::TopRight, "All your drawings are here, saved as you go"},
    {"QuilloraHelpStackLayersButton", "layers", Arrow::TopRight, "Draw on separate layers"},
    {"QuilloraHelpStackOptionButton", "more", Arrow::TopRight, "Paper and more"},
    {"QuilloraHelpStackColorMixButton", "mix", Arrow::Bottom, "Slide to mix the two colors"},
    {"QuilloraHelpStackNewRuler", "tool.ruler", Arrow::Left, "New: guides for shapes and symmetry", true, true,
     "help.ruler.newfeatures"},
    {"QuilloraHelpStackStippleButton", "tool.marker", Arrow::Left, "New: a brush that stipples", true, true},
    {"QuilloraHelpStackRulerMagicButton", "tool.ruler", Arrow::Left, "Draw straight lines with a guide"},
    {"QuilloraHelpStackZenButton", "hideAll", Arrow::Left, "Hide everything but the drawing"},
    {"QuilloraHelpStackTools", "tool.watercolor", Arrow::Left, "Swipe left to hide tools", false},
    kPinchStep,
    kZenStep,
};
constexpr Step kPhoneSteps[] = {
    {kBrushesStep, "tools", Arrow::BottomLeft, "Choose a tool and its brush"},
    kTabletSteps[1],
    kTabletSteps[2],
    kTabletSteps[3],
    kPinchStep,
};

std::span<const Step> steps() {
  if (app().device.isPhone()) return kPhoneSteps;
  return kTabletSteps;
}

// The first that fits and passes the gate is told.
struct PresetNotice {
  const char* family;
  const char* key;
  const char* text;
  bool whatsNew = false;
};
constexpr const char* kTaperText = "Press lightly with a pen for a finer line";
constexpr PresetNotice kPresetNotices[] = {
    {"watercolor", "QuilloraWaterHelp", "Watercolor stays wet: colors run into each other"},
    {"smudge", "QuilloraSmudgeHelp", "Drag over paint to blend it"},
    {"cutter", "QuilloraCutterHelp", "Draw around a part to cut it out"},
    {"pixelator", "QuilloraPixelToolHelp", "Drag over the drawing to pixelate it"},
    {"watercolor", "QuilloraHelpWatercolorTaper", kTaperText, true},
    {"paint", "QuilloraHelpAcrylicTaper", kTaperText, true},
    {"penbrush", "QuilloraHelpPenbrushTaper", kTaperText, true},
    {"watercolor", "QuilloraWaterColorLayerHelp", "Paint on another layer to keep colors apart"},
    {"watercolor", "QuilloraWaterColorStain", "Paint leaves a darker edge where it dries"},
};

bool isWanted() { return QuilloraInfoSettings::shared().canvasHelp; }

bool isInSight(const View& view) {
  return !view.hidden() && view.alpha() > 0 && (!view.superview() || isInSight(*view.superview()));
}

Control* controlNamed(View& view, const QString& name) {
  if (view.name() == name) return dynamic_cast<Control*>(&view);
  for (const Ref<View>& subview : view.subviews())
    if (Control* found = controlNamed(*subview, name)) return found;
  return nullptr;
}

}  // namespace

DrawingHints::DrawingHints(Ref<View> interface, Answers answers)
    : interface_(std::move(interface)), answers_(std::move(answers)) {
  for (const Step& step : steps())
    if (Control* control = step.endsByUse ? controlNamed(*interface_, step.control) : nullptr)
      control->on(Control::Down, this, step.key, [this, key = step.key] { stepWasTaken(key); });
}

void DrawingHints::showHelpStack() {
  if (!isWanted() || std::ranges::all_of(steps(), Help::helpKeyIsDisabled, &Step::key)) return;
  loop().after(kPause, this, "step", [this] { canShow() && !answers_.isBusy() ? showNextStep() : showHelpStack(); });
}

bool DrawingHints::canShow() const { return !answers_.isCovered() && !answers_.isActivity(); }

void DrawingHints::showNextStep() {
  for (const Step& step : steps()) {
    Control* control = controlNamed(*interface_, step.control ? step.control : "tool." + answers_.currentTool());
    if (!control || !control->enabled() || !isInSight(*control) || told_.contains(step.key)) continue;
    const bool shown = Help::showNewHelp(step.whatsNew, step.key, Help::kUnlimited, [&](qint64) {
      dismiss();
      Help::showArrowBoxHelpForKey(step.key, *control, *interface_, step.direction, tipForPoint({}, step.direction, 4),
                                   tr(step.text));
    });
    if (!shown) continue;
    shown_ = step.key;
    told_.insert(step.key);
    const auto goOn = [self = Weak<DrawingHints>(this)] {
      if (self) self->showHelpStack();
    };
    return Help::setDismissModeForKeyWithAction(step.key, goOn, 10);
  }
}

void DrawingHints::dismiss() { Help::dismissHelpForKey(std::exchange(shown_, {}), true); }

void DrawingHints::stepWasTaken(const char* key) {
  const bool wasFollowed = shown_ == key && Help::isHelpPopupDisplayeForKey(key);
  Help::disableHelpForKey(key);
  dismiss();  // whichever it is, it would lie over what opens now
  if (!wasFollowed) return;
  for (const Step& step : steps())
    if (key == QString(step.key) && step.deck)
      loop().after(kPause, this, "deck", [deck = step.deck] { offerHelpDeck(deck); });
  showHelpStack();
}

// A phone opens the box with every tool that is taken up, and the tool's notice has to stay.
void DrawingHints::toolBoxDidOpen() {
  if (!app().device.isPhone()) stepWasTaken(kBrushesStep);
}

void DrawingHints::galleryWasPinchedOpen() { stepWasTaken(kPinchStep.key); }

void DrawingHints::colorWasPicked() {
  if (isZenModeActive()) stepWasTaken(kZenStep.key);
}

void DrawingHints::showNotice(const char* key, const char* text, const QString& deck, bool whatsNew) {
  if (!isWanted() || !canShow() || Help::isHelpPopupDisplayeForKey(shown_)) return;
  Help::showNewHelp(whatsNew, key, kTimes, [&](qint64) {
    shown_ = key;
    Help::showCenteredOverlayForKey(key, HelpStyle::Blue, *interface_, tr(text), {}, {}, Help::kStays,
                                    helpActionForHint(key, deck));
  });
}

void DrawingHints::presetWasTaken(const PresetName& preset) {
  const QString family = preset.bare.section('.', 0, 0);
  const QString before = std::exchange(family_, family);
  if (before == family || before.isEmpty()) return;  // the first is the start's, not the user's choice
  dismiss();
  for (const PresetNotice& notice : kPresetNotices)
    if (family == notice.family) showNotice(notice.key, notice.text, "help." + family, notice.whatsNew);
}

void DrawingHints::eraseColorWasTaken() {
  dismiss();
  if (toolOf(family_).staysWet)
    showNotice("QuilloraWater", "The brush now washes paint away, until you choose a color", "help.coloreaserios");
  else
    showNotice("QuilloraEraseColor", "The brush now erases, until you choose a color", "help.coloreaserios");
}

void DrawingHints::brushSettingsDidOpen() {
  dismiss();
  if (app().device.isPhone()) return;  // it would lie over the settings
  showNotice("QuilloraPastelEditorHelp", "Each brush keeps its own settings", "help." + family_);
}

void DrawingHints::strokeFinished() {
  if (Engine_NeedsDrying() && Engine_WillDarkenEdges() && Engine_GetDryAutoTimer() > 0)
    showNotice("QuilloraDryHelp", "Wet paint dries by itself when you pause", "help.watercolor");
}
