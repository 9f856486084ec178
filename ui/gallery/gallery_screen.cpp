#include "ui/gallery/gallery_screen.h"

#include "services/app.h"
#include "ui/gallery/feedback.h"

namespace {
constexpr double kShrink = 0.3, kSaveAfter = 0.1, kLookAgain = 0.05;  // seconds
const char* const kVisualChanged = "QuilloraDrawingsFolderVisualDidChangeNotification";

// Touches that the gallery doesn't take for a moment must not reach the canvas beneath it.
class Table : public View {
 public:
  using View::View;
  View* hitTest(QPointF point) override { return userInteractionEnabled() ? View::hitTest(point) : this; }
};
}  // namespace

QuilloraFileManagerViewController::QuilloraFileManagerViewController() {
  app().notices.observe(kCommonFileManagerRefreshNotification, this, "refresh",
                        [this](const Notice&) { refreshFolderDisplay(); });
  app().notices.observe(kVisualChanged, this, "cover",
                        [this](const Notice& notice) { updateFolderVisual(notice.object.toString()); });
  app().memoryLow.connect(this, "memory", [this] { didReceiveMemoryWarning(); });
}

QuilloraFileManagerViewController::~QuilloraFileManagerViewController() { app().notices.forget(this); }

void QuilloraFileManagerViewController::loadView() {
  auto root = make<Table>(QRectF({}, app().device.screen));
  root->setBackgroundColor(app().bundle.color("r_background"));
  root->setClipsToBounds(true);
  setView(root);
  stack_ = make<FolderStack>(root->bounds());
  root->addSubview(stack_);
  setupToolbar();
  transition_ = make<FolderTransition>(stack_);
  transition_->delegate = this;
  shelf_ = make<FolderShelf>(*this, stack_, transition_, toolbar_);
  setupCornerButtons();
}

void QuilloraFileManagerViewController::setupCornerButtons() {
  // It does what a tap on the strip does, which nobody would guess.
  closeFolderButton_ = makePillButton(tr("Folders"));
  closeFolderButton_->setImage(imageNamed("fm.bt.back"));
  closeFolderButton_->contentInsets = {10, 0, 20, 0};
  const QSizeF pill(std::ceil(closeFolderButton_->sizeThatFits(view().bounds().size()).width()),
                    closeFolderButton_->height());
  closeFolderButton_->setFrame({{10, 10}, pill});
  closeFolderButton_->on(Control::UpInside, this, "close", [this] { transition_->tapOnCurrentFolder(); });
  view().addSubview(closeFolderButton_);

  directorySortingButton_ = makeDiscButton("fm.bt.sort");
  directorySortingButton_->setCenter({view().width() - 33, 33});
  directorySortingButton_->on(Control::UpInside, this, "sort", [this] { toggleFolderSortingOrder(); });
  view().addSubview(directorySortingButton_);
}

void QuilloraFileManagerViewController::setupToolbar() {
  toolbar_ = make<Bar>();
  toolbar_->delegate = this;
  toolbar_->twoStepsActionEnabled = true;
  addChild(toolbar_);
  view().addSubview(toolbar_->viewRef());
}

// --- Coming from the canvas, and going back ----------------------------------------------------------------------

void QuilloraFileManagerViewController::launchFileManagerWithImage(const Image& drawing, QRectF canvasFrame,
                                                                   bool animated) {
  view();
  store()->foldersChanged.connect(this, "folders", [this] {  // later: the gallery's own changes have their motion
    loop().after(0, this, "folders", [this] { resetFolders(); });
  });
  transition_->createCurrentFolder();
  addGridViewWithImage(drawing);
  folderOpennessDidChange(1);

  if (animated && !drawing.isNull()) shrinkFrom(canvasFrame);
  fileManagerSave();
}

// When the drawing has reached its place, so that it gets there without a halt.
void QuilloraFileManagerViewController::fileManagerSave() {
  if (std::exchange(galleryHost()->galleryEntrySavePending, false))
    loop().after(kShrink + kSaveAfter, this, "save", [this] { store()->saveWithSynchronization(true); });
}

void QuilloraFileManagerViewController::shrinkFrom(QRectF canvasFrame) {
  {
    NoAnimation none;
    hideCurrentFolder();
  }
  sheet_->shrinkFrom(canvasFrame, transition_->currentFolder()->frame(), kShrink);
  animate({}, [this] { displayCurrentFolder(); });
}

