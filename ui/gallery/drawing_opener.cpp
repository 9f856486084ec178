#include "ui/gallery/drawing_opener.h"

#include "document/current_paper.h"
#include "document/quillora_file_manager.h"
#include "services/app.h"
#include "ui/gallery/host.h"
#include "ui/gallery/page_image.h"

namespace {
constexpr double kPatience = 0.3;  // seconds until a veil says that a drawing is being opened
}

DrawingOpener::DrawingOpener(Ref<QuilloraGridView> grid, Ref<QuilloraFileManager> store,
                             Delegate<FolderSheetDelegate> gallery)
    : grid_(std::move(grid)), store_(std::move(store)), gallery_(std::move(gallery)) {}

void DrawingOpener::open(int index, int drawing, Done done) {
  QuilloraGridImageView& element = *grid_->elementAtIndex(index);
  element_ = &element;
  done_ = std::move(done);
  grid_->superview()->setUserInteractionEnabled(false);
  element.loadPreview();
  if (element.isTile()) element.setImage(newImage());
  grid_->removeAccessoryViewsOfElement(element);
  if (element.corner) element.corner->setHidden(true);
  element.setRounded(false);
  grid_->bringSubviewToFront(&element);
  animate(
      {},
      [&] {
        element.setTransform(element.asOnCanvas(grid_->bounds().size()));
        element.setCenter(grid_->bounds().center());
        for (int other = 0; other < grid_->numberOfElements(); ++other)
          if (other != index) grid_->elementAtIndex(other)->setAlpha(0);
        gallery_->hideCurrentFolder();
      },
      [self = Weak<DrawingOpener>(this), drawing] {
        if (self) self->load(drawing);
      });
}

void DrawingOpener::load(int drawing) {
  auto paused = std::make_shared<bool>(false);
  loop().after(kPatience, this, "veil", [paused] {
    *paused = true;
    galleryHost()->pauseWithCompletion([] {});
  });
  auto done = [self = Weak<DrawingOpener>(this), paused](bool opened) {
    if (self) loop().cancel(self.get(), "veil");
    if (*paused) galleryHost()->resumeWithCompletion({});
    if (self) self->loaded(opened);
  };
  if (element_->isTile()) {
    CurrentPaper::shared().loadDefaults();
    store_->newFile(false, done);
  } else {
    store_->loadAtPath(element_->entry.drawing.block ? QString() : element_->entry.key, drawing, done);
  }
}

void DrawingOpener::loaded(bool opened) {
  grid_->superview()->setUserInteractionEnabled(true);
  std::exchange(done_, nullptr)(opened);
  if (!opened) putBack();  // the user has been told why
}

void DrawingOpener::putBack() {
  QuilloraGridImageView& element = *element_;
  if (element.isTile()) element.setImage(plusImage());
  element.setPlusPreviewVisible(element.entry.showNewIcon);
  if (element.corner) element.corner->setHidden(false);
  element.setRounded(true);
  animate({}, [&] {
    grid_->layoutForcing();
    for (int i = 0; i < grid_->numberOfElements(); ++i) grid_->elementAtIndex(i)->setAlpha(1);
    gallery_->displayCurrentFolder();
  });
}
