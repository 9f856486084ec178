#pragma once
// Drawings on their way to another folder: they lie in a pile at the top, the folders come up from below, a tap on one
// puts the drawings into it.

#include "screens/gallery/folders/folder_stack.h"
#include "screens/gallery/open_folder.h"
#include "ui/grid/grid_view.h"

class QuilloraFileManager;

QList<StackSlot> foldersToMoveTo(QuilloraFileManager& store);  // from the open one

class FolderMove : public Object, public FolderStackDelegate {
 public:
  FolderMove(Ref<QuilloraGridView> grid, Ref<QuilloraFileManager> store, Delegate<OpenFolderDelegate> gallery,
             const QStringList& packages);
  ~FolderMove() override;

  std::function<void(int folder, QPointF cover)> onChoice;  // takes the drawings off the sheet; in the window
  std::function<void(bool moved)> onEnd;                    // the sheet is on its way back
  void cancelChangeFolder();

 private:
  FolderCover coverForSlot(const StackSlot& slot) override;
  void tapOnAFolder(int slot) override { validateChangeFolder(slot); }
  void tapOnFolderTitle(int slot) override { validateChangeFolder(slot); }
  void lift();
  void validateChangeFolder(int slot);
  void comeBack(bool moved);

  const Ref<QuilloraGridView> grid_;
  const Ref<QuilloraFileManager> store_;
  const Delegate<OpenFolderDelegate> gallery_;
  QRectF screen_;  // the gallery's bounds
  Ref<FolderStack> targets_;
  QList<Ref<QuilloraGridImageView>> pile_;
  bool changingFolder_ = true;  // nothing is decided yet
};
