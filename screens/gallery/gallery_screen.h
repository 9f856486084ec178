#pragma once
// The tablet's gallery: a stack of folder covers, or one open folder with its cover as a strip at the right edge. The
// shelf fills the stack, an `OpenFolder` shows what is in one, the transition leads from one to the other; this class
// ties them to each other, to the toolbar and to the drawing screen.

#include "document/store/quillora_file_manager.h"
#include "screens/gallery/desk_toolbar.h"
#include "screens/gallery/drawings/folder_sheet.h"
#include "screens/gallery/folders/folder_backdrop.h"
#include "screens/gallery/folders/folder_shelf.h"
#include "screens/gallery/gallery_controller.h"

class SharingEnvelope;

class QuilloraFileManagerViewController : public GalleryController,
                                          public FolderTransitionDelegate,
                                          public OpenFolderDelegate,
                                          public QuilloraMultiSelectingDelegate {
 public:
  void launchFileManagerWithImage(const Image& drawing, QRectF canvasFrame, bool animated) override;
  void cleanAndClose() override;
  void closeCurrentFolder() override { transition_->closeCurrentFolderAnimated(false); }
  void infoViewControllerDidDismiss() override;
  Ref<QuilloraGridView> grid() const override { return sheet_ ? sheet_->grid() : nullptr; }
  bool canDisplayColoringBookPreference() override;
  void loadView() override;
  void keepCover() override {
    if (shelf_) shelf_->keepCover();
  }
  void needsViewUnload() override;
  void shareDrawing(int element);  // of the open folder, in the envelope. No control leads here at present
  void hideDebugUI(bool hides);    // the developers' panel, for a switch of theirs

 private:
  using Bar = QuilloraDeskToolbarController;
  bool isFolderOpen() const { return open_ != nullptr; }  // or on its way
  void setupToolbar();
  void setupCornerButtons();
  void shrinkFrom(QRectF canvasFrame);
  void showHelpStack();
  void clean();
  bool shouldReload() const;
  void resetFolders();
  void updateFolderVisual(const QString& path) override;
  void didReceiveMemoryWarning() override;
  void updateBackdrop();

  // What the transition asks
  void fillStack() override;
  Ref<OpenFolder> folderWillOpen() override;
  void folderWillClose() override;
  void folderOpennessDidChange(double openness) override;
  void folderDidOpen() override;
  void folderDidClose() override;
  void folderWasPinchedOpen() override;

  // The open folder (gallery_drawings.cpp)
  void addGridViewWithImage(const Image& returning);
  void removeGridView();
  void refreshFolderDisplay() override;
  void showNewestDrawings() override;
  void toggleFolderSortingOrder();
  void showCornerButtons(double alpha);

  // What the open folder asks
  bool isCurrentFolderAtRest() const override { return transition_->isOpen(); }
  void displayCurrentFolder() override;
  void hideCurrentFolder() override;
  void raiseCurrentFolder() override;
  void openFolderWantsToClose() override { transition_->closeCurrentFolderAnimated(true); }
  void openFolderDidOpenDrawing() override { cleanAndClose(); }

  // The toolbar
  bool multiSelectingShouldActivateActionType(Bar&, int action) override;
  void multiSelectingExecuteActionType(Bar&, int action, std::function<void(bool)> done) override;
  void multiSelectingDidActivate(Bar&, bool active) override;
  void multiSelectingDidCancelAction(Bar&) override;
  void deskToolbarDidActivateCloud(Bar&) override { shelf_->cloudWasActivated(); }

  Ref<FolderStack> stack_;
  Ref<FolderTransition> transition_;
  Ref<FolderShelf> shelf_;
  Ref<FolderBackdrop> backgroundImageView_;
  Ref<OpenFolder> open_;
  Ref<FolderSheet> sheet_;  // the same, when it holds drawings
  Ref<Bar> toolbar_;
  Ref<SharingEnvelope> envelope_;  // from its first use on, with the stamps that are on it
  Ref<DrawingPimmButton> closeFolderButton_, directorySortingButton_, infoButton_;
  StackSlot openFolder_;            // its place in the stack
  QPointF savedGridContentOffset_;  // a drawing comes back to where it was opened
  bool hidesDebugUI_ = true;
};
