#include "screens/drawing/saving/gallery_navigation.h"

#include "document/engine_images.h"
#include "kit/layout.h"
#include "screens/drawing/controls/screen_controls.h"
#include "services/app.h"
#include "services/memory_pages.h"
#include "ui/canvas/quillora_view.h"
#include "ui/help/popups/help_popup.h"

namespace {
constexpr double kGalleryRests = 1;  // seconds after it was opened
}

void GalleryNavigation::enter() {
  galleryHost()->galleryEntrySavePending = true;  // otherwise the drawing isn't saved and its picture is an old one
  const double scale = canvas_.contentScaleFactor();
  const QRectF pixels = canvas_.quilloraFrame();
  openFileManagerWithFrame({pixels.topLeft() / scale, pixels.size() / scale}, true);
}

void GalleryNavigation::showFolders() {
  if (!isGalleryOnScreen()) openFileManagerWithFrame({}, false);
  gallery_->closeCurrentFolder();
}

void GalleryNavigation::openFileManagerWithFrame(QRectF canvasFrame, bool animated) {
  controls_.popAllBoxAndMenu(animated);
  QuilloraColorBoxViewController::cancelColorPicker();
  QuilloraHelpPopup::dismissAllHelpAnimated(false);
  const Image picture = animated ? Image(smallCanvasImage(), app().device.scale / 2) : Image();
  gallery_->view().setFrame(root_.bounds());
  gallery_->view().setAutoresizingMask(kFills);
  root_.addSubview(gallery_->viewRef());
  gallery_->launchFileManagerWithImage(picture, canvas_.convertRectToView(canvasFrame, &gallery_->view()), animated);
  loop().after(kGalleryRests, &canvas_, "returnFreeMemory", returnFreeMemory);  // a long evening leaves many holes
}

void GalleryNavigation::closeFileManager() {
  loop().cancel(&canvas_, "returnFreeMemory");
  canvas_.resetFrame();
  controls_.setHidden(false);
}
