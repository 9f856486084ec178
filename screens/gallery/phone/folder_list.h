#pragma once
// The phone's folders, one above the other: the store's last at the top, its first at the bottom, and under that the
// button for a new one. A tap chooses a folder, a swipe to the left deletes it.

#include "screens/gallery/phone/folder_view.h"
#include "screens/gallery/phone/phone_layout.h"
#include "ui/common/look.h"

class QuilloraIPhoneFolderViewController;

struct QuilloraIPhoneFolderViewControllerDelegate {
  virtual ~QuilloraIPhoneFolderViewControllerDelegate() = default;
  // The row goes to where the gallery's cover will be, which the community sends out of sight. The answer runs when it
  // has arrived.
  virtual std::function<void(bool finished)> folderViewControllerDidSelectFolderIndex(
      QuilloraIPhoneFolderViewController&, int /*folder*/, QuilloraIPhoneFolderView& /*row*/, bool& /*isCommunity*/) {
    return {};
  }
};

class QuilloraIPhoneFolderViewController : public Controller,
                                           public ScrollDelegate,
                                           public QuilloraIPhoneFolderViewDelegate {
 public:
  explicit QuilloraIPhoneFolderViewController(Ref<QuilloraFileManager> store);
  ~QuilloraIPhoneFolderViewController() override;
  Delegate<QuilloraIPhoneFolderViewControllerDelegate> delegate;

  // Otherwise it asks where a drawing is to go: nothing can be changed, and only folders that take drawings stand
  // beside the open one. To be said before its view is loaded.
  bool canAddFolder() const { return canAddFolder_; }
  void setCanAddFolder(bool canAddFolder) { canAddFolder_ = canAddFolder; }

  void resetFolders();  // in line with the store; put off while the user changes a folder
  bool endEditing();    // whether there was any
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

  void selectFolder(Row& row);
  void addFolder();
  void deleteFolder(Row& row);
  void askToDelete(const Ref<Row>& row);
  void confirmDeletion(const Ref<Row>& row);
  void setBusy(bool busy);
  void folderViewDidChangeColor(Row& row, const QColor& color) override;
  void folderViewWillChangeTitle(Row& row, const QString& title) override;
  void folderViewDidChangeTitle(Row& row, const QString& title) override;
  void scrollViewDidScroll(ScrollView& scroll) override;

  const Ref<QuilloraFileManager> store_;
  const PhoneGalleryLayout layout_;
  Ref<ScrollView> scrollView_;
  QList<Ref<Row>> folderViews_;  // from the top
  Ref<Button> addFolderButton_, iCloudButton_;
  bool canAddFolder_ = true;
  bool busy_ = false;  // a row is on its way in or out
};
