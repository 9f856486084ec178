#include "screens/gallery/drawings/drawing_opener.h"

#include "document/drawing/quillora_document.h"
#include "document/store/quillora_file_manager.h"
#include "kit/layout.h"
#include "screens/gallery/drawings/page_image.h"
#include "screens/gallery/drawings/sheet_entries.h"
#include "screens/gallery/feedback.h"
#include "screens/gallery/gallery_controller.h"
#include "screens/gallery/gallery_hints.h"
#include "services/app.h"
#include "ui/grid/grid_orientation.h"

namespace {
constexpr double kPatience = 0.3;  // seconds until an overlay says that a drawing is being opened
}

DrawingOpener::DrawingOpener(Ref<QuilloraGridView> grid, Ref<QuilloraFileManager> store,
                             Delegate<OpenFolderDelegate> gallery)
    : grid_(std::move(grid)), store_(std::move(store)), gallery_(std::move(gallery)) {}

void DrawingOpener::open(const QString& path, QuilloraGridImageView& element, Done done) {
  path_ = path;
  element_ = Weak<QuilloraGridImageView>(&element).lock();
  done_ = std::move(done);
  grid_->superview()->setUserInteractionEnabled(false);
  grid_->setContentOffset(grid_->contentOffset());  // a sheet that glides on would carry the drawing away
  if (element.isTile())
    element.setImage(newImage());
  else
    element.loadPreview();
  grid_->removeAccessoryViewsOfElement(element);
  if (element.corner) element.corner->setHidden(true);
  element.setRounded(false);
  grid_->bringSubviewToFront(&element);
  grid_->showsIndicators = false;
  animate(kControlsLeave, [this] { gallery_->hideCurrentFolder(); });
  animate(
      {}, [this] { zoom(); },
      [self = Weak<DrawingOpener>(this)] {
        if (self) self->load();
      });
}

void DrawingOpener::zoom() {
  for (int i = 0; i < grid_->numberOfElements(); ++i)
    if (auto* other = grid_->elementAtIndex(i); other != element_.get()) other->setAlpha(0);
  element_->growToCanvas(grid_->bounds() - app().device.safeArea);
  element_->setAutoresizingMask(kStaysCentered);  // as the canvas does: a large drawing takes a while
}

void DrawingOpener::load() {
  auto paused = std::make_shared<bool>(false);
  loop().after(kPatience, this, "overlay", [paused] {
    *paused = true;
    galleryHost()->pauseWithCompletion([] {});
  });
  const Weak<DrawingOpener> self(this);
  store_->whenReady([self, paused] {  // the drawing may be on its way into the folder's list
    auto done = [self, paused](bool opened) {
      if (*paused) galleryHost()->resumeWithCompletion({});
      if (self) self->loaded(opened);
    };
    if (self)
      self->loadDrawing(done);
    else
      done(false);
  });
}

void DrawingOpener::loadDrawing(Done done) {
  if (path_.isEmpty()) {
    gallery_hints::drawingWillBeMade();
    return store_->newFile(false, done);
  }
  const auto listed = drawingIndexes(*store_, {path_});
  const auto onCanvas = QuilloraDocument::currentDocument();
  // One whose save has failed is in no list.
  if (!listed.empty() || (onCanvas && onCanvas->fileURL() == path_)) {
    loop().cancel(this, "overlay");  // from here on the drawing itself tells how far it has come
    return store_->loadAtPath(path_, listed.empty() ? -1 : listed[0], done);
  }
  say({}, tr("This drawing is no longer in its folder."));
  done(false);
}

void DrawingOpener::loaded(bool opened) {
  loop().cancel(this, "overlay");
  if (!grid_->superview()) return;
  grid_->superview()->setUserInteractionEnabled(true);
  std::exchange(done_, nullptr)(opened);
  if (!opened) putBack();  // the user has been told why
}

void DrawingOpener::putBack() {
  grid_->showsIndicators = true;
  element_->setAutoresizingMask(0);
  if (element_->isTile()) element_->setImage(plusImage());
  element_->setPlusPreviewVisible(element_->entry.showNewIcon);
  if (element_->corner) element_->corner->setHidden(false);
  element_->setRounded(true);
  const Orientation shown =
      orientationAfter(element_->entry.drawing.orientation, orientationForTransform(element_->transform()));
  grid_->layoutForcing();
  grid_->animateElementAtIndex(grid_->indexOfElement(element_.get()), Motion().seconds,
                               grid_->bounds() - app().device.safeArea, shown);
  animate({}, [this] {
    for (int i = 0; i < grid_->numberOfElements(); ++i) grid_->elementAtIndex(i)->setAlpha(1);
    gallery_->displayCurrentFolder();
  });
}
