#include "ui/gallery/gallery_screen.h"

#include <cmath>

#include "services/app.h"
#include "ui/gallery/feedback.h"
#include "ui/gallery/folder_picker.h"

namespace {
constexpr double kShadow = 40;                                     // how far a cover's reaches
constexpr double kAway = 300;                                      // how far the neighbours of an opening folder go
constexpr double kPanWay = 800;                                    // of a finger that closes a folder
constexpr double kShrink = 0.3, kSaveAfter = 0.1, kOpening = 0.4;  // seconds
constexpr double kFrame = 1 / 60.0, kFinished = 0.9;               // a folder let go so far closed closes
const char* const kVisualChanged = "QuilloraDrawingsFolderVisualDidChangeNotification";

QPointF stripCentre(QRectF screen) {
  return {screen.width() + CoverView::kSize.width() / 2 - kCoverStrip, screen.height() / 2 - 1};
}
}  // namespace

QuilloraFileManagerViewController::QuilloraFileManagerViewController() : toolbar_(make<Bar>()) {
  toolbar_->delegate = this;
  toolbar_->twoStepsActionEnabled = true;
  app().notices.observe(kCommonFileManagerRefreshNotification, this, "refresh",
                        [this](const Notice&) { refreshFolderDisplay(); });
  app().notices.observe(kVisualChanged, this, "cover", [this](const Notice& notice) {
    for (int slot = 0; isOnScreen() && slot < stack_->places().size(); ++slot)
      if (const int folder = stack_->places()[slot].folder;
          folder >= 0 && store()->folderPath(folder) == notice.object.toString())
        stack_->reloadCover(slot);
  });
  app().memoryLow.connect(this, "memory", [this] { didReceiveMemoryWarning(); });
}

QuilloraFileManagerViewController::~QuilloraFileManagerViewController() { app().notices.forget(this); }

void QuilloraFileManagerViewController::loadView() {
  auto root = make<View>(QRectF({}, app().device.screen));
  root->setBackgroundColor(app().bundle.color("r_background"));
  root->setClipsToBounds(true);
  stack_ = make<FolderStack>(root->bounds());
  stack_->stackDelegate = this;
  stack_->hasSettings = true;
  root->addSubview(stack_);
  addChild(toolbar_);
  root->addSubview(toolbar_->viewRef());
  directorySortingButton_ = make<DrawingPimmButton>(QRectF(root->width() - 58, 8, 50, 50));
  directorySortingButton_->setAddCircle(true);
  directorySortingButton_->setImage(imageNamed("fm.bt.sort"));
  directorySortingButton_->on(Control::UpInside, this, "sort", [this] { toggleFolderSortingOrder(); });
  root->addSubview(directorySortingButton_);
  setView(root);
}

void QuilloraFileManagerViewController::waitForFileManager(std::function<void()> call) {
  store()->whenReady([self = Weak<QuilloraFileManagerViewController>(this), call = std::move(call)] {
    if (self) call();
  });
}

// --- Coming from the canvas, and going back ----------------------------------------------------------------------

void QuilloraFileManagerViewController::launchFileManagerWithImage(const Image& drawing, QRectF canvasFrame,
                                                                   bool animated) {
  view();
  store()->foldersChanged.connect(this, "folders", [this] {  // later: the gallery's own changes have their motion
    loop().after(0, this, "folders", [this] { resetFolders(); });
  });
  store()->refreshFolders();
  stack_->setHidden(true);
  rebuildStack();
  createCurrentFolder(stack_->shownSlot());
  addGridViewWithImage(drawing);
  goal_ = 1;
  openCurrentFolderWithPercent(1);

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
  sheet_->shrinkFrom(canvasFrame, currentFolder_->frame(), kShrink);
  animate({}, [this] { displayCurrentFolder(); });
}

