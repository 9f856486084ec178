#pragma once
// The community as an open folder of the tablet's gallery.

#include "screens/gallery/open_folders.h"
#include "sharing/community/screens/community_screen.h"

class OpenCommunity : public OpenFolder {
 public:
  explicit OpenCommunity(const OpenFolderContext& context);

  Ref<View> view() const override { return screen_; }
  bool isBusy() const override { return screen_->isImporting(); }
  bool isOpeningDrawing() const override { return screen_->isImporting(); }
  bool hasOwnCloseButton() const override { return true; }
  CoverPlace coverPlace(QSizeF gallery) const override;
  void opennessDidChange(double openness) override { screen_->setOpenness(openness); }

 private:
  Ref<CommunityScreen> screen_;
};
