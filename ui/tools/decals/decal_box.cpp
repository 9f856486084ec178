#include "ui/tools/decals/decal_box.h"

#include "services/app.h"
#include "ui/canvas/engine_wrapper.h"
#include "ui/canvas/quillora_view.h"
#include "ui/help/decks/help_view.h"
#include "ui/help/popups/help_popup.h"
#include "ui/tools/brushes/brush_settings.h"
#include "ui/tools/decals/letters_page.h"
#include "ui/tools/decals/stickers_page.h"

using DecalBox = QuilloraTollenDelcacoBoxViewController;

namespace {
const QString kMultiplyKey = "QuilloraBrushSizeBoxViewController.fill.multiply", kChoiceKey = "QuilloraPatternChoice";
const PresetName kFill{"fill"}, kMarker{"marker.pattern"};
constexpr double kTabWidth = 74, kTabMargin = 4;
constexpr double kNoticeable = 0.2;  // seconds; a spinner that only flashes is worse than none
constexpr double kBeforeHint = 0.3;  // the box has come to rest
constexpr int kHintTimes = 3;
constexpr double kHintHeight = 84;  // points, for two lines and the arrow

struct Hint {
  const char *key, *text;
};
// By pattern mode, then those of stickers and letters.
constexpr Hint kHints[] = {{.key = "QuilloraPatternHelpFillTool", .text = "Tap an area to fill it"},
                           {.key = "QuilloraPatternHelpDrawTool", .text = "Draw with the pattern"},
                           {.key = "QuilloraPatternHelpAreaTool", .text = "Draw around an area to fill it"},
                           {.key = "QuilloraPatternShapeHelp", .text = "Tap a shape, or drag it onto the drawing"},
                           {.key = "QuilloraPatternTextHelp", .text = "Tap a font to write with it"}};

const Hint& hintFor(DecalBox::Tab tab, PatternMode mode) {
  return kHints[tab == DecalBox::Patterns ? int(mode) : int(PatternMode::Area) + tab];
}
}  // namespace

DecalBox::QuilloraTollenDelcacoBoxViewController() {
  const QVariantMap choice = app().defaults.value(kChoiceKey).toMap();  // none: the first time
  lastSelectedTool = loadedTag_ = choice.value("tag", kDefaultPatternTag).toInt();
  mode_ = PatternMode(std::clamp(choice.value("mode", int(mode_)).toInt(), 0, int(PatternMode::Area)));
  if (choice.contains("opacity")) opacity_ = std::clamp(choice["opacity"].toFloat(), 0.0f, 1.0f);
  if (!choice.isEmpty()) multiply_ = app().defaults.boolForKey(kMultiplyKey);
  app().notices.observe(QuilloraSettings::kDidChange, this, "settings",
                        [this](const Notice& notice) { settingsDidChange(notice.info); });
}

QList<PatternTile> DecalBox::tiles() const { return decalTiles(PatternsPage::hasOneColumn()); }

QList<PatternTile> QuilloraWallPaperBoxViewController::tiles() const {
  QList<PatternTile> tiles = wallPaperTiles(PatternsPage::hasOneColumn());
  tiles.removeIf(
      [](const PatternTile& tile) { return !tile.imageName.isEmpty() && app().bundle.path(tile.imageName).isEmpty(); });
  return tiles;
}

// --- The pattern in hand ---------------------------------------------------------------------------------------------

void DecalBox::preselectWithoutPushingBox(Delegate<DrawingPimmSettingsUpdater> newUpdater) {
  if (!updater) updater = newUpdater;
  loadCurrentPreset();
}

void DecalBox::settingsDidChange(const QVariantMap& info) {
  if (!inHand_) return;
  if (info.contains("blending")) setMultiply(ToolCompositing(info["blending"].toInt()) == ToolCompositing::Multiply);
  const PresetName preset = currentPresetName();
  if ((preset != kFill && preset != kMarker) || info["preset"] != QuilloraSettings::presetIsFill().text) return;
  opacity_ = info["opacity"].toFloat();
  rememberChoice();
}

