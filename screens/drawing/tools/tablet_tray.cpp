#include "screens/drawing/tools/tablet_tray.h"

#include "kit/animate.h"
#include "screens/drawing/screen_layout.h"
#include "ui/common/look.h"
#include "ui/common/tools.h"

namespace {
constexpr double kTabHeight = 34, kBar = 54;
constexpr Motion kTabMoves{.seconds = 0.2, .touches = true};
}  // namespace

TabletTray::TabletTray(View& bar)
    : tab_(make<View>(QRectF(0, 0, kBar, kTabHeight))), icon_(make<ImageView>(QRectF(kBar / 2 - 12, 5, 24, 24))) {
  dressPanel(bar, TopRightCorner);
  for (int slot = 0; slot < int(kTray.size()); ++slot)
    if (kTray[slot].hairline) bar.addSubview(makeHairline({10, toolFrame(slot).y(), kBar - 20, 1}));
  addButtons(bar, toolFrame);

  tab_->setBackgroundColor(colorNamed("accent"));
  tab_->setCornerRadius(8);
  tab_->setMaskedCorners(TopRightCorner | BottomRightCorner);
  tab_->setUserInteractionEnabled(false);
  tab_->setTintColor(Qt::white);
  tab_->addSubview(icon_);
  bar.addSubview(tab_);
}

void TabletTray::showTool(const QString& tool, bool animated) {
  icon_->setImage(imageNamed("bt.tool." + tool).asTemplate());
  auto move = [&] { tab_->setCenter({tab_->center().x(), button(tool).center().y()}); };
  if (animated)
    animate(kTabMoves, move);
  else
    move();
  for (auto& [key, button] : buttons_) button->imageView().setHidden(key == tool);
}

void TabletTray::showBox(OpenBox box) {
  const double width = box == OpenBox::Presets ? 2 * kBar : kBar;  // pages have no gap
  animate(kTabMoves, [&] {
    tab_->setFrame({0, tab_->frame().y(), width, kTabHeight});
    icon_->setCenter({width / 2, kTabHeight / 2});
  });
}
