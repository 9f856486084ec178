#pragma once
// The phone's gallery: one folder at a time, its drawings in rows and its cover hanging from the top. A tap on the
// cover leads to the list of all folders. The sheet, and what is done with drawings, are the same as on the tablet.

#include "screens/gallery/drawings/folder_sheet.h"
#include "screens/gallery/folders/folder_backdrop.h"
#include "screens/gallery/gallery_controller.h"
#include "screens/gallery/phone/drop_bar.h"
#include "screens/gallery/phone/folder_list.h"
#include "screens/gallery/phone/menu_view.h"

class QuilloraIphoneFileManagerViewController : public GalleryController,
                                                public OpenFolderDelegate,
                                                public QuilloraIPhoneFolderViewDelegate,
                                                public QuilloraIPhoneFolderViewControllerDelegate,
                                                public QuilloraFileManagerMenuDelegate {
 public:
  QuilloraIphoneFileManagerViewController();
  void launchFileManagerWithImage(const Image& drawing, QRectF canvasFrame, bool animated) override;
  void cleanAndClose() override;
  void closeCurrentFolder() override;
  void keepCover() override;
  void infoViewControllerDidDismiss() override { resetFolders(); }
  Ref<QuilloraGridView> grid() const override { return sheet_ ? sheet_->grid() : nullptr; }
  void loadView() override;
  void needsViewUnload() override;

 private:
  using Menu = QuilloraFileManagerMenuView;
  enum class Phase { Open, Closing, Listed, Opening };
  bool isIdle() const { return phase_ == Phase::Open && open_ && !open_->isBusy(); }
  void createCover();
  void resetFolders();
  void refreshFolderDisplay() override;
  void showNewestDrawings() override;
  void updateFolderVisual(const QString&) override { resetFolders(); }
  void didReceiveMemoryWarning() override;

  // The open folder
  void addGridViewWithImage(const Image& returning);
  void removeGridView();
  SheetStyle sheetStyle();
  Ref<View> makeShareButton(QuilloraGridImageView& drawing);
  QPointF coverPlace() const;
  QRectF pileInGrid() const;

  // To the list and back
  void changeFolder();
  void showFolderList();
  std::function<void(bool)> folderViewControllerDidSelectFolderIndex(QuilloraIPhoneFolderViewController&, int folder,
                                                                     QuilloraIPhoneFolderView&,
                                                                     bool& isCommunity) override;
  void removeFolderSelector();
  void folderViewDidChangeColor(QuilloraIPhoneFolderView& cover, const QColor& color) override;

  // A drawing on its way to another folder leaves and comes in over the lower edge.
  QPointF belowTheScreen(const View& drawing) const;
  void bringUp(QuilloraGridImageView& drawing);

  // What the open folder asks
  bool isCurrentFolderAtRest() const override { return phase_ == Phase::Open; }
  void displayCurrentFolder() override;
  void hideCurrentFolder() override;
  void openFolderWantsToClose() override { changeFolder(); }
  void openFolderDidOpenDrawing() override { cleanAndClose(); }

  void quilloraFileManagerMenuDidImportTapped(Menu&) override;
  void quilloraFileManagerMenuDidSortTapped(Menu&) override;
  void quilloraFileManagerMenuDidICloudTapped(Menu&) override;
  void quilloraFileManagerMenuDidHelpTapped(Menu&) override;
  void quilloraFileManagerMenuDidInfoTapped(Menu&) override;

  const PhoneGalleryLayout layout_;
  Phase phase_ = Phase::Open;
  Ref<FolderBackdrop> backgroundImageView_;
  Ref<OpenFolder> open_;
  Ref<FolderSheet> sheet_;  // the same, when it holds drawings
  StackSlot openFolder_;
  Ref<Menu> menu_;
  Ref<QuilloraIPhoneFolderView> folderButton_;  // the cover
  Ref<QuilloraIPhoneFolderViewController> folderViewController_;
  Ref<QuilloraDeskToolbarController> toolbar_;
  Ref<DropBar> dropBar_;
  std::function<void(std::optional<int> folder)> moveTo_;  // while the list asks where a drawing is to go
  QString changeDrawing_;                                  // its package
  QPointF savedGridContentOffset_;                         // a drawing comes back to where it was opened
};
