#pragma once
// The tablet's gallery: a stack of folder covers, or one open folder with its cover as a strip at the right edge. One
// number tells how far a folder is open; taps, pinches and pans all move that number, and everything on the screen has
// its place for every value of it.

#include "document/quillora_file_manager.h"
#include "ui/gallery/desk_toolbar.h"
#include "ui/gallery/folder_stack.h"
#include "ui/gallery/grid_view.h"
#include "ui/gallery/host.h"

class FolderMove;
class QuilloraFolderPickerViewController;

// The store lists drawings oldest first, the sheet newest first; ordinary folders begin with the new-drawing tile.
inline int drawingOfElement(int element, int drawings, bool tile) { return drawings - element - (tile ? 0 : 1); }

class QuilloraFileManagerViewController : public GalleryScreen,
                                          public FolderStackDelegate,
                                          public QuilloraGridViewDelegate,
                                          public QuilloraMultiSelectingDelegate {
 public:
  QuilloraFileManagerViewController();
  ~QuilloraFileManagerViewController() override;

  void launchFileManagerWithImage(const Image& drawing, QRectF canvasFrame, bool animated) override;
  void cleanAndClose() override;
  void loadView() override;

 private:
  friend class FolderMove;
  using Bar = QuilloraDeskToolbarController;
  Ref<QuilloraFileManager> store() const { return galleryHost()->fileManager(); }
  void waitForFileManager(std::function<void()> call);  // not when the gallery is gone by then
  bool currentFolderIsTrash() const { return store()->currentFolderIndex() < 0; }
  bool currentFolderIsColoringBook() const { return store()->isColoringBook(store()->currentFolderIndex()); }
  bool hasTile() const { return store()->isFolderEditable(store()->currentFolderIndex()); }
  bool isTile(int element) const { return hasTile() && element == 0; }
  bool isFolderOpen() const { return grid_ != nullptr; }  // or on its way
  void shrinkFrom(QRectF canvasFrame);
  void fileManagerSave();
  void resetFolders();
  void didReceiveMemoryWarning();
  void playAudio(const char* sound, const char* extension) const;
  void say(const QString& title, const QString& text) const;

  // Opening and closing a folder
  void createCurrentFolder(int slot);
  bool selectFolder(int slot);
  void openCurrentFolderWithPercent(double openness);
  void openCurrentFolderAnimated(bool animated = true) { moveCurrentFolder(1, animated); }
  void closeCurrentFolderAnimated(bool animated = true) { moveCurrentFolder(0, animated); }
  void moveCurrentFolder(double target, bool animated);
  void openCurrentFolderComplete();
  void closeCurrentFolderComplete();
  void tapOnAFolder(int slot) override;
  void tapOnCurrentFolder();
  void panOnCurrentFolder(Pan& pan);
  void folderPinchRecognized(int slot, Pinch& pinch) override;

  // The stack (gallery_folders.cpp)
  QList<StackSlot> places() const;
  void rebuildStack();
  FolderCover coverForSlot(const StackSlot& slot) override;
  void updateCurrentDisplayedFolderIndex(int slot) override;
  void createNewFolder();
  void tapOnFolderTitle(int slot) override;
  void customizeFolder(int slot) override;
  void folderPickerDidClose(int slot);
  void deleteFolder(int slot) override;
  void deleteFolderAtIndex(int slot, bool lowered);
  void confirmFolderDeletion(int slot);
  void confirmHideColoringBooks();
  int multiSelectionActionsForFolder(int slot) const;

  // The open folder (gallery_drawings.cpp)
  QList<GridEntry> entries() const;
  void addGridViewWithImage(const Image& returning);
  void refreshFolderDisplay();
  void reorderGridView();
  int multiSelectionActionsForFilesInCurrentFolder() const;
  void showMultiSelectionForFilesInCurrentFolder();
  void toggleMultiSelectionOnElement(QuilloraGridImageView& element);
  void selectPath(int element);
  void load(int element);
  void loaded(int element, bool worked);
  void toggleFolderSortingOrder();
  void deleteElements(const QStringList& packages, std::function<void(bool)> done);
  void confirmDeletionOfElements(const QStringList& packages);
  void takeAway(const QStringList& packages, QPointF towards,
                const std::function<void(const std::vector<int>&)>& operation);
  std::vector<int> drawingIndexes(const QStringList& packages) const;

  // Its sheet
  bool isSheetStill() const;
  bool canManipulate(int element) const;
  bool gridViewShouldLayoutSubviews(QuilloraGridView& grid) override;
  void gridViewContentSizeWasUpdated(QuilloraGridView& grid) override;
  QPointF gridViewContentOffset(QuilloraGridView& grid) override;
  bool gridViewShouldSelectElementAtIndex(QuilloraGridView&, int element) override;
  bool gridViewShouldIndicateDownStateForElementAtIndex(QuilloraGridView&, int element) override;
  bool gridViewShouldPinchElementAtIndex(QuilloraGridView&, int element) override;
  bool gridViewShouldMoveElementAtIndex(QuilloraGridView&, int element) override;
  bool gridViewShouldCopyElementAtIndex(QuilloraGridView&, int element) override;
  bool gridViewShouldRotateElementAtIndex(QuilloraGridView&, int element) override;
  // The folder is sorted by date; drawings are dragged to the toolbar's buttons.
  bool gridViewShouldHandleElementPositionChange(QuilloraGridView&, QuilloraGridImageView&) override { return false; }
  bool gridViewSelectionShouldFinish(QuilloraGridView&, int element) override;
  void gridViewDidSelectElementAtIndex(QuilloraGridView&, int element) override;
  void gridViewSelectionDidStart(QuilloraGridView&, int element) override;
  void gridViewElementPositionDidChange(QuilloraGridView&, QuilloraGridImageView&, QPointF finger) override;
  void gridViewSelectionDidFinish(QuilloraGridView&) override;
  void gridViewWillCopyElementAtIndex(QuilloraGridView&, int) override;
  void gridViewDidCopyElementAtIndex(QuilloraGridView&, int from, int to) override;
  void gridViewDidRotateElementAtIndex(QuilloraGridView&, int element, int orientation) override;

  // The toolbar
  bool multiSelectingShouldActivateActionType(Bar&, int action) override;
  void multiSelectingExecuteActionType(Bar&, int action, std::function<void(bool)> done) override;
  void multiSelectingDidActivate(Bar&, bool active) override;
  void multiSelectingDidCancelAction(Bar&) override;

  Ref<FolderStack> stack_;
  Ref<QuilloraGridView> grid_;
  Ref<View> currentFolder_;  // of the open folder
  Ref<Pan> currentFolderPanGesture_;
  Ref<Bar> toolbar_;
  Ref<DrawingPimmButton> directorySortingButton_;
  Ref<FolderMove> move_;
  Ref<QuilloraFolderPickerViewController> folderPicker_;
  QStringList leaving_;  // drawings that are being deleted or moved
  int openSlot_ = 0;
  QString openPath_;
  QPointF savedGridContentOffset_;        // a drawing comes back to where it was opened
  double openness_ = 0, goal_ = 0;        // now, and where it is going
  double grabbed_ = 0;                    // when a finger took over
  bool selected_ = false;                 // a drawing is being opened
  bool refreshLater_ = false;             // the folder changed while something was moving
  bool shouldDisplayTrashButton_ = true;  // a dragged drawing can be dropped on the toolbar's buttons
};