void QuilloraFileManagerViewController::cleanAndClose() {
  loop().cancel(this, "openness");
  if (toolbar_->selectionActive()) toolbar_->cancelCurrentAction();
  if (auto picker = std::exchange(folderPicker_, nullptr)) {
    picker->view().removeFromSuperview();
    picker->removeFromParent();
    toolbar_->view().setAlpha(1);
  }
  if (sheet_) savedGridContentOffset_ = sheet_->grid()->contentOffset();
  removeGridView();
  if (currentFolder_) std::exchange(currentFolder_, nullptr)->removeFromSuperview();
  stack_->setPlaces({}, 0);
  view().setUserInteractionEnabled(true);
  view().removeFromSuperview();
  galleryHost()->closeFileManager();
}

void QuilloraFileManagerViewController::resetFolders() {
  if (!isOnScreen() || (sheet_ && sheet_->selected())) return;
  const bool same = places() == stack_->places();
  if (!isFolderOpen()) return same ? void() : rebuildStack();
  const bool stays = store()->currentFolderPath() == openPath_;
  if (same && stays) return;
  sheet_->cancelChangeFolder();
  currentFolder_->removeFromSuperview();
  rebuildStack();
  createCurrentFolder(stack_->shownSlot());
  openCurrentFolderWithPercent(openness_);
  if (!stays) closeCurrentFolderAnimated(false);
}

void QuilloraFileManagerViewController::didReceiveMemoryWarning() {
  if (sheet_) sheet_->didReceiveMemoryWarning();
}

// --- Opening and closing a folder --------------------------------------------------------------------------------

void QuilloraFileManagerViewController::createCurrentFolder(int slot) {
  openSlot_ = slot;
  openPath_ = store()->currentFolderPath();
  currentFolder_ = stack_->takeCover(slot);
  view().insertSubviewBelowSubview(currentFolder_, &toolbar_->view());
  currentFolderPanGesture_ = make<Pan>();
  currentFolderPanGesture_->on(this, "pan",
                               [this](Gesture& gesture) { panOnCurrentFolder(static_cast<Pan&>(gesture)); });
  currentFolder_->addGestureRecognizer(currentFolderPanGesture_);
}

void QuilloraFileManagerViewController::displayCurrentFolder() {
  currentFolder_->setCenter(stripCentre(view().bounds()));
  directorySortingButton_->setAlpha(store()->isFolderEditable(store()->currentFolderIndex()) ? 1 : 0);
}

void QuilloraFileManagerViewController::hideCurrentFolder() {
  currentFolder_->setCenter(stripCentre(view().bounds()) + QPointF(kCoverStrip + kShadow, 0));
  directorySortingButton_->setAlpha(0);
}

void QuilloraFileManagerViewController::raiseCurrentFolder() {
  currentFolder_->setCenter(stripCentre(view().bounds()) - QPointF(0, view().height()));
  directorySortingButton_->setAlpha(0);
}

// False: there is nothing to open.
bool QuilloraFileManagerViewController::selectFolder(int slot) {
  store()->selectFolderAtIndex(stack_->places()[slot].folder);
  if (currentFolderIsTrash() && store()->numberOfDrawings() == 0) {
    say(tr("Trash Folder"), tr("Your trash folder is empty !"));
    return false;
  }
  stack_->setScrollEnabled(false);
  createCurrentFolder(slot);
  savedGridContentOffset_ = {};
  addGridViewWithImage({});
  openCurrentFolderWithPercent(0);
  return true;
}

