#pragma once
// A folder's cover: cloth or a picture, its binding, its title. Made for 800 x 600 points and shown smaller.

#include "document/store/store_covers.h"
#include "ui/common/button.h"

class CoverView : public View {
 public:
  static constexpr QSizeF kSize{800, 600};
  explicit CoverView(const FolderCover& cover);
  Label* titleLabel() const { return title_.get(); }  // none on covers without a title of their own
  Button& addSettingsButton();
  Button& addUbiquitousButton(FolderCover::Cloud state);
  View* ubiquitousButton() const { return cloud_.get(); }

 private:
  friend void setFolder(View& cover, double scale);
  Ref<Label> title_;
  Ref<View> captions_;  // under it, while it stands in the middle
  Ref<Button> settings_, cloud_;
};

// Covers and the tile are made smaller, the buttons on them aren't.
void setFolder(View& cover, double scale);

Image newFolderImage();

// The place for a new folder, as large as the covers beside it.
class NewFolderTile : public View {
 public:
  NewFolderTile();
  void drawRect(QPainter& painter) override;
};

QBrush clothBrush(const FolderCover& cover, QSizeF board);  // tiled, or a painting that fills the board
