#pragma once
// A folder's cover: cloth or a picture, its binding, its title. Made for 800 x 600 points and shown smaller.

#include "document/common_file_manager.h"
#include "kit/control.h"

class CoverView : public View {
 public:
  static constexpr QSizeF kSize{800, 600};
  explicit CoverView(const FolderCover& cover);
  void setCover(const FolderCover& cover);
  Label* titleLabel() const { return title_.get(); }  // none on covers without a title of their own

 private:
  Ref<Label> title_;
};

// The place for a new folder, as large as the covers beside it.
class NewFolderTile : public View {
 public:
  NewFolderTile();
  void drawRect(QPainter& painter) override;
};
