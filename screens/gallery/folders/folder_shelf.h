#pragma once
// The store's folders in the gallery's stack: keeps the two in line, and makes, names and deletes folders.

#include "screens/gallery/desk_toolbar.h"
#include "screens/gallery/folders/folder_transition.h"

class QuilloraAlertView;
class CoverFlip;
class ShortcutsBar;

class FolderShelf : public Object, public FolderStackDelegate {
 public:
  FolderShelf(Controller& gallery, Ref<FolderStack> stack, Ref<FolderTransition> transition,
              Ref<QuilloraDeskToolbarController> toolbar);
  ~FolderShelf() override;

  void showCurrentFolder();  // a new stack, with the store's current folder in the middle
  void resetFolders();       // a new one if folders came or went; the one in the middle stays there
  void updateFolderVisual(const QString& path);
  void keepCover();  // what is chosen for it, when its back is shown
  void clean();
  void setOpenness(double openness);  // of the folder in the middle
  void folderDidClose();
  void cloudWasActivated() { canShowICloudHelp_ = true; }
  Signal<> displayedFolderDidChange;  // it is on its way to the middle, or there
  Signal<bool> coverIsTurned;
  std::optional<int> displayedFolder() const;

  // Of the cover in the middle
  std::optional<int> shownFolder() const { return folderAt(stack_->currentFolderViewIndex()); }
  void showMultiSelectionForCurrentFolderAnimated(bool animated);
  void deleteCurrentFolder() { deleteFolderAtIndex(stack_->currentFolderViewIndex(), false); }
  void shareCurrentFolder();

  void hideColoringBooks();  // asks first

 private:
  int multiSelectionActionsForFolder(int slot) const;
  using Bar = QuilloraDeskToolbarController;
  std::optional<int> folderAt(int slot) const;
  bool isAtRest() const { return stack_->scrollEnabled(); }  // no folder is open, no cover turned, no question asked
  void rebuild();
  void updateiCloudViews();
  void showICloudHelp();
  void updateCurrentShorcut();
  void holdStackFor(QuilloraAlertView& question);
  void createNewFolder();
  void askForTitle(const StackSlot& place, const QString& message, const QString& proposal);
  void deleteFolderAtIndex(int slot, bool animated);
  void confirmFolderDeletion(const StackSlot& place);
  void confirmHideColoringBooks();

  FolderCover coverForSlot(const StackSlot& slot) override;
  void tapOnAFolder(int slot) override;
  void tapOnFolderTitle(int slot) override;
  void customizeFolder(int slot) override;
  void toggleFolderUbiquitous(int slot, View& button) override;
  void deleteFolder(int slot) override { deleteFolderAtIndex(slot, true); }
  void folderPinchRecognized(Pinch& pinch) override;
  void updateCurrentDisplayedFolderIndex(int slot) override;
  void shownSlotDidChange() override;

  Controller& gallery_;
  const Ref<FolderStack> stack_;
  const Ref<FolderTransition> transition_;
  const Ref<Bar> toolbar_;
  const Ref<ShortcutsBar> shortcuts_;
  bool canShowICloudHelp_ = false;  // the cloud has just been switched on
  StackSlot displayed_;
  Ref<CoverFlip> flip_;  // while the folder picker is shown
};