void DecalBox::rememberChoice() const {
  QVariantMap choice{{"tag", lastSelectedTool}, {"mode", int(mode_)}};
  if (opacity_) choice["opacity"] = *opacity_;
  app().defaults.set(kChoiceKey, choice);
}

void DecalBox::loadCurrentPreset() {
  QuilloraView* canvas = QuilloraView::currentView();
  if (!canvas) return;
  inHand_ = true;
  const QList<PatternTile> all = tiles();
  const auto tile = std::ranges::find(all, lastSelectedTool, &PatternTile::tag);
  const auto gradient = tile == all.end() ? std::nullopt : tile->gradient;
  canvas->filling = gradient ? FillSettings{} : fillSettingsOfTag(lastSelectedTool);
  if (std::exchange(loadedTag_, lastSelectedTool) != lastSelectedTool) opacity_.reset();  // another brings its own
  if (opacity_) canvas->filling.opacity = *opacity_;
  if (gradient) canvas->gradient.index = *gradient;

  const bool draws = mode_ == PatternMode::Draw;
  updater->loadPreset((draws ? kMarker : kFill).bare);
  canvas->setUsingGradient(gradient.has_value());
  if (draws) {  // as the marker's own setting, so that its slider shows it and it outlasts a reload
    const auto settings = QuilloraSettings::sharedSettings();
    BrushRecord record = settings->record(kMarker.path());
    record.opacity = canvas->filling.opacity;
    settings->set(record, kMarker.path());
  }
  updater->compositeLayersWithMode(multiply_ ? ToolCompositing::Multiply : ToolCompositing::Normal);
  rememberChoice();
}

void DecalBox::presetDidLoad() {
  if (!inHand_ || currentPresetName() != kMarker) return;
  const FillSettings& filling = QuilloraView::currentView()->filling;
  const std::vector<FillGrain> grains = filling.engineGrains();
  Engine_SetFillingTextures(grains.empty() ? std::string() : grains.front().names);
  Engine_SetFillingRotation(filling.rotation);  // last: new textures lie straight
}

void DecalBox::selectPatternMode(PatternMode mode) {
  dismissHint();
  mode_ = mode;
  QuilloraHelpPopup::disableHelpForKey(hintFor(Patterns, mode).key);
  if (patterns_) patterns_->showMode(mode);
  loadCurrentPreset();
}

void DecalBox::setMultiply(bool multiply) {
  multiply_ = multiply;
  app().defaults.set(kMultiplyKey, multiply);
  if (patterns_) patterns_->showMultiply(multiply);
}

void DecalBox::toggleMultiply() {
  setMultiply(!multiply_);
  loadCurrentPreset();
  if (View* screen = toolHost()->userInterfaceView())
    QuilloraHelpPopup::showFeedbackInView(*screen, multiply_ ? tr("Multiply") : tr("Normal"), {},
                                          imageNamed(multiply_ ? "help.multiply" : "help.normal"), 1);
}

void DecalBox::toggleAlphaLock() {
  auto& bridge = QuilloraEngineWrapper::sharedInstance();
  const int layer = bridge.currentLayerIndex();
  bridge.setLayerAlphaLocked(!bridge.isLayerAlphaLockedAtIndex(layer), layer);
  updateAlphaLockState();
}

void DecalBox::updateAlphaLockState() {
  const auto& bridge = QuilloraEngineWrapper::sharedInstance();
  if (patterns_ && bridge.isReady())
    patterns_->showAlphaLock(bridge.isLayerAlphaLockedAtIndex(bridge.currentLayerIndex()));
}

void DecalBox::openSettings() {
  popCurrentBoxAnimated(true);  // the card stands where the box is
  updater->openEditorForPreset(currentPresetName().bare);
}

// --- The view --------------------------------------------------------------------------------------------------------

void DecalBox::loadView() {
  SideBox::loadView();
  addTabButton(Patterns, "tab.patterns");
  addTabButton(Stickers, "tab.stickers");
  addTabButton(Letters, "tab.letters");
  addSpinner();
  showTab(Patterns);
}

