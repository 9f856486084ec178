#pragma once
// A folder's title and cover. The cover above shows the choice at once; OK writes it into the store, Cancel forgets it.

#include "document/store/quillora_file_manager.h"
#include "kit/controller.h"
#include "kit/controls/fields.h"
#include "ui/gallery/folders/cover_view.h"
#include "ui/grid/grid_view.h"

class QuilloraFolderPickerViewController : public Controller, public QuilloraGridViewDelegate {
 public:
  // Of the store's open folder. It closes by itself, cancelled, when another program takes that away.
  explicit QuilloraFolderPickerViewController(Ref<QuilloraFileManager> store);
  ~QuilloraFolderPickerViewController() override;
  std::function<void(bool cancelled)> onClose;  // once
  void loadView() override;

 private:
  // What can be chosen, by the name that the store knows it by: "color__3", "pattern__1", "drawing__2", "user__7".
  // "current": the cover is a drawing that isn't in the folder any more.
  QString currentChoice() const;
  QList<GridEntry> clothEntries() const;
  QList<GridEntry> drawingEntries() const;
  Ref<QuilloraGridView> addRow(const QString& title, double y, const QList<GridEntry>& entries);
  bool gridViewShouldPinchElementAtIndex(QuilloraGridView&, int) override { return false; }
  bool gridViewShouldMoveElementAtIndex(QuilloraGridView&, int) override { return false; }
  bool gridViewShouldCopyElementAtIndex(QuilloraGridView&, int) override { return false; }
  bool gridViewShouldRotateElementAtIndex(QuilloraGridView&, int) override { return false; }
  void gridViewDidSelectElementAtIndex(QuilloraGridView& row, int element) override;
  void choose(const QString& choice);
  void showCover();
  void updateiCloudViews();
  void ok();
  void close(bool cancelled);

  Ref<QuilloraFileManager> store_;
  FolderCover cover_;
  QString choice_;
  bool wasChosen_ = false;  // the same card may show another picture by now, so every tap counts
  Ref<Button> iCloudSyncButton_;
  Ref<CoverView> preview_;
  Ref<TextField> titleTextField_;
  Ref<QuilloraGridView> cloths_, drawings_;
};
