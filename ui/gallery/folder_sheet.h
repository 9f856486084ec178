#pragma once
// The drawings of the store's open folder, and what can be done with them. A sheet lives as long as its folder is open.

#include "ui/gallery/desk_toolbar.h"
#include "ui/gallery/grid_view.h"
#include "ui/gallery/sheet_delegate.h"

class DrawingOpener;
class FolderMove;
class QuilloraFileManager;

class FolderSheet : public Object, public QuilloraGridViewDelegate {
 public:
  using Done = std::function<void(bool)>;
  // `returning`: the picture of the drawing that was on the canvas until now, if there is one.
  FolderSheet(Delegate<FolderSheetDelegate> gallery, Ref<QuilloraDeskToolbarController> toolbar, QRectF frame,
              QPointF savedGridContentOffset, const Image& returning);
  ~FolderSheet() override;

  const Ref<QuilloraGridView>& grid() const { return grid_; }  // for the gallery to show
  bool selected() const { return selected_; }                  // a drawing is being opened
  bool isBusy() const;                                         // that, or drawings are being carried around

  // The returning drawing goes from the canvas to its place, the others come from under the cover; in the gallery.
  void shrinkFrom(QRectF canvas, QRectF cover, double seconds);
  void refreshFolderDisplay();  // put off while anything moves
  void catchUp();               // with a refresh that was put off
  void didReceiveMemoryWarning();

  // The toolbar's business
  int multiSelectionActionsForFilesInCurrentFolder() const;
  void clearMultiSelection();
  void deleteElements(const QStringList& packages, Done done);  // asks first
  void choiceChangeFolder(const QStringList& packages, Done done);
  void cancelChangeFolder();

 private:
  using Bar = QuilloraDeskToolbarController;
  bool isTile(int element) const { return hasTile_ && element == 0; }
  bool isStill() const;
  bool canManipulate(int element) const;
  QList<GridEntry> entries() const;
  void reorderGridView();
  void showMultiSelectionForFilesInCurrentFolder();
  void toggleMultiSelectionOnElement(QuilloraGridImageView& element);
  void checkElements(const QStringList& packages);
  void selectPath(int element);
  void confirmDeletionOfElements(const QStringList& packages);
  void takeAway(const QStringList& packages, QPointF towards);

  bool gridViewShouldLayoutSubviews(QuilloraGridView& grid) override;
  void gridViewWasInitialized(QuilloraGridView& grid) override;
  QPointF gridViewContentOffset(QuilloraGridView& grid) override;
  bool gridViewShouldSelectElementAtIndex(QuilloraGridView&, int element) override;
  bool gridViewShouldIndicateDownStateForElementAtIndex(QuilloraGridView&, int element) override;
  bool gridViewShouldPinchElementAtIndex(QuilloraGridView&, int element) override;
  bool gridViewShouldMoveElementAtIndex(QuilloraGridView&, int element) override;
  bool gridViewShouldCopyElementAtIndex(QuilloraGridView&, int element) override;
  bool gridViewShouldRotateElementAtIndex(QuilloraGridView&, int element) override;
  // The folder is sorted by date; drawings are dragged to the toolbar's buttons.
  bool gridViewShouldHandleElementPositionChange(QuilloraGridView&, QuilloraGridImageView&, QPointF) override {
    return false;
  }
  bool gridViewSelectionShouldFinish(QuilloraGridView&) override;
  void gridViewDidSelectElementAtIndex(QuilloraGridView&, int element) override;
  void gridViewSelectionDidStart(QuilloraGridView&, int element) override;
  void gridViewElementPositionDidChange(QuilloraGridView&, QuilloraGridImageView&, QPointF finger) override;
  void gridViewSelectionDidFinish(QuilloraGridView&) override;
  void gridViewWillCopyElementAtIndex(QuilloraGridView&, int) override;
  void gridViewDidCopyElementAtIndex(QuilloraGridView&, int from, int to) override;
  void gridViewDidRotateElementAtIndex(QuilloraGridView&, int element, int orientation) override;

  const Delegate<FolderSheetDelegate> gallery_;
  const Ref<QuilloraFileManager> store_;
  const Ref<Bar> toolbar_;
  const bool isTrash_, isColoringBook_, hasTile_;
  Ref<QuilloraGridView> grid_;
  Ref<DrawingOpener> opener_;
  Ref<FolderMove> move_;
  QPointF savedGridContentOffset_;
  int animationIndex_ = -1;  // the returning drawing
  QStringList leaving_;      // drawings that are being deleted or moved
  bool selected_ = false;
  bool refreshLater_ = false;             // the folder changed while something was moving
  bool shouldDisplayTrashButton_ = true;  // a dragged drawing can be dropped on the toolbar's buttons
};
