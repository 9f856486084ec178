#pragma once
// A drawing of the sheet grows until it is the canvas, and the store loads it. One that can't be loaded goes back to
// its place.

#include "screens/gallery/open_folder.h"
#include "ui/grid/grid_view.h"

class QuilloraFileManager;

// What lies over the drawings is gone before one of them has grown so far.
inline constexpr Motion kControlsLeave{.seconds = 0.1};

class DrawingOpener : public Object {
 public:
  using Done = std::function<void(bool opened)>;
  DrawingOpener(Ref<QuilloraGridView> grid, Ref<QuilloraFileManager> store, Delegate<OpenFolderDelegate> gallery);

  // Without a path: a new drawing. `done` doesn't run when the sheet has left the screen by then.
  void open(const QString& path, QuilloraGridImageView& element, Done done);

 private:
  void zoom();
  void load();
  void loadDrawing(Done done);
  void loaded(bool opened);
  void putBack();

  const Ref<QuilloraGridView> grid_;
  const Ref<QuilloraFileManager> store_;
  const Delegate<OpenFolderDelegate> gallery_;
  QString path_;
  Ref<QuilloraGridImageView> element_;
  Done done_;
};
