#pragma once
// The phone's folders, one above the other: the store's last at the top, its first at the bottom, and under that the
// button for a new one. A tap chooses a folder, a swipe to the left deletes it.

#include "ui/common/look.h"
#include "ui/gallery/phone/folder_view.h"
#include "ui/gallery/phone/phone_layout.h"

class QuilloraIPhoneFolderViewController : public Controller, public ScrollDelegate {
 public:
  // Without `canAddFolder` it asks where a drawing is to go: nothing can be changed, and only folders that take
  // drawings stand beside the open one.
  QuilloraIPhoneFolderViewController(Ref<QuilloraFileManager> store, bool canAddFolder);
  ~QuilloraIPhoneFolderViewController() override;

  // Answers where the gallery's cover will be. The row needs Motion().seconds to get there.
  std::function<QPointF(int folder)> didSelectFolderIndex;

  void resetFolders();  // in line with the store; put off while the user changes a folder
  void loadView() override;

 private:
  using Row = QuilloraIPhoneFolderView;
  Ref<Row> makeRow();
  void createFolderViews();
  void placeRows();
  QPointF centreOfRow(int position) const;
  void scrollToRow(int position);
  void sendNeighboursAway(int position, QPointF to);
  int positionOf(const Row& row) const;
  int positionOfOpenFolder() const;
  bool endEditing();  // whether there was any

  void selectFolder(Row& row);
  void addFolder();
  void deleteFolder(Row& row);
  void askToDelete(const Ref<Row>& row);
  void confirmDeletion(const Ref<Row>& row);
  void keepAboveKeyboard(View& field);
  void setBusy(bool busy);
  void scrollViewDidScroll(ScrollView& scroll) override;

  const Ref<QuilloraFileManager> store_;
  const bool canAddFolder_;
  const PhoneGalleryLayout layout_;
  Ref<ScrollView> scrollView_;
  QList<Ref<Row>> folderViews_;  // from the top
  Ref<Button> addFolderButton_, iCloudButton_;
  bool busy_ = false;  // a row is on its way in or out
};
