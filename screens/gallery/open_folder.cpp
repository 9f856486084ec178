#include "screens/gallery/open_folder.h"

#include "screens/gallery/folders/folder_stack.h"
#include "ui/grid/grid_view.h"

namespace {
constexpr double kSeconds = 0.25;  // to spread or gather
}

OpenFolder::CoverPlace OpenFolder::coverPlace(QSizeF gallery) const {
  return {{gallery.width() - kCoverStrip + CoverView::kSize.width() / 2, gallery.height() / 2 - 1}};
}

Ref<View> OpenGridFolder::view() const { return grid(); }

QPointF OpenGridFolder::inGrid(QPointF pile) const { return grid()->convertPointFromView(pile, view()->superview()); }

QTransform OpenGridFolder::pileTransform() const {
  constexpr double kUsualRow = 230;
  const double scale = std::max(kUsualRow / grid()->parameters.rowHeight, FolderStack::kCentred);
  return QTransform::fromScale(scale, scale);
}

void OpenGridFolder::move(Way way, QPointF pile) {
  if (way == Way::Opening)
    grid()->animateAllElementsFromCenter(kSeconds, 0, {}, inGrid(pile), pileTransform());
  else
    grid()->animateAllElementsToCenter(kSeconds, 0, {}, inGrid(pile), pileTransform());
}

void OpenGridFolder::beginFollowing(Way way, QPointF pile) {
  if (way == Way::Opening)
    grid()->addControlledAnimationOnAllElementsFromCenter(kSeconds, {}, inGrid(pile), pileTransform());
  else
    grid()->addControlledAnimationOnAllElementsToCenter(kSeconds, {}, inGrid(pile), pileTransform());
}

void OpenGridFolder::follow(double share) { grid()->setControlledAnimationPercent(share); }

void OpenGridFolder::endFollowing(bool arrived) {
  if (arrived)
    grid()->commitControlledAnimation();
  else
    grid()->revertControlledAnimation();
}

// Drawings that are carried around are seen though their places may not be.
void OpenGridFolder::didReceiveMemoryWarning() {
  if (!isBusy()) grid()->unloadHiddenViews(grid()->bounds());
}
