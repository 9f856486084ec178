#pragma once
// The way from the canvas to the gallery and back.

#include "screens/gallery/gallery_controller.h"

class QuilloraView;
class ScreenControls;

class GalleryNavigation {
 public:
  GalleryNavigation(View& root, QuilloraView& canvas, ScreenControls& controls)
      : root_(root), canvas_(canvas), controls_(controls) {}

  GalleryController& gallery() { return *gallery_; }
  bool isGalleryOnScreen() const { return gallery_->isOnScreen(); }

  void enter();        // the drawing is saved, and shrinks from where it lies into its place
  void showFolders();  // at once, with none of them open
  void openFileManagerWithFrame(QRectF canvasFrame, bool animated);
  void closeFileManager();

 private:
  View& root_;
  QuilloraView& canvas_;
  ScreenControls& controls_;
  Ref<GalleryController> gallery_ = makeGallery();
};
