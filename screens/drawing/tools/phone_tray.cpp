#include "screens/drawing/tools/phone_tray.h"

#include "kit/animate.h"
#include "screens/drawing/screen_layout.h"
#include "ui/common/look.h"
#include "ui/tools/box_system.h"
#include "ui/tools/brushes/brush_popup.h"

namespace {
constexpr double kCorner = 8;
constexpr Motion kMoves{.seconds = 0.2, .touches = true};
}  // namespace

PhoneTray::PhoneTray(View& place, View& dock, QRectF toolButton)
    : tray_(make<View>(place.bounds())),
      mark_(make<View>(phoneToolFrame(0))),
      toolButton_(make<DrawingPimmButton>(toolButton)) {
  mark_->setBackgroundColor(colorNamed("blush"));
  mark_->setCornerRadius(kCorner);
  dressPanel(*tray_);
  tray_->setAlpha(0);
  tray_->addSubview(mark_);
  addButtons(*tray_, phoneToolFrame);
  button("ruler").setCornerRadius(kCorner);
  place.addSubview(tray_);

  toolButton_->setName("tools");
  toolButton_->setCornerRadius(kCorner);
  toolButton_->on(Control::UpInside, this, "tools", &PhoneTray::toggle);
  dock.addSubview(toolButton_);
}

void PhoneTray::showTool(const QString& key, bool animated) {
  tool_ = key;
  toolButton_->setImage(buttons_.at(key)->imageForState(Control::Normal));
  auto move = [&] { mark_->setFrame(button(key).frame()); };
  if (animated)
    animate(kMoves, move);
  else
    move();
}

void PhoneTray::dip(const QColor& paint) {
  ToolTray::dip(paint);
  toolButton_->setImage(buttons_.at(tool_)->imageForState(Control::Normal));
}

void PhoneTray::toggle() {
  if (toolHost()->isCanvasBusy()) return;
  const bool opens = !open_;
  toolHost()->popAllBoxAndMenu(true);
  if (!opens) return;
  show(true, true);
  actions.openPresets();
}

void PhoneTray::tapped(const QString& key) {
  ToolTray::tapped(key);
  if (!DrawingPimmBoxSystemViewController::currentBox()) show(false, false);  // nothing is left to choose
}

void PhoneTray::makeRoom() {
  show(false, false);
  if (auto* card = FullScreenPastelPopupViewController::currentViewController()) card->removeFromScreen();
}

void PhoneTray::show(bool tray, bool open) {
  if (open == open_ && tray == (tray_->alpha() > 0)) return;
  open_ = open;
  toolButton_->setBackgroundColor(open ? colorNamed("blush") : QColor());
  animate(kMoves, [&] { tray_->setAlpha(tray ? 1 : 0); });
}
