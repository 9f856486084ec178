#pragma once
// The tablet's gallery: a stack of folder covers, or one open folder with its cover as a strip at the right edge. One
// number tells how far a folder is open; taps, pinches and pans all move that number, and everything on the screen has
// its place for every value of it.

#include "document/quillora_file_manager.h"
#include "ui/gallery/desk_toolbar.h"
#include "ui/gallery/folder_sheet.h"
#include "ui/gallery/folder_stack.h"
#include "ui/gallery/host.h"

class QuilloraFolderPickerViewController;

class QuilloraFileManagerViewController : public GalleryScreen,
                                          public FolderStackDelegate,
                                          public FolderSheetDelegate,
                                          public QuilloraMultiSelectingDelegate {
 public:
  QuilloraFileManagerViewController();
  ~QuilloraFileManagerViewController() override;

  void launchFileManagerWithImage(const Image& drawing, QRectF canvasFrame, bool animated) override;
  void cleanAndClose() override;
  void loadView() override;

 private:
  using Bar = QuilloraDeskToolbarController;
  Ref<QuilloraFileManager> store() const { return galleryHost()->fileManager(); }
  void waitForFileManager(std::function<void()> call);  // not when the gallery is gone by then
  bool currentFolderIsTrash() const { return store()->currentFolderIndex() < 0; }
  bool isFolderOpen() const { return sheet_ != nullptr; }  // or on its way
  void shrinkFrom(QRectF canvasFrame);
  void fileManagerSave();
  void resetFolders();
  void didReceiveMemoryWarning();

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

  // The open folder's sheet (gallery_drawings.cpp)
  void addGridViewWithImage(const Image& returning);
  void removeGridView();
  void refreshFolderDisplay();
  void toggleFolderSortingOrder();

  // What the sheet asks
  bool isCurrentFolderAtRest() const override { return openness_ == 1; }
  void displayCurrentFolder() override;
  void hideCurrentFolder() override;
  void raiseCurrentFolder() override;
  void sheetDidBecomeEmpty() override { closeCurrentFolderAnimated(); }
  void sheetDidOpenDrawing() override { cleanAndClose(); }

  // The toolbar
  bool multiSelectingShouldActivateActionType(Bar&, int action) override;
  void multiSelectingExecuteActionType(Bar&, int action, std::function<void(bool)> done) override;
  void multiSelectingDidActivate(Bar&, bool active) override;
  void multiSelectingDidCancelAction(Bar&) override;

  Ref<FolderStack> stack_;
  Ref<FolderSheet> sheet_;
  Ref<View> currentFolder_;  // of the open folder
  Ref<Pan> currentFolderPanGesture_;
  Ref<Bar> toolbar_;
  Ref<DrawingPimmButton> directorySortingButton_;
  Ref<QuilloraFolderPickerViewController> folderPicker_;
  int openSlot_ = 0;
  QString openPath_;
  QPointF savedGridContentOffset_;  // a drawing comes back to where it was opened
  double openness_ = 0, goal_ = 0;  // now, and where it is going
  double grabbed_ = 0;              // when a finger took over
};
