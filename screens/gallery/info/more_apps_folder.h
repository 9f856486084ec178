#pragma once
// The information folder whose cards are the maker's other applications. The gallery doesn't list it by itself: hand
// one to the store as the record of FolderKind::MoreApps.

#include "screens/gallery/info/communication_folder.h"

class AdMorvaneAppAds;

class QuilloraMoreAppsFolderItem : public QuilloraCommunicationFolderItem {
 public:
  explicit QuilloraMoreAppsFolderItem(const AdMorvaneAppAds& app);
  void buy();

  const Ref<ImageView> flagView;
  const Ref<Button> getButton;

 private:
  const AdMorvaneAppAds& app_;
};

class QuilloraMoreAppsFolder : public QuilloraCommunicationFolder {
 public:
  explicit QuilloraMoreAppsFolder(const QVariantMap& dictionary);  // its "key": "QuilloraMoreApps"

  int numberOfDrawings() override;
  Ref<QuilloraCommunicationFolderItem> itemForDrawingAtIndex(int index) override;
};
