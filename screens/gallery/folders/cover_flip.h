#pragma once
// The cover in the middle of the stack turns over; its back is the folder picker, for the store's current folder.

#include "screens/gallery/desk_toolbar.h"
#include "screens/gallery/folders/folder_stack.h"

class QuilloraFolderPickerViewController;

class CoverFlip : public Object {
 public:
  // `turningBack` runs once, when the store has the user's choice and nothing of the cover is seen: it renews the
  // cover.
  CoverFlip(Controller& gallery, Ref<FolderStack> stack, Ref<QuilloraDeskToolbarController> toolbar,
            std::function<void()> turningBack);

  void start();
  void keep();                // what is chosen by now, as if by the picker's OK
  void clean(bool animated);  // the picker is gone at once, and the toolbar comes back

 private:
  void animateFolderPicker();
  void closeFolderPicker();
  void folderPickerDidClose();

  Controller& gallery_;
  const Ref<FolderStack> stack_;
  const Ref<QuilloraDeskToolbarController> toolbar_;
  const std::function<void()> turningBack_;
  const Ref<QuilloraFolderPickerViewController> picker_;
};
