#include "ui/gallery/gallery_screen.h"

#include <cmath>

#include "document/quillora_document.h"
#include "kit/alert.h"
#include "services/app.h"
#include "services/info_settings.h"
#include "ui/gallery/folder_move.h"
#include "ui/gallery/folder_picker.h"

namespace {
constexpr double kStrip = 120;                                     // of the open folder's cover, at the right edge
constexpr double kAway = 300;                                      // how far the neighbours of an opening folder go
constexpr double kPanWay = 800;                                    // of a finger that closes a folder
constexpr double kShrink = 0.3, kSaveAfter = 0.1, kOpening = 0.4;  // seconds
constexpr double kFrame = 1 / 60.0, kFinished = 0.9;               // a folder let go so far closed closes
const char* const kVisualChanged = "QuilloraDrawingsFolderVisualDidChangeNotification";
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

void QuilloraFileManagerViewController::playAudio(const char* sound, const char* extension) const {
  if (QuilloraInfoSettings::shared().playAudio) app().sounds->play(sound, extension);
}

void QuilloraFileManagerViewController::say(const QString& title, const QString& text) const {
  auto alert = make<Alert>(title, text);
  alert->button(tr("OK"));
  alert->show();
}

// --- Coming from the canvas, and going back ----------------------------------------------------------------------

void QuilloraFileManagerViewController::launchFileManagerWithImage(const Image& drawing, QRectF canvasFrame,
                                                                   bool animated) {
  view();
  selected_ = refreshLater_ = false;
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

// The drawing goes from the canvas to its place, the others come from under the cover.
void QuilloraFileManagerViewController::shrinkFrom(QRectF canvasFrame) {
  const int element = grid_->indexOfKey(QuilloraDocument::currentDocument()->fileURL());
  const QPointF strip = currentFolder_->center();
  {
    NoAnimation none;
    currentFolder_->setCenter(strip + QPointF(kStrip + 40, 0));
  }
  animate({}, [&] { currentFolder_->setCenter(strip); });
  const QRectF cover = grid_->convertRectFromView(currentFolder_->frame().translated(kStrip, 0), &view());
  grid_->animateAllElementsFromRect(0.25, 0, {element}, cover, {});
  grid_->animateElementAtIndex(element, grid_->convertRectFromView(canvasFrame, &view()), kShrink);
}

void QuilloraFileManagerViewController::cleanAndClose() {
  loop().cancel(this, "openness");
  if (toolbar_->selectionActive()) toolbar_->cancelCurrentAction();
  move_ = nullptr;
  if (auto picker = std::exchange(folderPicker_, nullptr)) {
    picker->view().removeFromSuperview();
    picker->removeFromParent();
    toolbar_->view().setAlpha(1);
  }
  if (grid_) std::exchange(grid_, nullptr)->removeFromSuperview();
  if (currentFolder_) std::exchange(currentFolder_, nullptr)->removeFromSuperview();
  stack_->setPlaces({}, 0);
  view().setUserInteractionEnabled(true);
  view().removeFromSuperview();
  galleryHost()->closeFileManager();
}

void QuilloraFileManagerViewController::resetFolders() {
  if (!isOnScreen() || selected_) return;
  const bool same = places() == stack_->places();
  if (!isFolderOpen()) return same ? void() : rebuildStack();
  const bool stays = store()->currentFolderPath() == openPath_;
  if (same && stays) return;
  if (move_) move_->cancel();
  currentFolder_->removeFromSuperview();
  rebuildStack();
  createCurrentFolder(stack_->shownSlot());
  openCurrentFolderWithPercent(openness_);
  if (!stays) closeCurrentFolderAnimated(false);
}

// Drawings that are carried around are seen though their places may not be.
void QuilloraFileManagerViewController::didReceiveMemoryWarning() {
  if (grid_ && !move_ && grid_->selectionIndex() < 0) grid_->unloadHiddenViews(grid_->bounds());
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
  const QPointF strip(view().width() + CoverView::kSize.width() / 2 - kStrip, view().height() / 2 - 1);
  const double scale = FolderStack::kCentred + (1 - FolderStack::kCentred) * a;
  setFolder(*currentFolder_, scale);
  currentFolder_->setCenter(inStack * (1 - a) + strip * a);
  stack_->setHidden(a == 1);
  if (a < 1) stack_->spreadAround(openSlot_, kAway * std::min(3 * a, 1.0));
  grid_->gather(1 - a);  // behind the cover
  directorySortingButton_->setAlpha(hasTile() ? a : 0);
  toolbar_->showActionTypesWithPercentage(multiSelectionActionsForFolder(openSlot_),
                                          multiSelectionActionsForFilesInCurrentFolder(), a);
}

void QuilloraFileManagerViewController::moveCurrentFolder(double target, bool animated) {
  if (!isFolderOpen() || selected_) return;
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

void QuilloraFileManagerViewController::openCurrentFolderComplete() {
  if (refreshLater_) refreshFolderDisplay();
}

void QuilloraFileManagerViewController::closeCurrentFolderComplete() {
  std::exchange(grid_, nullptr)->removeFromSuperview();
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
  if (selected_ || move_ || grid_->selectionIndex() >= 0) return;
  // A tap on a moving cover ends the movement at once.
  openness_ == goal_ ? closeCurrentFolderAnimated() : moveCurrentFolder(goal_, false);
}

void QuilloraFileManagerViewController::panOnCurrentFolder(Pan& pan) {
  if (!isFolderOpen() || grid_->selectionIndex() >= 0 || selected_ || move_) return;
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
