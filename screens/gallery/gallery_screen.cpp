#include "screens/gallery/gallery_screen.h"

#include "kit/layout.h"
#include "screens/gallery/feedback.h"
#include "screens/gallery/gallery_hints.h"
#include "services/app.h"
#include "services/logical_screen.h"
#include "ui/help/decks/help_view.h"

namespace {
constexpr double kCornerLine = 29;                       // where the middles of the corner buttons stand
constexpr double kLookAgain = 0.05, kInfoFade = 1. / 6;  // seconds
}  // namespace

void QuilloraFileManagerViewController::loadView() {
  GalleryController::loadView();
  View* const root = &view();
  backgroundImageView_ = make<FolderBackdrop>(root->bounds());
  root->addSubview(backgroundImageView_);
  stack_ = make<FolderStack>(root->bounds());
  stack_->setAutoresizingMask(kFills);
  root->addSubview(stack_);
  setupToolbar();
  transition_ = make<FolderTransition>(stack_);
  transition_->delegate = this;
  shelf_ = make<FolderShelf>(*this, stack_, transition_, toolbar_);
  shelf_->displayedFolderDidChange.connect(this, "backdrop", [this] { updateBackdrop(); });
  shelf_->coverIsTurned.connect(this, "info", [this](bool turned) {
    animate({.seconds = kInfoFade}, [&] { infoButton_->setAlpha(turned ? 0 : 1); });
  });
  setupCornerButtons();
  logicalScreen().changed.connect(this, "cover", [this] { transition_->screenDidChange(); });
}

// All that stands on it goes along.
void QuilloraFileManagerViewController::needsViewUnload() {
  logicalScreen().changed.disconnect(this);
  toolbar_->removeFromParent();
  toolbar_ = nullptr;
  shelf_ = nullptr;
  transition_ = nullptr;
  stack_ = nullptr;
  backgroundImageView_ = nullptr;
  envelope_ = nullptr;
  closeFolderButton_ = directorySortingButton_ = infoButton_ = nullptr;
  GalleryController::needsViewUnload();
}

void QuilloraFileManagerViewController::setupCornerButtons() {
  // It does what a tap on the strip does, which nobody would guess.
  closeFolderButton_ = makePillButton(tr("Folders"));
  closeFolderButton_->setImage(imageNamed("fm.bt.back"));
  closeFolderButton_->contentInsets = {10, 0, 20, 0};
  const auto fit = [&pill = *closeFolderButton_] {
    const double width = std::ceil(pill.sizeThatFits({1000, pill.height()}).width());
    pill.setFrame({10, kCornerLine - pill.height() / 2, width, pill.height()});
  };
  fit();
  app().bundle.languageChanged.connect(closeFolderButton_.get(), "fit", fit);
  closeFolderButton_->on(Control::UpInside, this, "close", [this] { transition_->tapOnCurrentFolder(); });
  view().addSubview(closeFolderButton_);

  directorySortingButton_ = makeDiscButton("fm.bt.sort");
  directorySortingButton_->setName("gallery.sort");
  directorySortingButton_->setCenter({view().width() - 83, kCornerLine});
  directorySortingButton_->on(Control::UpInside, this, "sort", [this] { toggleFolderSortingOrder(); });
  view().addSubview(directorySortingButton_);

  infoButton_ = makeDiscButton("fm.bt.info");
  infoButton_->setName("gallery.info");
  infoButton_->setCenter({view().width() - 33, kCornerLine});
  for (const auto& button : {directorySortingButton_, infoButton_}) button->setAutoresizingMask(FlexibleLeft);
  infoButton_->on(Control::UpInside, this, "info", [] { galleryHost()->info(); });
  view().addSubview(infoButton_);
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
  followFolders([this] { resetFolders(); });
  // Whoever comes from the canvas comes to drawings.
  if (!stackSlots(*store()).contains(slotForFolder(*store(), store()->currentFolderIndex())) ||
      store()->folderAtIndex(store()->currentFolderIndex()))
    store()->selectFolderAtIndex(0);
  addGridViewWithImage(drawing);
  transition_->createCurrentFolder(open_);
  folderOpennessDidChange(1);

  if (animated && !drawing.isNull() && sheet_) shrinkFrom(canvasFrame);  // there is none where no folder can be made
  fileManagerSave();
  loop().after(kShrink, this, "help", [this] { showHelpStack(); });  // when the drawings lie in their places
}

