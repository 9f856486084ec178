#include "ui/drawing/tool_dock.h"

#include "kit/animate.h"
#include "services/app.h"
#include "ui/drawing/screen_layout.h"
#include "ui/tools/brushes/brush_popup.h"

namespace {
using Box = DrawingPimmBoxSystemViewController;

const QString kDecal = "decal", kLetters = "letters";
const QString kRuler = "ruler";  // no tool: its box offers the guides, and the tool in hand stays
constexpr double kTabHeight = 34, kBar = 54;
constexpr QSizeF kPicture{38, 38};
constexpr Motion kTabMoves{.seconds = 0.2, .touches = true};

bool paints(const QString& tool) { return !QStringList{"eraser", "cutter", "smudge"}.contains(tool); }
bool hasChoices(const QString& tool) { return tool != "cutter"; }

FullScreenPastelPopupViewController* card() { return FullScreenPastelPopupViewController::currentViewController(); }
void closeCard() {
  if (card()) card()->removeFromScreen();
}
}  // namespace

// The tool in use: its white icon on the accent.
class ToolDock::Tab : public View {
 public:
  Tab() : View(QRectF(0, 0, kBar, kTabHeight)), icon_(make<ImageView>(QRectF(kBar / 2 - 12, 5, 24, 24))) {
    setBackgroundColor(colorNamed("accent"));
    setCornerRadius(8);
    setMaskedCorners(TopRightCorner | BottomRightCorner);
    setUserInteractionEnabled(false);
    setTintColor(Qt::white);
    addSubview(icon_);
  }
  void show(const QString& tool) { icon_->setImage(imageNamed("bt.tool." + tool).asTemplate()); }
  void setOpen(bool open) {
    const double width = open ? 2 * kBar : kBar;
    setFrame({0, frame().y(), width, kTabHeight});
    icon_->setCenter({width / 2, kTabHeight / 2});
  }

 private:
  Ref<ImageView> icon_;
};

ToolDock::ToolDock(QuilloraPaletteView& bar, View& container, const ToolBoxes& boxes)
    : bar_(bar),
      container_(container),
      boxes_(boxes.presetBoxes),
      decalBox_(boxes.tollenDecalcoBoxViewController),
      lettersBox_(boxes.tollenFontBoxViewController) {
  View& content = bar.contentView();
  int slot = 0;
  for (const ToolSlot& tool : kToolSlots) {
    const QString key = tool.key;
    const QRectF frame = toolFrame(slot++);
    if (tool.hairline) content.addSubview(makeHairline({10, frame.y(), kBar - 20, 1}));
    auto button = make<DrawingPimmButton>(frame);
    button->setName("tool." + key);
    button->on(Control::UpInside, this, "tool", [this, key] { tapped(key); });
    content.addSubview(button);
    buttons_[key] = button;
  }
  tab_ = make<Tab>();
  content.addSubview(tab_);
  dipTools();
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
  showTab(current_, false);
}

void ToolDock::tapped(const QString& key) {
  if (toolHost()->isCanvasBusy()) return;  // the finger was there before the line began
  if (key == kLetters) return toggleLetters();
  if (key == kRuler) return Box::currentBox() == &box(key) ? Box::popCurrentBoxAnimated(true) : openBox(key);
  key == current_ ? toggleBox() : select(key);
}

void ToolDock::select(const QString& key) {
  if (!hasChoices(key) || key == kDecal) closeCard();
  if (!card()) Box::popCurrentBoxAnimated(true);
  if (!takeUp(key)) return;  // it can't be loaded, and the last tool stays in hand
  if (key != current_ && paints(current_)) previous_ = current_;
  current_ = key;
  showTab(current_, true);
  if (card()) openBox(current_);
}

bool ToolDock::takeUp(const QString& key) {
  if (key == kDecal) {
    decalBox_->preselectWithoutPushingBox(updater_);
    return true;
  }
  decalBox_->unselect();
  box(key).preselectBrushWithoutPushingBox(updater_);
  if (box(key).offers(presetInHand())) return true;
  if (current_ == kDecal) decalBox_->loadCurrentPreset();
  return false;
}

void ToolDock::toggleLetters() {
  if (Box::currentBox() == lettersBox_.get()) return Box::popCurrentBoxAnimated(true);
  closeCard();
  SideBox::pushBox(lettersBox_, container_, placeOfButton(kLetters), 0, updater_, true);
}

QPointF ToolDock::placeOfButton(const QString& key) const {
  return container_.convertPointFromView(buttons_.at(key)->frame().topLeft(), &bar_.contentView());
}

void ToolDock::toggleBox() {
  if (Box::currentBox() == &currentBox()) return Box::popCurrentBoxAnimated(true);
  if (hasChoices(current_)) openBox(current_);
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
  const bool guides = &box == boxes_.at(kRuler).get();
  if (!guides && &box != &currentBox()) return;  // that of the last tool makes room
  if (guides) showTab(open ? kRuler : current_, true);
  animate(kTabMoves, [&] { tab_->setOpen(open && &box != decalBox_.get()); });  // which has no gap
  if (!open && !app().device.isPhone()) closeCard();
}

void ToolDock::showTab(const QString& tool, bool animated) {
  tab_->show(tool);
  auto move = [&] { tab_->setCenter({tab_->center().x(), buttons_.at(tool)->center().y()}); };
  animated ? animate(kTabMoves, move) : move();
  for (auto& [key, button] : buttons_) button->imageView().setHidden(key == tool);
}

void ToolDock::showGuide(const QString& name) {
  box(kRuler).showRuler(name);
  buttons_.at(kRuler)->setBackgroundColor(name.isEmpty() ? QColor() : colorNamed("blush"));
}

void ToolDock::setColor(const QColor& color) {
  if (color == color_) return;
  color_ = color;
  decalBox_->reload();
  lettersBox_->reload();
  // Drawn anew once, however many colours pass by while a finger runs over a colour field.
  loop().after(0.05, this, "dip", [this] { dipTools(); });
}

void ToolDock::dipTools() {
  for (auto& [key, button] : buttons_)
    button->setImage(imageNamedInColor("tool." + key, visibleOnPanel(color_), kPicture));
}
