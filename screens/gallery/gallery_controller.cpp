#include "screens/gallery/gallery_controller.h"

#include "document/cloud/cloud_drive.h"
#include "kit/layout.h"
#include "screens/gallery/gallery_screen.h"
#include "screens/gallery/open_folders.h"
#include "screens/gallery/phone/phone_gallery.h"
#include "screens/gallery/transfer/gallery_import.h"
#include "services/app.h"
#include "ui/help/popups/choice_popups.h"

namespace {
constexpr double kSaveAfter = 0.1;  // seconds

// Touches that the gallery doesn't take for a moment must not reach the canvas beneath it.
class Table : public View {
 public:
  using View::View;
  View* hitTest(QPointF point) override { return userInteractionEnabled() ? View::hitTest(point) : this; }
  void didMoveToSuperview() override { cloudDrive().setWatched(superview() != nullptr); }
};
}  // namespace

Delegate<GalleryHost>& galleryHost() {
  struct Place {
    Delegate<GalleryHost> host;
  };
  return app().shared<Place>().host;
}

Ref<GalleryController> makeGallery() {
  if (app().device.isPhone()) return make<QuilloraIphoneFileManagerViewController>();
  return make<QuilloraFileManagerViewController>();
}

GalleryController::GalleryController() {
  app().notices.observe(kCommonFileManagerRefreshNotification, this, "refresh",
                        [this](const Notice&) { refreshFolderDisplay(); });
  app().notices.observe(kFolderVisualDidChangeNotification, this, "cover",
                        [this](const Notice& notice) { updateFolderVisual(notice.object.toString()); });
  app().memoryLow.connect(this, "memory", [this] { didReceiveMemoryWarning(); });
}

GalleryController::~GalleryController() { app().notices.forget(this); }

void GalleryController::loadView() {
  auto root = make<Table>(QRectF({}, app().device.screen));
  root->setAutoresizingMask(kFills);
  root->setBackgroundColor(app().bundle.color("r_background"));
  root->setClipsToBounds(true);
  setView(root);
}

// When the drawing has reached its place, so that it gets there without a halt.
void GalleryController::fileManagerSave() {
  if (std::exchange(galleryHost()->galleryEntrySavePending, false))
    loop().after(kShrink + kSaveAfter, this, "save", [this] { store()->saveWithSynchronization(true); });
}

// The books can't go while one of them is open.
bool GalleryController::canDisplayColoringBookPreference() {
  return store()->currentFolderKind() != FolderKind::ColoringBook;
}

void GalleryController::followFolders(std::function<void()> changed) {
  addFolderRecords(*store());
  store()->foldersChanged.connect(this, "folders", [this, changed] {
    loop().after(0, this, "folders", changed);  // later: the gallery's own changes have their motion
  });
  store()->refreshFolders();
}

void GalleryController::showSortChoice(Button& button) {
  const int now = store()->getFolderSortingValue(store()->currentFolderIndex());
  const auto closed = [button = Weak<Button>(&button)] {
    if (button) button->setSelected(false);
  };
  const auto choose = [this, closed](int order) {
    closed();
    if (store()->setFolderSortingValue(store()->currentFolderIndex(), order)) refreshFolderDisplay();
    return true;
  };
  sortPopup_ =
      showTwoLinesPopup(button.convertRectToView(button.bounds(), &view()), view(), tr("Sort by"), tr("Creation date"),
                        tr("Modification date"), now, std::bind(choose, 0), std::bind(choose, 1))
          ->popover;
  sortPopup_->didDismiss = closed;
  button.setSelected(true);
}

void GalleryController::dismissSortChoice() {
  if (!sortPopup_) return;
  sortPopup_->didDismiss();
  sortPopup_->removeFromSuperview();  // last: the screen alone holds it
}

void GalleryController::finalizeFileCreation() {
  if (!isOnScreen()) return;
  refreshFolderDisplay();
  showNewestDrawings();
}

void GalleryController::import_() {
  desktop().choose(fileToImport(), [self = Weak<GalleryController>(this)](const QString& path) {
    if (self && !path.isEmpty()) self->importFromURL(path);
  });
}

void GalleryController::importFromURL(const QString& path) {
  importFromURLs(store(), {path}, [self = Weak<GalleryController>(this)](bool imported) {
    if (self && imported) self->finalizeFileCreation();
  });
}

void GalleryController::openLastImportedFile() {
  store()->loadAtPath({}, -1, [self = Weak<GalleryController>(this)](bool opened) {
    if (!self || !opened) return;
    if (self->isOnScreen()) self->cleanAndClose();
  });
}

void GalleryController::didReceiveMemoryWarning() {
  if (isViewLoaded() && !isOnScreen()) needsViewUnload();
}

void GalleryController::close() {
  view().setUserInteractionEnabled(true);  // a drawing that was about to open there may have taken it
  view().removeFromSuperview();
  galleryHost()->closeFileManager();
}
