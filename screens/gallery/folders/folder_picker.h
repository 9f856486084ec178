#pragma once
// A folder's title and cover. The cover above shows the choice at once; OK writes it into the store, Cancel forgets it.

#include "document/store/quillora_file_manager.h"
#include "kit/controller.h"
#include "screens/gallery/folders/cover_view.h"
#include "screens/gallery/folders/resizable_text_field.h"
#include "ui/grid/grid_view.h"

class QuilloraFolderPickerViewController : public Controller, public QuilloraGridViewDelegate {
 public:
  // Of the store's open folder. It closes by itself, cancelled, when another program takes that away.
  explicit QuilloraFolderPickerViewController(Ref<QuilloraFileManager> store);
  ~QuilloraFolderPickerViewController() override;
  std::function<void(bool cancelled)> onClose;  // once
  void loadView() override;
  void keep();  // as OK does, for whoever goes elsewhere without an answer; what can't be a title is left out

 private:
  // What can be chosen, by the name that the store knows it by: "color__3", "pattern__1", "drawing__2"; a drawing of
  // the folder by its package. "current": the cover is a drawing that has gone, or nobody knows which.
  QString currentChoice() const;
  QList<GridEntry> colorEntries() const;
  QList<GridEntry> drawingEntries() const;
  struct Row {
    Ref<QuilloraGridView> cards;
    Ref<Button> tab;          // its heading, underlined while the cover is of this kind
    Ref<Button> left, right;  // arrows, while there is more on that side
  };
  void addRow(Row& row, const QString& title, double y, const QList<GridEntry>& entries);
  void changeTab(const Row& row);
  static void page(const Row& row, int pages);
  void showArrows();
  bool gridViewShouldPinchElementAtIndex(QuilloraGridView&, int) override { return false; }
  bool gridViewShouldMoveElementAtIndex(QuilloraGridView&, int) override { return false; }
  bool gridViewShouldCopyElementAtIndex(QuilloraGridView&, int) override { return false; }
  bool gridViewShouldRotateElementAtIndex(QuilloraGridView&, int) override { return false; }
  void gridViewDidScroll(QuilloraGridView&) override { showArrows(); }
  void gridViewContentSizeWasUpdated(QuilloraGridView&) override { showArrows(); }
  void gridViewDidSelectElementAtIndex(QuilloraGridView& cards, int element) override;
  void changeColorOrDrawing(const QString& choice);
  void showCover();
  void textFieldDidChange();
  void fitTitle();
  void updateiCloudViews();
  void ok();
  void close(bool cancelled);

  Ref<QuilloraFileManager> store_;
  FolderCover cover_;
  QString choice_;
  bool wasChosen_ = false;    // the same card may show another picture by now, so every tap counts
  Ref<View> body_, heading_;  // heading: preview, title and cloud button
  Ref<Button> iCloudSyncButton_;
  Ref<CoverView> preview_;
  Ref<QuilloraResizableTextField> titleTextField_;
  Row colors_, drawings_;
};
