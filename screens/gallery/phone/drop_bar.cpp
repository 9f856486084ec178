#include "screens/gallery/phone/drop_bar.h"

#include "screens/gallery/phone/settings_buttons.h"
#include "services/app.h"
#include "ui/common/look.h"
#include "ui/grid/grid_view.h"

namespace {
constexpr double kHeight = 72, kPitch = 80, kDisc = 46, kParked = 40;  // below the screen, with its shadow
constexpr QSizeF kTarget(68, 50);

void dressTarget(DrawingPimmButton& button) {
  button.setAddCircle(false);
  button.setBounds({{}, kTarget});
  const auto disc = make<View>(QRectF(0, 0, kDisc, kDisc));
  disc->setCenter(button.bounds().center());
  disc->setCornerRadius(kDisc / 2);
  disc->setBackgroundColor(colorNamed("blush"));
  disc->setHidden(true);
  button.insertSubviewAtIndex(disc, 0);
  button.highlightedChanged.connect(disc.get(), "disc",
                                    [&button, disc = disc.get()] { disc->setHidden(!button.highlighted()); });
}
}  // namespace

DropBar::DropBar(QRectF screen, QuilloraDeskToolbarController& toolbar)
    : View(screen), bar_(make<View>(QRectF(0, 0, width(), kHeight + app().device.safeArea.bottom()))) {
  setUserInteractionEnabled(false);
  bar_->setBackgroundColor(colorNamed("panel"));
  bar_->setShadow({QColor(0, 0, 0, 77), 10, {0, -10}});
  addSubview(bar_);
  slide(false);

  toolbar.pitch = kPitch;
  for (const auto& button : {toolbar.trashButton, toolbar.moveFolderButton, toolbar.exportButton}) dressTarget(*button);
  toolbar.view().setCenter(toolbar.view().center() + QPointF(0, kHeight / 2 - toolbar.buttonLine()));
  bar_->addSubview(toolbar.viewRef());
}

void DropBar::follow(QuilloraGridView& grid, View& drawing, QPointF finger) {
  {
    NoAnimation none;
    setFrame(grid.bounds());
  }
  if (!grid_) {
    grid_ = &grid;
    grid.insertSubviewBelowSubview(Weak<View>(this).lock(), &drawing);
    grid.selectionInsets = {0, 0, 0, bar_->height()};
    hideAllSettingsButtons(grid);
    animate({.touches = true}, [this] { slide(true); });
  }
  grid.selectionScrollEnabled = finger.y() < grid.bounds().bottom() - bar_->height();
}

void DropBar::leave() {
  const auto grid = std::exchange(grid_, {}).lock();
  if (grid && grid->superview()) {
    NoAnimation none;
    setFrame(grid->frame());
    grid->superview()->insertSubviewAboveSubview(Weak<View>(this).lock(), grid.get());
  }
  if (grid) unhideAllSettingsButtons(*grid);
  animate({.touches = true}, [this] { slide(false); });
}

void DropBar::slide(bool up) {
  bar_->setFrame({QPointF(0, up ? height() - bar_->height() : height() + kParked), bar_->bounds().size()});
}
