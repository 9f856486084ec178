#pragma once
// A drawing of the sheet grows until it is the canvas, and the store loads it. One that can't be loaded goes back to
// its place.

#include "ui/gallery/grid_view.h"
#include "ui/gallery/sheet_delegate.h"

class QuilloraFileManager;

class DrawingOpener : public Object {
 public:
  using Done = std::function<void(bool opened)>;
  DrawingOpener(Ref<QuilloraGridView> grid, Ref<QuilloraFileManager> store, Delegate<FolderSheetDelegate> gallery);

  // `drawing`: the store's index, for what has no package. `done` doesn't run when the opener is gone by then.
  void open(int element, int drawing, Done done);

 private:
  void load(int drawing);
  void loaded(bool opened);
  void putBack();

  const Ref<QuilloraGridView> grid_;
  const Ref<QuilloraFileManager> store_;
  const Delegate<FolderSheetDelegate> gallery_;
  Weak<QuilloraGridImageView> element_;
  Done done_;
};
