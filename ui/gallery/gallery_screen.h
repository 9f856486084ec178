#pragma once
// The tablet's gallery: a stack of folder covers, or one open folder with its cover as a strip at the right edge. One
// number tells how far a folder is open; taps, pinches and pans all move that number.

#include "document/quillora_file_manager.h"
#include "ui/gallery/desk_toolbar.h"
#include "ui/gallery/folder_stack.h"
#include "ui/gallery/grid_view.h"
#include "ui/gallery/host.h"

class FolderMove;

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
  void resetFolders() override;
  void closeCurrentFolder() override { moveOpenness(0); }
  void refreshFolderDisplay();

  void loadView() override;

 private:
  friend class FolderMove;
  enum class FolderKind { Ordinary, Trash, ColoringBook };
  Ref<QuilloraFileManager> store() const { return galleryHost()->fileManager(); }
  FolderKind currentKind() const;
  bool hasTile() const { return currentKind() == FolderKind::Ordinary; }
  bool isFolderOpen() const { return grid_ != nullptr; }

  // The stack
  QList<StackSlot> places() const;
  void rebuildStack();
  FolderCover folderStackCover(FolderStack&, const StackSlot& slot) override;
  void folderStackDidTap(FolderStack&, int slot) override;
  void folderStackDidTapTitle(FolderStack&, int slot) override;
  void folderStackDidSwipeDown(FolderStack&, int slot) override { askToDeleteFolder(slot); }
  void folderStackDidPinch(FolderStack&, int slot, Pinch& pinch) override;
  void folderStackDidShow(FolderStack&, int slot) override;
  void createNewFolder();
  void askToDeleteFolder(int slot);

  // Opening and closing
  bool beginOpening(int slot);
  void beginClosing();
  void setOpenness(double openness);
  void moveOpenness(double target, double seconds = 0.3);
  void opened();
  void closed();
  void panOnCurrentFolder(Pan& pan);
  void addCoverGestures();

  // The open folder
  QList<GridEntry> entries() const;
  void addGridView(const Image& returning);
  GridParameters parameters() const;
  void addTileButton();
  int actionsForFolder(const StackSlot& slot) const;
  int actionsForFiles() const;
  bool gridViewShouldManipulate(QuilloraGridView&, int element, Manipulation kind) override;
  void gridViewDidSelectElementAtIndex(QuilloraGridView&, int element) override;
  void gridViewElementPositionDidChange(QuilloraGridView&, QuilloraGridImageView&, QPointF) override;
  bool gridViewSelectionShouldFinish(QuilloraGridView&, int element) override;
  void gridViewSelectionDidFinish(QuilloraGridView&) override;
  void gridViewWillCopyElementAtIndex(QuilloraGridView&, int) override;
  void gridViewDidCopyElementAtIndex(QuilloraGridView&, int from, int to) override;
  void gridViewDidRotateElementAtIndex(QuilloraGridView&, int element, int orientation) override;
  void open(int element);
  void opening(int element, bool worked);
  void sortBy();
  void deleteDrawings(const QStringList& packages, std::function<void(bool)> done);
  std::vector<int> drawingIndexes(const QStringList& packages) const;

  // The toolbar
  bool multiSelectingShouldActivateActionType(QuilloraDeskToolbarController&, int action) override;
  void multiSelectingExecuteActionType(QuilloraDeskToolbarController&, int action,
                                       std::function<void(bool)> done) override;
  void multiSelectingDidActivate(QuilloraDeskToolbarController&, bool active) override;
  void multiSelectingDidCancelAction(QuilloraDeskToolbarController&) override;

  Ref<FolderStack> stack_;
  Ref<QuilloraGridView> grid_;  // while a folder is open, or on its way
  Ref<View> cover_;             // of that folder
  Ref<Pan> coverPan_;
  Ref<QuilloraDeskToolbarController> toolbar_;
  Ref<DrawingPimmButton> sortButton_;
  Ref<FolderMove> move_;
  std::unique_ptr<Scrub> scrub_;  // the drawings follow the cover
  int openSlot_ = 0;
  double openness_ = 0;
  bool selected_ = false;  // a drawing is being opened
};
