#pragma once
// The cover in the middle of the stack turns over; its back is the folder picker, for the store's current folder.

#include "kit/controller.h"
#include "ui/gallery/folder_stack.h"

class QuilloraFolderPickerViewController;

class CoverFlip : public Object {
 public:
  // `turningBack` runs once, when the store has the user's choice and nothing of the cover is seen: it renews the
  // cover.
  CoverFlip(Controller& gallery, Ref<FolderStack> stack, Ref<View> toolbar, std::function<void()> turningBack);

  void start();
  void clean();  // the picker is gone at once

 private:
  void animateFolderPicker();
  void closeFolderPicker();
  void folderPickerDidClose();

  Controller& gallery_;
  const Ref<FolderStack> stack_;
  const Ref<View> toolbar_;
  const std::function<void()> turningBack_;
  const Ref<QuilloraFolderPickerViewController> picker_;
};