void QuilloraFileManagerViewController::cleanAndClose() {
  clean();
  close();
}

void QuilloraFileManagerViewController::clean() {
  if (toolbar_->selectionActive()) toolbar_->cancelCurrentAction();
  if (sheet_) savedGridContentOffset_ = sheet_->grid()->contentOffset();
  removeGridView();
  shelf_->clean();
  transition_->clean();
}

void QuilloraFileManagerViewController::close() {
  view().removeFromSuperview();
  galleryHost()->closeFileManager();
}

// --- News of the store and the device ----------------------------------------------------------------------------

// Not while a folder opens or closes, or a drawing opens: news waits for the end of that.
bool QuilloraFileManagerViewController::shouldReload() const {
  return !transition_->isMoving() && !(sheet_ && sheet_->selected());
}

// Behind an open folder there is no stack to bring in line.
void QuilloraFileManagerViewController::resetFolders() {
  if (!isOnScreen()) return;
  if (!shouldReload()) return loop().after(kLookAgain, this, "folders", [this] { resetFolders(); });
  if (transition_->isClosed()) return shelf_->resetFolders();
  if (slotForFolder(*store(), store()->currentFolderIndex()) == openFolder_) return;
  sheet_->actions().cancelChangeFolder();
  transition_->closeCurrentFolderAnimated(false);  // it is gone
}

void QuilloraFileManagerViewController::updateFolderVisual(const QString& path) {
  if (!isOnScreen()) return;
  if (!shouldReload() || (sheet_ && sheet_->isBusy()))
    loop().after(kLookAgain, this, nullptr, [this, path] { updateFolderVisual(path); });
  else if (!isFolderOpen())
    shelf_->updateFolderVisual(path);
  else if (path == openFolder_.key)
    transition_->createCurrentFolder();
}

void QuilloraFileManagerViewController::didReceiveMemoryWarning() {
  if (sheet_) sheet_->didReceiveMemoryWarning();
}

// --- Opening and closing a folder --------------------------------------------------------------------------------

void QuilloraFileManagerViewController::fillStack() {
  store()->refreshFolders();  // not every disk tells of its changes
  shelf_->showCurrentFolder();
}

Ref<QuilloraGridView> QuilloraFileManagerViewController::folderWillOpen() {
  const auto folder = shelf_->shownFolder();
  if (!folder) return {};
  if (*folder < 0 && store()->numberOfDrawingsInFolder(*folder) == 0) {
    say(tr("Trash Folder"), tr("Your trash folder is empty !"));
    return {};
  }
  store()->selectFolderAtIndex(*folder);
  savedGridContentOffset_ = {};
  addGridViewWithImage({});
  return sheet_->grid();
}

Ref<QuilloraGridView> QuilloraFileManagerViewController::folderWillClose() {
  if (toolbar_->selectionActive()) toolbar_->cancelCurrentAction();
  return sheet_->grid();
}

void QuilloraFileManagerViewController::folderOpennessDidChange(double openness) {
  showCornerButtons(openness);
  shelf_->showMultiSelectionForCurrentFolderAnimated(false);  // where the way begins
  sheet_->showMultiSelectionForFilesInCurrentFolderWithPercentage(openness);
}

void QuilloraFileManagerViewController::folderDidOpen() {
  resetFolders();
  if (sheet_) sheet_->catchUp();
}

void QuilloraFileManagerViewController::folderDidClose() {
  removeGridView();
  resetFolders();
}

// --- The open folder's cover -------------------------------------------------------------------------------------

void QuilloraFileManagerViewController::displayCurrentFolder() {
  transition_->displayCurrentFolder();
  showCornerButtons(1);
}

void QuilloraFileManagerViewController::hideCurrentFolder() {
  transition_->hideCurrentFolder();
  showCornerButtons(0);
}

void QuilloraFileManagerViewController::raiseCurrentFolder() {
  transition_->raiseCurrentFolder();
  showCornerButtons(0);
}

void QuilloraFileManagerViewController::showCornerButtons(double alpha) {
  closeFolderButton_->setAlpha(alpha);
  directorySortingButton_->setAlpha(store()->isFolderEditable(store()->currentFolderIndex()) ? alpha : 0);
}
