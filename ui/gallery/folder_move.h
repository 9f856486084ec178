#pragma once
// Drawings on their way to another folder: they lie in a pile at the top, the folders come up from below, a tap on one
// puts the drawings into it.

#include "ui/gallery/gallery_screen.h"

class FolderMove : public Object, public FolderStackDelegate {
 public:
  // `done` runs once: true when the drawings were moved.
  static void start(QuilloraFileManagerViewController& gallery, const QStringList& packages,
                    std::function<void(bool)> done);
  FolderMove(QuilloraFileManagerViewController& gallery, const QStringList& packages, const QList<StackSlot>& targets,
             std::function<void(bool)> done);
  void cancel() { finish(-1); }

 private:
  FolderCover coverForSlot(const StackSlot& slot) override;
  void tapOnAFolder(int slot) override { finish(targets_->places()[slot].folder); }
  void tapOnFolderTitle(int slot) override { tapOnAFolder(slot); }
  void lift();
  void finish(int folder);  // −1: back to where they were
  void comeBack();

  QuilloraFileManagerViewController& gallery_;
  const QStringList packages_;
  std::function<void(bool)> done_;
  Ref<FolderStack> targets_;
  Ref<QuilloraGridView> grid_;
  QList<Ref<QuilloraGridImageView>> pile_;
  bool finished_ = false;
};
