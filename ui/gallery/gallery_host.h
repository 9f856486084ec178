#pragma once
// What the gallery needs of the drawing screen, and the screen of the gallery.

#include <functional>

#include "kit/controller.h"

class QuilloraFileManager;

struct GalleryHost {
  virtual ~GalleryHost() = default;
  virtual Ref<QuilloraFileManager> fileManager() { return {}; }

  virtual void closeFileManager() {}                    // the gallery has left; the canvas takes over
  virtual void openPaperPicker(bool /*newDrawing*/) {}  // its OK makes the new drawing and closes the gallery
  virtual void setPreferredImageOrientation(int) {}
  virtual void pauseWithCompletion(std::function<void()> done) { done(); }
  virtual void resumeWithCompletion(std::function<void()> done) {
    if (done) done();
  }

  // Raised before the gallery is opened; it reads and clears it, and saves the open drawing only then.
  bool galleryEntrySavePending = false;
};
Delegate<GalleryHost>& galleryHost();  // of the current app; set by the screen

// The gallery as the drawing screen knows it; the tablet's and the phone's galleries derive from it. It is on screen
// exactly while its view has a superview.
class GalleryScreen : public Controller {
 public:
  using Controller::Controller;
  // The drawing shrinks from `canvasFrame` (in the gallery's view) into its place. Without a picture: at once.
  virtual void launchFileManagerWithImage(const Image& drawing, QRectF canvasFrame, bool animated) {}
  virtual void cleanAndClose() {}
  virtual void closeCurrentFolder() {}  // all folders show
  bool isOnScreen() const { return isViewLoaded() && const_cast<GalleryScreen*>(this)->view().superview(); }
};

Ref<GalleryScreen> makeGalleryScreen();  // for the current app's device
