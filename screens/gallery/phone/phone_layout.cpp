#include "screens/gallery/phone/phone_layout.h"

#include "services/app.h"

namespace {
constexpr double kCoverShown = 100, kSide = 22, kMenuHeight = 50;
constexpr QMarginsF kPileInset(30, 60, 30, 60);
}  // namespace

PhoneGalleryLayout::PhoneGalleryLayout(const Device& device) : screen_(device.screen), safeArea_(device.safeArea) {}

double PhoneGalleryLayout::coverEdge() const { return safeArea_.top() + kCoverShown * scale(); }

QPointF PhoneGalleryLayout::coverAbove() const { return {screen_.width() / 2, -folderHeight() / 2 - kSide}; }

QPointF PhoneGalleryLayout::coverAtRest() const { return {screen_.width() / 2, coverEdge() - folderHeight() / 2}; }

QRectF PhoneGalleryLayout::pile() const {
  return QRectF(0, (screen_.height() - folderHeight()) / 2, screen_.width(), folderHeight()) - kPileInset;
}

QRectF PhoneGalleryLayout::menu() const {
  const double side = kSide * scale() - 2;  // a disc is a little smaller than its button
  return {side, std::round(coverEdge()) - 2, screen_.width() - 2 * side, kMenuHeight};
}

GridParameters PhoneGalleryLayout::grid(FolderKind kind) const {
  GridParameters grid;
  grid.marginLeft = grid.marginRight = kSide * scale();  // as wide as the cover that they scroll under
  grid.marginTop = kind == FolderKind::User ? menu().bottom() + 7 : coverEdge() + 12;
  grid.marginBottom += safeArea_.bottom();
  grid.minRatio = grid.maxRatio = 0.75;
  grid.minContentSize = screen_.height();
  if (kind == FolderKind::Activities) {  // with room for a title under each
    grid.rowSpacing = 80;
    grid.marginBottom = 80 + safeArea_.bottom();
    grid.minRatio = 1.5;
    grid.maxRatio = 2 / 3.;
  }
  grid.rowHeight = (screen_.width() - 2 * grid.marginLeft - grid.itemSpacing) / 2 / grid.maxRatio;  // two in a row
  return grid;
}
