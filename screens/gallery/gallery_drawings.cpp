// Between the gallery, its open folder and the toolbar.

#include <QLoggingCategory>

#include "extras/envelope/envelope.h"
#include "screens/gallery/gallery_hints.h"
#include "screens/gallery/gallery_screen.h"
#include "screens/gallery/open_folders.h"
#include "screens/gallery/transfer/gallery_share.h"
#include "services/app.h"
#include "sharing/dialogs/classic_sharing.h"
#include "ui/grid/grid_view.h"
#include "ui/help/decks/help_view.h"

namespace {
Q_LOGGING_CATEGORY(log, "quillora.gallery", QtInfoMsg)
}

void QuilloraFileManagerViewController::addGridViewWithImage(const Image& returning) {
  removeGridView();
  store()->refreshCurrentFolderWithCompletion(
      [](bool changed) { qCDebug(log, "Called refreshCurrentFolderWithCompletion: %d", changed); });
  open_ = makeOpenFolder(store()->currentFolderKind(), {*this, this, store()});
  if (!open_) open_ = sheet_ = make<FolderSheet>(this, toolbar_, view().bounds(), savedGridContentOffset_, returning);
  openFolder_ = slotForFolder(*store(), store()->currentFolderIndex());
  view().insertSubviewBelowSubview(open_->view(), stack_.get());
}

void QuilloraFileManagerViewController::removeGridView() {
  dismissSortChoice();
  if (envelope_) envelope_->abandon();
  sheet_ = nullptr;
  if (open_) std::exchange(open_, nullptr)->view()->removeFromSuperview();
}

void QuilloraFileManagerViewController::refreshFolderDisplay() {
  if (open_) open_->refreshFolderDisplay();
}

void QuilloraFileManagerViewController::showNewestDrawings() {
  if (sheet_) sheet_->grid()->setContentOffset({}, true);
}

void QuilloraFileManagerViewController::toggleFolderSortingOrder() {
  if (transition_->isOpen() && !open_->isBusy()) showSortChoice(*directorySortingButton_);
}

void QuilloraFileManagerViewController::shareDrawing(int element) {
  if (!sheet_ || !transition_->isOpen() || sheet_->isBusy()) return;
  const QString package = sheet_->grid()->fileAtIndex(element).key;
  if (package.isEmpty()) return;  // the tile
  if (!envelope_) envelope_ = make<SharingEnvelope>();
  const SharingEnvelope::Gallery gallery{&view(), sheet_->grid()->elementAtIndex(element),
                                         [this](bool away) { away ? hideCurrentFolder() : displayCurrentFolder(); }};
  const auto open = [=, envelope = envelope_, sheet = Weak<FolderSheet>(sheet_)](const Share& share,
                                                                                 const QImage& picture) {
    if (sheet) envelope->shareDrawing(gallery, share, picture);
  };
  withPictureAndShareOf(store(), package, open);
}

// --- The toolbar -------------------------------------------------------------------------------------------------

bool QuilloraFileManagerViewController::multiSelectingShouldActivateActionType(Bar&, int action) {
  if (transition_->isMoving() || (open_ && open_->isBusy())) return false;
  if (isFolderOpen() && action == Bar::Share && !isDirectory(store()->currentFolderKind())) {
    showActivityView(store(), {});  // pages have no packages: the one on the canvas
    return false;
  }
  if (isFolderOpen()) return action != Bar::Hide;
  if (action == Bar::Share) shelf_->shareCurrentFolder();
  if (action == Bar::Delete) shelf_->deleteCurrentFolder();
  return action != Bar::Delete && action != Bar::Share;
}

void QuilloraFileManagerViewController::multiSelectingExecuteActionType(Bar& toolbar, int action,
                                                                        std::function<void(bool)> done) {
  if (action == Bar::Hide) return shelf_->hideColoringBooks();
  if (action == Bar::Import) return import_();
  if (action == Bar::Help) return showHelpDeck(isFolderOpen() ? "help.filemanager" : "help.foldermanager");
  const QStringList items = toolbar.selectedItems();
  if (!sheet_ || items.isEmpty()) return done(false);
  if (action == Bar::Delete) sheet_->actions().deleteElements(items, done);
  if (action == Bar::Share && items.size() == 1 && prefersClassicSharing()) {
    shareAsPreferred(store(), items[0]);
    return done(true);  // the toolbar doesn't wait for an upload
  }
  if (action == Bar::Share) shareElements(store(), items, done);
  if (action == Bar::Move) sheet_->actions().choiceChangeFolder(items, done);
}

void QuilloraFileManagerViewController::multiSelectingDidActivate(Bar&, bool active) {
  if (active) gallery_hints::sheetWillChange();
  if (!sheet_ || active) return;
  sheet_->actions().cancelChangeFolder();
  sheet_->actions().hideAllSelectionButtons();
}

void QuilloraFileManagerViewController::multiSelectingDidCancelAction(Bar&) {
  if (sheet_) sheet_->actions().cancelChangeFolder();
}
