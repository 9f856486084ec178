#pragma once
// What the gallery needs of the drawing screen, and the screen of the gallery.

#include <functional>

#include "kit/controls/popover.h"

class QuilloraFileManager;
class QuilloraGridView;

struct GalleryHost {
  virtual ~GalleryHost() = default;
  virtual Ref<QuilloraFileManager> fileManager() { return {}; }

  virtual void closeFileManager() {}                    // the gallery has left; the canvas takes over
  virtual void openPaperPicker(bool /*newDrawing*/) {}  // its OK makes the new drawing and closes the gallery
  virtual void info() {}                                // the information panel slides over the gallery
  virtual void hideDebug() {}                           // or brings the developers' panel out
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
class GalleryController : public Controller {
 public:
  GalleryController();
  ~GalleryController() override;

  // The drawing shrinks from `canvasFrame` (in the gallery's view) into its place. Without a picture: at once.
  virtual void launchFileManagerWithImage(const Image& drawing, QRectF canvasFrame, bool animated) {}
  virtual void cleanAndClose() {}
  virtual void closeCurrentFolder() {}            // all folders show
  virtual void keepCover() {}                     // of a folder, as it is being chosen; that screen closes
  virtual void infoViewControllerDidDismiss() {}  // preferences may have changed
  virtual bool canDisplayColoringBookPreference();
  bool isOnScreen() const { return isViewLoaded() && const_cast<GalleryController*>(this)->view().superview(); }
  void finalizeFileCreation();  // after an import: the open folder shows its newest drawings
  void openLastImportedFile();  // also while the gallery isn't on screen
  virtual Ref<QuilloraGridView> grid() const { return {}; }  // of the open folder; none without drawings

  void loadView() override;  // the bare table

 protected:
  static constexpr double kShrink = 0.3;  // seconds for a drawing from the canvas to its place
  Ref<QuilloraFileManager> store() const { return galleryHost()->fileManager(); }
  void import_();  // asks for a file
  void importFromURL(const QString& path);
  void fileManagerSave();  // on entry, if the drawing screen has asked for it
  void close();            // the canvas takes over

  void followFolders(std::function<void()> changed);  // on entry: reads them anew
  void showSortChoice(Button& button);                // for the open folder
  void dismissSortChoice();

  virtual void refreshFolderDisplay() {}
  virtual void showNewestDrawings() {}
  virtual void updateFolderVisual(const QString& /*folder*/) {}
  virtual void didReceiveMemoryWarning();  // a view that nobody sees goes; the next visit builds it anew

 private:
  Weak<Popover> sortPopup_;
};

Ref<GalleryController> makeGallery();  // for the current app's device