void QuilloraFileManagerViewController::showHelpStack() {
  if (!sheet_ || !transition_->isOpen() || sheet_->isBusy() || toolbar_->selectionActive() ||
      !store()->isFolderEditable(store()->currentFolderIndex()))
    return;
  gallery_hints::showHelpStack(
      {.gallery = view(),
       .tile = hasTile(store()->currentFolderKind()) ? sheet_->grid()->elementAtIndex(0) : nullptr,
       .cover = transition_->currentFolder(),
       .hasDrawings = sheet_->grid()->numberOfElements() > 1});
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

// --- News of the store and the device ----------------------------------------------------------------------------

// Not while a folder opens or closes, or a drawing opens: news waits for the end of that.
bool QuilloraFileManagerViewController::shouldReload() const {
  return !transition_->isMoving() && !(open_ && open_->isOpeningDrawing());
}

// Behind an open folder there is no stack to bring in line.
void QuilloraFileManagerViewController::resetFolders() {
  if (!isOnScreen()) return;
  if (!shouldReload()) return loop().after(kLookAgain, this, "folders", [this] { resetFolders(); });
  if (transition_->isClosed()) return shelf_->resetFolders();
  if (slotForFolder(*store(), store()->currentFolderIndex()) == openFolder_) return;
  if (sheet_) sheet_->actions().cancelChangeFolder();
  transition_->closeCurrentFolderAnimated(false);  // it is gone
}

void QuilloraFileManagerViewController::infoViewControllerDidDismiss() {
  const StackSlot current = slotForFolder(*store(), store()->currentFolderIndex());
  if (!isFolderOpen() && !stackSlots(*store()).contains(current)) store()->selectFolderAtIndex(0);  // the hidden Trash
  resetFolders();
}

bool QuilloraFileManagerViewController::canDisplayColoringBookPreference() {
  return (isOnScreen() && !isFolderOpen()) || GalleryController::canDisplayColoringBookPreference();
}

void QuilloraFileManagerViewController::hideDebugUI(bool hides) {
  if (std::exchange(hidesDebugUI_, hides) != hides) galleryHost()->hideDebug();
}

void QuilloraFileManagerViewController::updateFolderVisual(const QString& path) {
  if (!isOnScreen()) return;
  if (!shouldReload() || (open_ && open_->isBusy()))
    loop().after(kLookAgain, this, nullptr, [this, path] { updateFolderVisual(path); });
  else if (!isFolderOpen())
    shelf_->updateFolderVisual(path);
  else if (path == openFolder_.key)
    transition_->createCurrentFolder(open_);
}

void QuilloraFileManagerViewController::didReceiveMemoryWarning() {
  GalleryController::didReceiveMemoryWarning();
  if (open_) open_->didReceiveMemoryWarning();
}

void QuilloraFileManagerViewController::updateBackdrop() {
  const auto folder = shelf_->displayedFolder();
  if (const auto record = folder ? store()->folderAtIndex(*folder) : nullptr)
    return backgroundImageView_->show(record->backgroundImageName(), record->backgroundImage());
  const FolderRules& rules = rulesOf(folder ? store()->folderKind(*folder) : FolderKind::None);
  const char* const name = isFolderOpen() ? rules.openBackdrop : rules.backdrop;
  backgroundImageView_->show(name ? app().bundle.path(name) : QString());
}

// --- Opening and closing a folder --------------------------------------------------------------------------------

void QuilloraFileManagerViewController::fillStack() {
  store()->refreshFolders();  // not every disk tells of its changes
  shelf_->showCurrentFolder();
}

Ref<OpenFolder> QuilloraFileManagerViewController::folderWillOpen() {
  const auto folder = shelf_->shownFolder();
  if (!folder) return {};
  if (*folder < 0 && store()->numberOfDrawingsInFolder(*folder) == 0) {
    say(tr("Trash Folder"), tr("Your trash folder is empty !"));
    return {};
  }
  store()->selectFolderAtIndex(*folder);
  gallery_hints::stackWillChange(false);
  savedGridContentOffset_ = {};
  addGridViewWithImage({});
  updateBackdrop();
  return open_;
}

void QuilloraFileManagerViewController::folderWillClose() {
  gallery_hints::folderWillClose();
  if (toolbar_->selectionActive()) toolbar_->cancelCurrentAction();
}

void QuilloraFileManagerViewController::folderOpennessDidChange(double openness) {
  showCornerButtons(openness);
  infoButton_->setAlpha(open_->hasOwnCloseButton() ? 1 - openness : 1);
  shelf_->setOpenness(openness);
  shelf_->showMultiSelectionForCurrentFolderAnimated(false);  // where the way begins
  toolbar_->showActionTypesWithPercentage(open_->toolbarActions(), openness);
}

void QuilloraFileManagerViewController::folderDidOpen() { resetFolders(); }

void QuilloraFileManagerViewController::folderWasPinchedOpen() {
  if (store()->currentFolderKind() == FolderKind::ColoringBook) offerHelpDeck("help.coloringbook");
}

void QuilloraFileManagerViewController::folderDidClose() {
  removeGridView();
  infoButton_->setAlpha(1);
  updateBackdrop();
  resetFolders();
  if (auto* cover = dynamic_cast<CoverView*>(stack_->coverAt(stack_->currentFolderViewIndex()).get()))
    gallery_hints::showFolderTitleHelp(*cover, *stack_);
  shelf_->folderDidClose();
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
  closeFolderButton_->setAlpha(open_ && open_->hasOwnCloseButton() ? 0 : alpha);
  infoButton_->setAlpha(closeFolderButton_->alpha());
  directorySortingButton_->setAlpha(store()->isFolderEditable(store()->currentFolderIndex()) ? alpha : 0);
}
