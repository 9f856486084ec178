#pragma once
// Drawings on their way to another folder: they lie in a pile at the top, the folders come up from below, a tap on one
// puts the drawings into it.

#include "ui/gallery/gallery_screen.h"

class FolderMove : public Object, public FolderStackDelegate {
 public:
  FolderMove(QuilloraFileManagerViewController& gallery, const QStringList& packages, std::function<void(bool)> done);
  void cancel() { finish(-1); }

 private:
  FolderCover folderStackCover(FolderStack&, const StackSlot& slot) override;
  void folderStackDidTap(FolderStack& stack, int slot) override { finish(stack.places()[slot].folder); }
  void lift();
  void finish(int folder);  // −1: back to where they were

  QuilloraFileManagerViewController& gallery_;
  const QStringList packages_;
  std::function<void(bool)> done_;
  Ref<FolderStack> targets_;
  Ref<QuilloraGridView> grid_;
};
