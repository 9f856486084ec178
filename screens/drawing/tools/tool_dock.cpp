#include "screens/drawing/tools/tool_dock.h"

#include "services/app.h"
#include "ui/common/tools.h"
#include "ui/tools/brushes/brush_popup.h"

namespace {
using Box = DrawingPimmBoxSystemViewController;

const QString kDecal = "decal", kLetters = "letters";
const QString kRuler = "ruler";  // no tool: its box offers the guides, and the tool in hand stays

bool hasChoices(const QString& tool) { return toolOf(tool).box != Tool::Box::Help; }

FullScreenPastelPopupViewController* card() { return FullScreenPastelPopupViewController::currentViewController(); }
void closeCard() {
  if (card()) card()->removeFromScreen();
}
}  // namespace

ToolDock::ToolDock(ToolTray& tray, View& container, const ToolBoxes& boxes)
    : tray_(tray),
      container_(container),
      boxes_(boxes.presetBoxes),
      decalBox_(boxes.tollenDecalcoBoxViewController),
      lettersBox_(boxes.tollenFontBoxViewController) {
  tray_.actions.tapped = [this](const QString& key) { tapped(key); };
  tray_.actions.openPresets = [this] {
    if (current_ != kDecal) openBox(current_);
  };
  tray_.actions.turned = [this](const QString& key, const Wheel& wheel) {
    return key == current_ && sizeWheel_->turn(wheel, tray_.button(key));
  };
  tray_.actions.hasSize = [this](const QString& key) { return key == current_ && SizeWheel::isOfUse(); };
  tray_.dip(color_);
}

void ToolDock::setUpdater(Delegate<DrawingPimmSettingsUpdater> updater,
                          Delegate<DrawingPimmBoxSystemViewControllerDelegate> host) {
  updater_ = updater;
  for (auto& [key, box] : boxes_) {
    box->updater = updater;
    box->delegate = host;
  }
  decalBox_->updater = updater;
  decalBox_->delegate = lettersBox_->delegate = host;
}

Box& ToolDock::currentBox() { return current_ == kDecal ? static_cast<Box&>(*decalBox_) : box(current_); }

void ToolDock::setDefault() {
  bool known = false;  // another version may have tools that this one hasn't
  for (auto& [key, box] : boxes_)
    if (box->setDefault()) current_ = key, known = true;
  if (!known) box(current_).preselectBrushWithoutPushingBox(updater_);
  previous_ = current_;
  tray_.showTool(current_, false);
}

void ToolDock::tapped(const QString& key) {
  if (toolHost()->isCanvasBusy()) return;  // the finger was there before the line began
  if (key == kLetters) return toggleLetters();
  if (key == kRuler) return Box::currentBox() == &box(key) ? Box::popCurrentBoxAnimated(true) : openBox(key);
  if (key == current_) return toggleBox();
  select(key);
  if (tray_.opensWithBox() && key == current_) toggleBox();
}

void ToolDock::select(const QString& key) {
  if (!hasChoices(key) || key == kDecal) closeCard();
  if (!card()) Box::popCurrentBoxAnimated(true);
  if (!takeUp(key)) return;  // it can't be loaded, and the last tool stays in hand
  if (key != current_ && toolOf(current_).inks) previous_ = current_;
  current_ = key;
  tray_.showTool(current_, true);
  if (card()) openBox(current_);
}

bool ToolDock::takeUp(const QString& key) {
  if (key == kDecal) {
    decalBox_->preselectWithoutPushingBox(updater_);
    return true;
  }
  decalBox_->unselect();
  if (box(key).preselectBrushWithoutPushingBox(updater_)) return true;
  if (current_ == kDecal) decalBox_->loadCurrentPreset();
  return false;
}

void ToolDock::toggleLetters() {
  if (Box::currentBox() == lettersBox_.get()) return Box::popCurrentBoxAnimated(true);
  closeCard();
  SideBox::pushBox(lettersBox_, container_, placeOfButton(kLetters), 0, updater_, true);
}

QPointF ToolDock::placeOfButton(const QString& key) const {
  return container_.convertPointFromView({}, &tray_.button(key));
}

void ToolDock::toggleBox() {
  if (Box::currentBox() == &currentBox()) return Box::popCurrentBoxAnimated(true);
  if (hasChoices(current_) || !tray_.opensWithBox()) openBox(current_);  // otherwise it has only its help
}

void ToolDock::openBox(const QString& key) {
  const QPointF place = placeOfButton(key);
  if (key == kDecal) {
    closeCard();  // they would cover each other
    return SideBox::pushBox(decalBox_, container_, place, 0, updater_, true);
  }
  // In the row of 40 points the gap of 34 lies in the middle.
  QuilloraBrushSizeBoxViewController::pushBox(boxes_.at(key), container_, place + QPointF(0, 3), 0, updater_, true);
}

void ToolDock::boxDidOpen(Box& box, bool open) {
  using enum ToolTray::OpenBox;
  const bool guides = &box == boxes_.at(kRuler).get(), pages = &box == decalBox_.get() || &box == lettersBox_.get();
  const bool letters = &box == lettersBox_.get();  // no tool either
  if (guides || letters) tray_.showTool(!open ? current_ : guides ? kRuler : kLetters, true);
  tray_.showBox(!open ? None : pages ? Pages : Presets);
  if (!guides && &box != &currentBox()) return;  // that of the last tool makes room
  if (!open && !app().device.isPhone()) closeCard();
}

void ToolDock::showGuide(const QString& name) {
  box(kRuler).showRuler(name);
  tray_.showGuide(!name.isEmpty());
}

void ToolDock::setColor(const QColor& color) {
  if (color == color_) return;
  color_ = color;
  decalBox_->reload();
  lettersBox_->reload();
  // Drawn anew once, however many colours pass by while a finger runs over a colour field.
  loop().after(0.05, this, "dip", [this] { tray_.dip(color_); });
}