void DecalBox::needsViewUnload() {
  pages_.clear();
  tabButtons_.clear();
  patterns_ = nullptr;
  SideBox::needsViewUnload();
}

void DecalBox::boxWillAppear() {
  SideBox::boxWillAppear();
  updateAlphaLockState();
}

void DecalBox::addTabButton(Tab tab, const QString& name) {
  auto button = makeIconButton(
      "bt." + name, {kTabMargin + kTabWidth * int(tab), kTabMargin, kTabWidth, app().device.isPhone() ? 40.0 : 48.0});
  button->setName(name);
  button->setCornerRadius(8);
  button->on(Control::UpInside, this, "tab", [this, tab] { showTab(tab); });
  view().addSubview(button);
  tabButtons_[tab] = button;
}

void DecalBox::addSpinner() {
  auto spinner = make<Spinner>();
  spinner->stop();
  renderer()->busyChanged.connect(this, "spinner", [this, spinner](bool busy) {
    loop().cancel(spinner.get(), "start");
    if (!busy) return spinner->stop();
    loop().after(kNoticeable, spinner.get(), "start", [this, spinner = spinner.get()] {
      view().addSubview(Weak<Spinner>(spinner).lock());
      spinner->setCenter(view().bounds().center());
      spinner->start();
    });
  });
}

void DecalBox::showTab(Tab tab) {
  view();
  dismissHint();
  tab_ = tab;
  if (!pages_.contains(tab)) pages_[tab] = makePage(tab);
  showPage(pages_[tab]);
  for (auto& [other, button] : tabButtons_) {
    button->setSelected(other == tab);
    button->setBackgroundColor(other == tab ? colorNamed("well") : QColor());
  }
  updater->didChangeMode(tab);
  if (view().superview()) boxDidAppear();
}

void DecalBox::boxDidAppear() {
  loop().after(kBeforeHint, this, "hint", [this] { showHint(); });
}

void DecalBox::showHint() {
  const Hint& hint = hintFor(tab_, mode_);
  View* screen = toolHost()->userInterfaceView();
  if (!screen) return;
  QuilloraHelpPopup::showHelpForKey(hint.key, kHintTimes, [&](qint64) {
    const auto help = helpActionForHint(hint.key, "help.tollen.pattern");
    if (app().device.isPhone()) {  // there is no room beside the box, and on a small one hardly any above it
      const double room = view().convertPointToView({}, screen).y(), overlap = std::max(0.0, kHintHeight - room);
      return QuilloraHelpPopup::showArrowBoxHelpForKey(hint.key, view(), *screen, Arrow::Bottom, {0, overlap},
                                                       tr(hint.text), help);
    }
    View& target = tab_ == Patterns ? patterns_->modeButton(mode_) : view();
    QuilloraHelpPopup::showArrowBoxHelpForKey(hint.key, target, *screen, Arrow::Left, {8, 0}, tr(hint.text), help);
  });
}

void DecalBox::dismissHint() {
  loop().cancel(this, "hint");
  QuilloraHelpPopup::dismissHelpForKey(hintFor(tab_, mode_).key, false);
}

Ref<BoxPage> DecalBox::makePage(Tab tab) {
  if (tab == Stickers) return make<StickersPage>(renderer());
  if (tab == Letters) return make<LettersPage>();
  patterns_ = make<PatternsPage>(patternsWidth(), tiles(), renderer(),
                                 PatternsPage::Actions{
                                     .selectPatternMode = [this](PatternMode mode) { selectPatternMode(mode); },
                                     .multiply = [this] { toggleMultiply(); },
                                     .alphaLock = [this] { toggleAlphaLock(); },
                                     .settings = [this] { openSettings(); },
                                     .help = [] { showHelpDeck("help.pattern"); },
                                 });
  patterns_->showMode(mode_);
  patterns_->showMultiply(multiply_);
  mainScrollView = patterns_->pages();
  setTiles(patterns_->tiles());
  return patterns_;
}
