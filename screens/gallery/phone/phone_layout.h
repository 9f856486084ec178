#pragma once
// Where the parts of the phone's gallery stand. It is drawn for a width of 320 points, and grows with the screen.

#include "document/folders/folder_kind.h"
#include "ui/grid/grid_layout.h"

struct Device;

class PhoneGalleryLayout {
 public:
  static constexpr QSizeF kFolder{320, 480};  // a cover or a row of the list, before it is scaled
  explicit PhoneGalleryLayout(const Device& device);

  double scale() const { return screen_.width() / kFolder.width(); }
  double folderHeight() const { return kFolder.height() * scale(); }

  // Centres of the cover
  QPointF coverAbove() const;  // out of sight
  QPointF coverAtRest() const;
  QPointF coverInTheMiddle() const { return QRectF({}, screen_).center(); }

  QRectF pile() const;  // behind the cover in the middle: where the drawings gather
  QRectF menu() const;  // in the grid
  GridParameters grid(FolderKind kind) const;

 private:
  double coverEdge() const;
  QSizeF screen_;
  QMarginsF safeArea_;
};