// 0: the stack, with the cover in its place. 1: the drawings, with the cover as a strip at the right edge.
void QuilloraFileManagerViewController::openCurrentFolderWithPercent(double openness) {
  const double a = openness_ = std::clamp(openness, 0.0, 1.0);
  const QPointF inStack = stack_->centreOf(openSlot_) - stack_->contentOffset();
  const QPointF strip = stripCentre(view().bounds());
  const double scale = FolderStack::kCentred + (1 - FolderStack::kCentred) * a;
  setFolder(*currentFolder_, scale);
  currentFolder_->setCenter(inStack * (1 - a) + strip * a);
  stack_->setHidden(a == 1);
  if (a < 1) stack_->spreadAround(openSlot_, kAway * std::min(3 * a, 1.0));
  sheet_->grid()->gather(1 - a);  // behind the cover
  directorySortingButton_->setAlpha(store()->isFolderEditable(store()->currentFolderIndex()) ? a : 0);
  toolbar_->showActionTypesWithPercentage(multiSelectionActionsForFolder(openSlot_),
                                          sheet_->multiSelectionActionsForFilesInCurrentFolder(), a);
}

void QuilloraFileManagerViewController::moveCurrentFolder(double target, bool animated) {
  if (!isFolderOpen() || sheet_->selected()) return;
  if (toolbar_->selectionActive()) toolbar_->cancelCurrentAction();
  goal_ = target;
  const double start = openness_, began = loop().now(), duration = animated ? kOpening * std::abs(target - start) : 0;
  auto frame = [=, this] {
    const double t = duration > 0 ? std::min(1.0, (loop().now() - began) / duration) : 1;
    openCurrentFolderWithPercent(start + (target - start) * t * t * (3 - 2 * t));
    if (t < 1) return;
    loop().cancel(this, "openness");
    target == 1 ? openCurrentFolderComplete() : closeCurrentFolderComplete();
  };
  loop().every(kFrame, this, "openness", frame);
  if (duration == 0) frame();
}

void QuilloraFileManagerViewController::openCurrentFolderComplete() { sheet_->catchUp(); }

void QuilloraFileManagerViewController::closeCurrentFolderComplete() {
  removeGridView();
  currentFolder_->removeGestureRecognizer(std::exchange(currentFolderPanGesture_, nullptr).get());
  currentFolder_ = nullptr;
  stack_->giveCoverBack(openSlot_);
  stack_->setScrollEnabled(true);
}

// --- Fingers on covers -------------------------------------------------------------------------------------------

void QuilloraFileManagerViewController::tapOnAFolder(int slot) {
  if (isFolderOpen()) return tapOnCurrentFolder();
  if (stack_->places()[slot].kind == StackSlot::NewFolder) return createNewFolder();
  if (selectFolder(slot)) openCurrentFolderAnimated();
}

void QuilloraFileManagerViewController::tapOnCurrentFolder() {
  if (sheet_->isBusy()) return;
  // A tap on a moving cover ends the movement at once.
  openness_ == goal_ ? closeCurrentFolderAnimated() : moveCurrentFolder(goal_, false);
}

void QuilloraFileManagerViewController::panOnCurrentFolder(Pan& pan) {
  if (!isFolderOpen() || sheet_->isBusy()) return;
  switch (pan.state()) {
    case Gesture::Began:
      loop().cancel(this, "openness");
      if (toolbar_->selectionActive()) toolbar_->cancelCurrentAction();
      grabbed_ = openness_;
      return;
    case Gesture::Changed:
      return openCurrentFolderWithPercent(grabbed_ + pan.translationInView(&view()).x() / kPanWay);
    default:
      const bool closes = openness_ < 1 - kFinished || pan.velocityInView(&view()).x() < 0;
      closes ? closeCurrentFolderAnimated() : openCurrentFolderAnimated();
  }
}

void QuilloraFileManagerViewController::folderPinchRecognized(int slot, Pinch& pinch) {
  if (pinch.state() == Gesture::Began) {
    if (isFolderOpen() || !selectFolder(slot)) return;
    grabbed_ = 0;
  } else if (!isFolderOpen() || grabbed_ > 0) {
    return;
  } else if (pinch.state() == Gesture::Changed) {
    openCurrentFolderWithPercent((pinch.scale() - 1) / 4);
  } else {
    pinch.velocity() < 0 ? closeCurrentFolderAnimated() : openCurrentFolderAnimated();
  }
}
