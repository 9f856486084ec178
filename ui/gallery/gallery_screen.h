#pragma once
// The tablet's gallery: a stack of folder covers, or one open folder with its cover as a strip at the right edge. The
// shelf fills the stack, the sheet shows the open folder, the transition leads from one to the other; this class ties
// them to each other, to the toolbar and to the drawing screen.

#include "document/store/quillora_file_manager.h"
#include "ui/gallery/desk_toolbar.h"
#include "ui/gallery/drawings/folder_sheet.h"
#include "ui/gallery/folders/folder_shelf.h"
#include "ui/gallery/gallery_host.h"

class QuilloraFileManagerViewController : public GalleryScreen,
                                          public FolderTransitionDelegate,
                                          public FolderSheetDelegate,
                                          public QuilloraMultiSelectingDelegate {
 public:
  QuilloraFileManagerViewController();
  ~QuilloraFileManagerViewController() override;

  void launchFileManagerWithImage(const Image& drawing, QRectF canvasFrame, bool animated) override;
  void cleanAndClose() override;
  void closeCurrentFolder() override { transition_->closeCurrentFolderAnimated(false); }
  void loadView() override;

 private:
  using Bar = QuilloraDeskToolbarController;
  Ref<QuilloraFileManager> store() const { return galleryHost()->fileManager(); }
  bool isFolderOpen() const { return sheet_ != nullptr; }  // or on its way
  void setupToolbar();
  void setupCornerButtons();
  void shrinkFrom(QRectF canvasFrame);
  void fileManagerSave();
  void clean();
  void close();
  bool shouldReload() const;
  void resetFolders();
  void updateFolderVisual(const QString& path);
  void didReceiveMemoryWarning();

  // What the transition asks
  void fillStack() override;
  Ref<QuilloraGridView> folderWillOpen() override;
  Ref<QuilloraGridView> folderWillClose() override;
  bool folderShouldClose() override { return !sheet_->isBusy(); }
  void folderOpennessDidChange(double openness) override;
  void folderDidOpen() override;
  void folderDidClose() override;

  // The open folder's sheet (gallery_drawings.cpp)
  void addGridViewWithImage(const Image& returning);
  void removeGridView();
  void refreshFolderDisplay();
  void toggleFolderSortingOrder();
  void showCornerButtons(double alpha);

  // What the sheet asks
  bool isCurrentFolderAtRest() const override { return transition_->isOpen(); }
  void displayCurrentFolder() override;
  void hideCurrentFolder() override;
  void raiseCurrentFolder() override;
  void sheetDidBecomeEmpty() override { transition_->closeCurrentFolderAnimated(true); }
  void sheetDidOpenDrawing() override { cleanAndClose(); }

  // The toolbar
  bool multiSelectingShouldActivateActionType(Bar&, int action) override;
  void multiSelectingExecuteActionType(Bar&, int action, std::function<void(bool)> done) override;
  void multiSelectingDidActivate(Bar&, bool active) override;
  void multiSelectingDidCancelAction(Bar&) override;

  Ref<FolderStack> stack_;
  Ref<FolderTransition> transition_;
  Ref<FolderShelf> shelf_;
  Ref<FolderSheet> sheet_;
  Ref<Bar> toolbar_;
  Ref<DrawingPimmButton> closeFolderButton_, directorySortingButton_;
  Weak<View> sortPopup_;
  StackSlot openFolder_;            // the sheet's
  QPointF savedGridContentOffset_;  // a drawing comes back to where it was opened
};
