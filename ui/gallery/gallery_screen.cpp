#include "ui/gallery/gallery_screen.h"

#include <cmath>

#include "document/current_paper.h"
#include "document/folder_names.h"
#include "document/quillora_document.h"
#include "kit/alert.h"
#include "services/app.h"
#include "services/info_settings.h"
#include "ui/canvas/quillora_view.h"
#include "ui/gallery/folder_move.h"
#include "ui/gallery/page_image.h"

namespace {
constexpr double kStrip = 120;  // of the open folder's cover, at the right edge
constexpr double kAway = 300;   // how far the neighbours of an opening folder go
constexpr double kThumbRow = 230;
const QSizeF kCover = CoverView::kSize;

void play(const char* name, const char* type) {
  if (QuilloraInfoSettings::shared().playAudio) app().sounds->play(name, type);
}

QString packageOf(const DrawingEntry& entry) {
  const QString inside = "/QuickLook/Thumbnail.png";
  return entry.path.endsWith(inside) ? entry.path.chopped(inside.size()) : entry.path;
}

void say(const QString& title, const QString& text) {
  auto alert = make<Alert>(tr(title), tr(text));
  alert->button(tr("OK"));
  alert->show();
}
}  // namespace

QuilloraFileManagerViewController::QuilloraFileManagerViewController()
    : toolbar_(make<QuilloraDeskToolbarController>()) {
  toolbar_->delegate = this;
  toolbar_->twoStepsActionEnabled = true;
  app().notices.observe(kCommonFileManagerRefreshNotification, this, "refresh",
                        [this](const Notice&) { refreshFolderDisplay(); });
}

QuilloraFileManagerViewController::~QuilloraFileManagerViewController() { app().notices.forget(this); }

void QuilloraFileManagerViewController::loadView() {
  auto root = make<View>(QRectF({}, app().device.screen));
  root->setBackgroundColor(app().bundle.color("r_background"));
  root->setClipsToBounds(true);
  stack_ = make<FolderStack>(root->bounds());
  stack_->stackDelegate = this;
  root->addSubview(stack_);
  addChild(toolbar_);
  root->addSubview(toolbar_->viewRef());
  sortButton_ = make<DrawingPimmButton>(QRectF(root->width() - 58, 8, 50, 50));
  sortButton_->setAddCircle(true);
  sortButton_->setImage(imageNamed("fm.bt.sort"));
  sortButton_->on(Control::UpInside, this, "sort", [this] { sortBy(); });
  root->addSubview(sortButton_);
  setView(root);
}

QuilloraFileManagerViewController::FolderKind QuilloraFileManagerViewController::currentKind() const {
  const int folder = store()->currentFolderIndex();
  return folder < 0                          ? FolderKind::Trash
         : store()->isFolderEditable(folder) ? FolderKind::Ordinary
                                             : FolderKind::ColoringBook;
}

// --- Coming from the canvas, and going back ----------------------------------------------------------------------

void QuilloraFileManagerViewController::launchFileManagerWithImage(const Image& drawing, QRectF canvasFrame,
                                                                   bool animated) {
  view();
  selected_ = false;
  store()->refreshFolders();
  rebuildStack();
  openSlot_ = stack_->slotOfFolder(store()->currentFolderIndex());
  stack_->showSlot(openSlot_, false);
  cover_ = stack_->takeCover(openSlot_);
  view().insertSubviewBelowSubview(cover_, &toolbar_->view());
  addGridView(drawing);
  setOpenness(1);
  opened();

  if (animated && !drawing.isNull()) {
    const int element = std::max(0, grid_->indexOfPath(QuilloraDocument::currentDocument()->fileURL()));
    grid_->animateElementFrom(element, grid_->convertRectFromView(canvasFrame, &view()), 0.3);
    const QPointF strip = cover_->center();
    {
      NoAnimation none;
      cover_->setCenter(strip + QPointF(kStrip + 40, 0));
    }
    animate({.seconds = 0.25}, [&] { cover_->setCenter(strip); });
  }
  if (!std::exchange(galleryHost()->galleryEntrySavePending, false)) return;
  loop().after(0.1, this, "save", [this] {
    store()->saveWithSynchronization(true, [self = Weak<QuilloraFileManagerViewController>(this)](bool) {
      if (self) self->refreshFolderDisplay();
    });
  });
}

void QuilloraFileManagerViewController::cleanAndClose() {
  loop().cancel(this, "openness");
  scrub_.reset();
  move_ = nullptr;
  if (toolbar_->selectionActive()) toolbar_->cancelCurrentAction();
  if (grid_) std::exchange(grid_, nullptr)->removeFromSuperview();
  if (cover_) std::exchange(cover_, nullptr)->removeFromSuperview();
  stack_->setPlaces({}, 0);
  view().removeFromSuperview();
  galleryHost()->closeFileManager();
}

void QuilloraFileManagerViewController::resetFolders() {
  if (!isOnScreen()) return;
  if (isFolderOpen())
    refreshFolderDisplay();
  else
    rebuildStack();
}

// --- The stack ---------------------------------------------------------------------------------------------------

QList<StackSlot> QuilloraFileManagerViewController::places() const {
  QList<StackSlot> places;
  if (!app().defaults.boolForKey("QuilloraInfoDisplayTrashFolder")) places << StackSlot{StackSlot::Trash, -1};
  places << StackSlot{StackSlot::NewFolder};
  for (int folder = 0; folder < store()->numberOfFolders(); ++folder) {
    const bool drawings =
        store()->isFolderEditable(folder) && !store()->isInspiredFolder(folder) && !store()->isActivitiesFolder(folder);
    if (drawings || store()->isColoringBook(folder)) places << StackSlot{StackSlot::Folder, folder};
  }
  return places;
}

void QuilloraFileManagerViewController::rebuildStack() {
  const QList<StackSlot> all = places();
  int shown = 0;
  for (int slot = 0; slot < all.size(); ++slot)
    if (all[slot].kind != StackSlot::NewFolder && all[slot].folder == store()->currentFolderIndex()) shown = slot;
  stack_->setPlaces(all, shown);
}

FolderCover QuilloraFileManagerViewController::folderStackCover(FolderStack&, const StackSlot& slot) {
  return store()->coverForFolderAtIndex(slot.folder);
}

void QuilloraFileManagerViewController::folderStackDidShow(FolderStack&, int slot) {
  if (!isFolderOpen() && slot < stack_->places().size())
    toolbar_->showActionTypesAnimated(actionsForFolder(stack_->places()[slot]), true);
}

void QuilloraFileManagerViewController::folderStackDidTap(FolderStack&, int slot) {
  if (isFolderOpen()) return;
  if (stack_->places()[slot].kind == StackSlot::NewFolder) return createNewFolder();
  if (!beginOpening(slot)) return;
  const double scale = std::max(view().height() * kThumbRow / 768 / parameters().rowHeight, FolderStack::kCentred);
  grid_->spreadFrom(grid_->convertPointFromView(view().bounds().center(), &view()), scale, 0.25);
  moveOpenness(1, 0.4);
}

void QuilloraFileManagerViewController::folderStackDidTapTitle(FolderStack&, int slot) {
  play("clic03", "aiff");
  const int folder = stack_->places()[slot].folder;
  auto alert = make<Alert>(tr("Folder's title"), tr("Enter new title"));
  alert->field(tr("Title"), false, store()->folderTitleAtIndex(folder));
  alert->button(tr("Cancel"), Alert::CancelButton);
  alert->button(tr("OK"), Alert::Normal, [this, slot, folder, alert = alert.get()] {
    const QString title = alert->fieldText().trimmed();
    if (auto problem = folderTitleProblem(title)) return say("Folder's title", *problem);
    store()->setFolderTitle(title, folder);
    store()->whenReady([self = Weak<QuilloraFileManagerViewController>(this), slot] {
      if (self && !self->isFolderOpen()) self->stack_->reloadCover(slot);
    });
  });
  alert->show();
}

void QuilloraFileManagerViewController::createNewFolder() {
  const int look = int(app().random() % 12);
  const bool made = look >= 4 ? store()->createFolderWithTitleBackgroundPatternIndex("Quillora", 1, look - 3)
                              : store()->createFolderWithTitleBackgroundColorIndex("Quillora", 1, look + 1);
  if (!made) return say("New folder", "The folder couldn't be made. Is there room on the disk?");
  const QList<StackSlot> all = places();
  const int slot = int(std::find(all.begin(), all.end(), StackSlot{StackSlot::Folder, 0}) - all.begin());
  stack_->setPlaces(all, std::max(0, slot - 1));
  if (auto cover = stack_->coverAt(slot)) {
    {
      NoAnimation none;
      cover->setTransform(QTransform::fromScale(0.01, 0.01));
    }
    animate({.seconds = 0.3},
            [&] { cover->setTransform(QTransform::fromScale(FolderStack::kAtRest, FolderStack::kAtRest)); });
  }
  stack_->showSlot(slot, true);
}

void QuilloraFileManagerViewController::askToDeleteFolder(int slot) {
  const StackSlot place = stack_->places().value(slot);
  if (place.kind == StackSlot::NewFolder) return;
  const bool trash = place.kind == StackSlot::Trash;
  if (!trash && !store()->isFolderEditable(place.folder)) return;
  if (!trash && !store()->isFolderProprietaryAtIndex(place.folder))
    return say("Delete", "This folder was made on another device and can only be deleted there.");
  if (!trash && store()->numberOfUserFolders() < 2) return say("Delete", "This is your last folder. One has to stay.");

  auto alert = trash ? make<Alert>(tr("Empty the Trash"), tr("The drawings in it are gone for good."))
                     : make<Alert>(tr("Delete this folder?"), tr("Its drawings go to the Trash."));
  alert->button(tr("Cancel"), Alert::CancelButton);
  alert->button(tr(trash ? "Empty" : "Delete"), Alert::Destructive, [this, place, trash] {
    play("Paper.trash.s", "aif");
    auto done = [self = Weak<QuilloraFileManagerViewController>(this)](bool) {
      if (self && !self->isFolderOpen()) self->rebuildStack();
    };
    trash ? store()->emptyTrashFolder(done) : store()->deleteFolderAtIndex(place.folder, done);
  });
  alert->show();
}

// --- Opening and closing a folder --------------------------------------------------------------------------------

bool QuilloraFileManagerViewController::beginOpening(int slot) {
  const StackSlot place = stack_->places()[slot];
  store()->selectFolderAtIndex(place.folder);
  if (place.kind == StackSlot::Trash && store()->numberOfDrawings() == 0) {
    say("Trash Folder", "Your trash folder is empty !");
    return false;
  }
  openSlot_ = slot;
  stack_->setScrollEnabled(false);
  cover_ = stack_->takeCover(slot);
  view().insertSubviewBelowSubview(cover_, &toolbar_->view());
  addGridView({});
  setOpenness(0);
  return true;
}

void QuilloraFileManagerViewController::beginClosing() {
  if (toolbar_->selectionActive()) toolbar_->cancelCurrentAction();
  const double scale = std::max(view().height() * kThumbRow / 768 / parameters().rowHeight, FolderStack::kCentred);
  scrub_ = grid_->scrubbedGathering(grid_->convertPointFromView(view().bounds().center(), &view()), scale);
  stack_->setHidden(false);
}

// 0: the stack, with the cover in its place. 1: the drawings, with the cover as a strip at the right edge.
void QuilloraFileManagerViewController::setOpenness(double openness) {
  openness_ = std::clamp(openness, 0.0, 1.0);
  const double a = openness_;
  const QPointF there = stack_->centreOf(openSlot_) - stack_->contentOffset();
  const QPointF strip(view().width() + kCover.width() / 2 - kStrip, view().height() / 2 - 1);
  const double scale = FolderStack::kCentred + (1 - FolderStack::kCentred) * a;
  cover_->setTransform(QTransform::fromScale(scale, scale));
  cover_->setCenter(there * (1 - a) + strip * a);
  stack_->spreadAround(openSlot_, kAway * std::min(4 * a, 1.0) + std::max(0.0, a - 0.25) * 600);
  sortButton_->setAlpha(a);
  const int files = actionsForFiles(), folder = actionsForFolder(stack_->places().value(openSlot_));
  toolbar_->showActionTypesWithPercentage(a > 0.5 ? files : folder, std::abs(2 * a - 1));
}

void QuilloraFileManagerViewController::moveOpenness(double target, double seconds) {
  if (!isFolderOpen()) return;
  if (target == 0 && !scrub_) beginClosing();
  const double start = openness_, began = loop().now();
  const double duration = std::max(0.01, seconds * std::abs(target - start));
  loop().every(1 / 60.0, this, "openness", [=, this] {
    const double t = std::min(1.0, (loop().now() - began) / duration);
    setOpenness(start + (target - start) * t * t * (3 - 2 * t));
    if (scrub_) scrub_->setPercent(1 - openness_);
    if (t < 1) return;
    loop().cancel(this, "openness");
    target == 1 ? opened() : closed();
  });
}

void QuilloraFileManagerViewController::opened() {
  if (auto scrub = std::exchange(scrub_, nullptr)) scrub->revert();
  stack_->setHidden(true);
  toolbar_->showActionTypesAnimated(actionsForFiles(), false);
  addCoverGestures();
}

void QuilloraFileManagerViewController::closed() {
  scrub_.reset();
  std::exchange(grid_, nullptr)->removeFromSuperview();
  coverPan_ = nullptr;
  std::exchange(cover_, nullptr)->removeFromSuperview();
  stack_->setHidden(false);
  stack_->setScrollEnabled(true);
  rebuildStack();  // the cover may show a drawing that has changed
  toolbar_->showActionTypesAnimated(actionsForFolder(stack_->places().value(stack_->shownSlot())), false);
}

void QuilloraFileManagerViewController::addCoverGestures() {
  const auto old = cover_->gestureRecognizers();
  for (auto& gesture : old) cover_->removeGestureRecognizer(gesture.get());
  auto tap = make<Tap>();
  tap->on(this, "close", [this](Gesture&) {
    if (grid_ && grid_->selectionIndex() < 0 && !selected_) moveOpenness(0);
  });
  coverPan_ = make<Pan>();
  coverPan_->on(this, "pan", [this](Gesture& gesture) { panOnCurrentFolder(static_cast<Pan&>(gesture)); });
  cover_->addGestureRecognizer(tap);
  cover_->addGestureRecognizer(coverPan_);
}

void QuilloraFileManagerViewController::panOnCurrentFolder(Pan& pan) {
  if (!grid_ || grid_->selectionIndex() >= 0 || selected_) return;
  const double percent = std::clamp(pan.translationInView(&view()).x() / -800, 0.0, 1.0);
  switch (pan.state()) {
    case Gesture::Began:
      loop().cancel(this, "openness");
      if (!scrub_) beginClosing();
      return;
    case Gesture::Changed:
      setOpenness(1 - percent);
      if (scrub_) scrub_->setPercent(percent);
      return;
    default:
      moveOpenness(percent > 0.9 || pan.velocityInView(&view()).x() < 0 ? 0 : 1, 0.2);
  }
}

void QuilloraFileManagerViewController::folderStackDidPinch(FolderStack&, int slot, Pinch& pinch) {
  const double percent = std::min(1.0, std::max(pinch.scale() - 1, 0.0) * 0.25);
  switch (pinch.state()) {
    case Gesture::Began:
      if (isFolderOpen() || slot < 0 || stack_->places()[slot].kind == StackSlot::NewFolder) return;
      if (beginOpening(slot)) beginClosing(), scrub_->setPercent(1);
      return;
    case Gesture::Changed:
      if (!isFolderOpen()) return;
      setOpenness(percent);
      scrub_->setPercent(1 - percent);
      return;
    default:
      if (isFolderOpen()) moveOpenness(pinch.velocity() < 0 ? 0 : 1, 0.2);
  }
}

// --- The open folder ---------------------------------------------------------------------------------------------

GridParameters QuilloraFileManagerViewController::parameters() const {
  const QSizeF screen = app().device.screen;
  GridParameters parameters{.marginRight = 22 + kStrip, .rowHeight = kThumbRow * screen.height() / 768};
  const int shown = store()->numberOfDrawings() + (hasTile() ? 1 : 0);
  if (shown <= 2)  // one lane, in the middle
    parameters.marginTop = parameters.marginBottom = (screen.height() - parameters.rowHeight) / 2;
  return parameters;
}

QList<GridEntry> QuilloraFileManagerViewController::entries() const {
  QList<GridEntry> list;
  if (hasTile()) list << GridEntry{{}, {}, newDrawingTile()};
  const DrawingEntries drawings = store()->folderDescriptor();
  for (auto drawing = drawings.rbegin(); drawing != drawings.rend(); ++drawing)
    list << GridEntry{drawing->block ? "page " + QString::number(list.size()) : packageOf(*drawing), *drawing, {}};
  return list;
}

void QuilloraFileManagerViewController::addGridView(const Image& returning) {
  if (grid_) grid_->removeFromSuperview();
  QList<GridEntry> list = entries();
  auto document = QuilloraDocument::currentDocument();
  if (!returning.isNull() && document) {
    const QString path = document->fileURL();
    auto known = std::find_if(list.begin(), list.end(), [&](auto& entry) { return entry.path == path; });
    if (known != list.end())
      known->image = returning;
    else if (hasTile())  // not saved yet
      list.insert(1, GridEntry{path, {}, returning});
  }
  grid_ = make<QuilloraGridView>(view().bounds(), parameters());
  grid_->gridDelegate = this;
  grid_->setEntries(list);
  view().insertSubviewAboveSubview(grid_, stack_.get());
  addTileButton();
}

void QuilloraFileManagerViewController::addTileButton() {
  auto* tile = hasTile() ? grid_->elementAtIndex(0) : nullptr;
  if (!tile || tile->corner) return;
  auto button = make<DrawingPimmButton>(QRectF(0, 0, 50, 50));
  button->setAddCircle(false);
  button->setImage(imageNamed("quillora.cog.off"));
  button->imageView().setAlpha(0.5);
  button->on(Control::UpInside, this, "paper", [] { galleryHost()->openPaperPicker(true); });
  tile->corner = button;
  tile->addSubview(button);
}

void QuilloraFileManagerViewController::refreshFolderDisplay() {
  if (!grid_ || selected_ || !isOnScreen() || scrub_) return;
  store()->refreshFolderContentWithCompletion([self = Weak<QuilloraFileManagerViewController>(this)](bool) {
    if (!self || !self->grid_ || self->selected_) return;
    QList<GridEntry> list = self->entries();
    // A drawing that is still being saved for the first time keeps its place.
    auto document = QuilloraDocument::currentDocument();
    if (document && !self->store()->isReady() && self->hasTile()) {
      const int shown = self->grid_->indexOfPath(document->fileURL());
      const bool listed = std::any_of(list.begin(), list.end(), [&](auto& e) { return e.path == document->fileURL(); });
      if (shown > 0 && !listed) list.insert(1, self->grid_->elementAtIndex(shown)->entry);
    }
    self->grid_->updateEntries(list);
    self->addTileButton();
  });
}

int QuilloraFileManagerViewController::actionsForFiles() const {
  using Bar = QuilloraDeskToolbarController;
  switch (currentKind()) {
    case FolderKind::ColoringBook:
      return 0;
    case FolderKind::Trash:
      return Bar::Delete | Bar::Move;
    case FolderKind::Ordinary:
      break;
  }
  if (store()->numberOfDrawings() == 0) return 0;
  return store()->numberOfUserFolders() > 1 ? Bar::Delete | Bar::Move : Bar::Delete;
}

int QuilloraFileManagerViewController::actionsForFolder(const StackSlot& slot) const {
  using Bar = QuilloraDeskToolbarController;
  if (slot.kind == StackSlot::NewFolder) return 0;
  if (slot.kind == StackSlot::Trash) return store()->numberOfDrawingsInFolder(-1) > 0 ? Bar::Delete : 0;
  if (!store()->isFolderEditable(slot.folder)) return Bar::Hide;
  return store()->numberOfUserFolders() > 1 ? Bar::Delete : 0;
}

bool QuilloraFileManagerViewController::gridViewShouldManipulate(QuilloraGridView&, int element, Manipulation kind) {
  if (selected_ || move_ || scrub_) return false;
  const bool tile = hasTile() && element == 0;
  if (toolbar_->selectionActive()) return kind == Select && !tile;
  switch (kind) {
    case Select:
      return true;
    case Enlarge:
      return currentKind() != FolderKind::Trash && !tile;
    case Move:
      return currentKind() != FolderKind::ColoringBook && !tile;
    case Copy:
    case Turn:
      return currentKind() == FolderKind::Ordinary && !tile;
  }
  return false;
}

void QuilloraFileManagerViewController::gridViewDidSelectElementAtIndex(QuilloraGridView& grid, int element) {
  if (!toolbar_->selectionActive()) return open(element);
  auto* drawing = grid.elementAtIndex(element);
  if (!drawing || drawing->isTile()) return;
  QStringList& selected = toolbar_->selectedItems;
  const bool now = !selected.contains(drawing->entry.path);
  now ? selected.append(drawing->entry.path) : void(selected.removeAll(drawing->entry.path));
  drawing->setChecked(now);
  toolbar_->selectionDidChange();
}

void QuilloraFileManagerViewController::open(int element) {
  auto* drawing = grid_->elementAtIndex(element);
  if (selected_ || !drawing || currentKind() == FolderKind::Trash) return;
  selected_ = true;
  grid_->setUserInteractionEnabled(false);
  const bool tile = drawing->isTile();
  if (tile) drawing->setImage(newDrawingPage());
  if (drawing->corner) drawing->corner->setHidden(true);
  galleryHost()->setPreferredImageOrientation(tile || !hasTile() ? 0 : drawing->entry.drawing.orientation);
  toolbar_->showActionTypesAnimated(0, true);

  // The drawing grows until it is the canvas.
  view().bringSubviewToFront(grid_.get());
  grid_->bringSubviewToFront(drawing);
  const QSizeF size = drawing->shape().scaled(view().bounds().size(), Qt::KeepAspectRatio);
  const QRectF place(view().bounds().center() - QPointF(size.width(), size.height()) / 2, size);
  animate(
      {},
      [&] {
        drawing->setFrame(grid_->convertRectFromView(place, &view()));
        drawing->setCornerRadius(0);
        for (int other = 0; other < grid_->numberOfElements(); ++other)
          if (other != element) grid_->elementAtIndex(other)->setAlpha(0);
        cover_->setCenter(cover_->center() + QPointF(kStrip + 40, 0));
        sortButton_->setAlpha(0);
      },
      [this, element, tile, path = drawing->entry.path] {
        galleryHost()->pauseWithCompletion([this, element, tile, path] {
          store()->whenReady([this, element, tile, path] {
            auto done = [self = Weak<QuilloraFileManagerViewController>(this), element](bool worked) {
              galleryHost()->resumeWithCompletion({});
              if (self) self->opening(element, worked);
            };
            if (tile) {
              CurrentPaper::shared().loadDefaults();
              store()->newFile(false, done);
            } else {
              const bool page = path.startsWith("page ");
              store()->loadAtPath(page ? QString() : path,
                                  drawingOfElement(element, store()->numberOfDrawings(), hasTile()), done);
            }
          });
        });
      });
}

void QuilloraFileManagerViewController::opening(int element, bool worked) {
  if (worked) return cleanAndClose();
  // The user has been told why. The sheet comes back as it was.
  selected_ = false;
  grid_->setUserInteractionEnabled(true);
  for (int i = 0; i < grid_->numberOfElements(); ++i) grid_->elementAtIndex(i)->setAlpha(1);
  grid_->elementAtIndex(element)->setCornerRadius(12);
  view().bringSubviewToFront(cover_.get());
  view().bringSubviewToFront(&toolbar_->view());
  view().bringSubviewToFront(sortButton_.get());
  grid_->setEntries(entries());
  addTileButton();
  setOpenness(1);
}

void QuilloraFileManagerViewController::sortBy() {
  const int folder = store()->currentFolderIndex();
  auto alert = make<Alert>(tr("Sort by"));
  const char* const orders[] = {"Creation date", "Modification date"};
  for (int order : {0, 1}) {
    const QString title = tr(orders[order]);
    alert->button(order == store()->getFolderSortingValue(folder) ? "✓ " + title : title, Alert::Normal,
                  [this, folder, order] {
                    if (store()->setFolderSortingValue(folder, order)) refreshFolderDisplay();
                  });
  }
  alert->button(tr("Cancel"), Alert::CancelButton);
  alert->show();
}

// --- Dragging, copying, turning ----------------------------------------------------------------------------------

void QuilloraFileManagerViewController::gridViewElementPositionDidChange(QuilloraGridView&,
                                                                         QuilloraGridImageView& drawing,
                                                                         QPointF finger) {
  for (int action : {QuilloraDeskToolbarController::Delete, QuilloraDeskToolbarController::Move}) {
    auto* button = toolbar_->buttonFor(action);
    if (!button || button->hidden()) continue;
    const bool over =
        button->bounds().adjusted(-16, -16, 16, 16).contains(button->convertPointFromView(finger, nullptr));
    if (over == button->highlighted()) continue;
    button->setHighlighted(over);
    const double factor = over ? 0.5 : 2;
    animate({.touches = true}, [&] {
      drawing.setTransform(drawing.transform() * QTransform::fromScale(factor, factor));
      drawing.setAlpha(drawing.alpha() * factor);
    });
  }
}

bool QuilloraFileManagerViewController::gridViewSelectionShouldFinish(QuilloraGridView& grid, int element) {
  const QStringList dropped{grid.elementAtIndex(element)->entry.path};
  auto dropsOn = [&](int action) {
    auto* button = toolbar_->buttonFor(action);
    return button && !button->hidden() && button->highlighted();
  };
  auto putBack = [self = Weak<QuilloraFileManagerViewController>(this)](bool done) {
    if (!done && self && self->grid_) self->grid_->finishSelection();
  };
  if (dropsOn(QuilloraDeskToolbarController::Delete)) {
    deleteDrawings(dropped, putBack);
    return false;
  }
  if (dropsOn(QuilloraDeskToolbarController::Move)) {
    grid.finishSelection();
    move_ = make<FolderMove>(*this, dropped, putBack);
    return false;
  }
  return true;
}

void QuilloraFileManagerViewController::gridViewSelectionDidFinish(QuilloraGridView&) {
  for (int action : {QuilloraDeskToolbarController::Delete, QuilloraDeskToolbarController::Move})
    if (auto* button = toolbar_->buttonFor(action)) button->setHighlighted(false);
}

void QuilloraFileManagerViewController::gridViewWillCopyElementAtIndex(QuilloraGridView&, int) {
  play("xerox02ok", "aif");
}

void QuilloraFileManagerViewController::gridViewDidCopyElementAtIndex(QuilloraGridView& grid, int from, int) {
  const QStringList original{grid.elementAtIndex(from)->entry.path};
  store()->whenReady([self = Weak<QuilloraFileManagerViewController>(this), original] {
    if (!self) return;
    const auto index = self->drawingIndexes(original);
    if (index.empty()) return self->refreshFolderDisplay();
    self->store()->copyElementAtIndex(index[0], index[0] + 1, [self](bool) {
      if (self) self->refreshFolderDisplay();
    });
  });
}

void QuilloraFileManagerViewController::gridViewDidRotateElementAtIndex(QuilloraGridView& grid, int element,
                                                                        int orientation) {
  const QStringList turned{grid.elementAtIndex(element)->entry.path};
  store()->whenReady([self = Weak<QuilloraFileManagerViewController>(this), turned, orientation] {
    if (!self) return;
    if (const auto index = self->drawingIndexes(turned); !index.empty())
      self->store()->rotateElementAtIndex(index[0], orientation);
  });
}

std::vector<int> QuilloraFileManagerViewController::drawingIndexes(const QStringList& packages) const {
  std::vector<int> indexes;
  const DrawingEntries drawings = store()->folderDescriptor();
  for (int i = 0; i < drawings.size(); ++i)
    if (packages.contains(packageOf(drawings[i]))) indexes.push_back(i);
  return indexes;
}

void QuilloraFileManagerViewController::deleteDrawings(const QStringList& packages, std::function<void(bool)> done) {
  const bool final = currentKind() == FolderKind::Trash, one = packages.size() == 1;
  const QString title = one ? tr("Delete this drawing?") : tr("Delete %1 drawings?").arg(packages.size());
  auto alert = make<Alert>(title, tr(final ? "This can't be undone." : "You find it in the Trash."));
  alert->button(tr("Cancel"), Alert::CancelButton, [done] { done(false); });
  alert->button(tr("Delete"), Alert::Destructive, [this, packages, done] {
    play("Paper.trash.s", "aif");
    store()->whenReady([self = Weak<QuilloraFileManagerViewController>(this), packages, done] {
      if (!self) return done(false);
      auto open = QuilloraDocument::currentDocument();
      self->store()->deleteAtIndices(self->drawingIndexes(packages));
      done(true);
      if (self->grid_) self->grid_->finishSelection();
      self->store()->whenReady([self] {
        if (self) self->refreshFolderDisplay();
      });
    });
  });
  alert->show();
}

// --- The toolbar -------------------------------------------------------------------------------------------------

bool QuilloraFileManagerViewController::multiSelectingShouldActivateActionType(QuilloraDeskToolbarController&,
                                                                               int action) {
  if (isFolderOpen()) return action != QuilloraDeskToolbarController::Hide;
  if (action == QuilloraDeskToolbarController::Delete) askToDeleteFolder(stack_->shownSlot());
  return action == QuilloraDeskToolbarController::Hide;
}

void QuilloraFileManagerViewController::multiSelectingExecuteActionType(QuilloraDeskToolbarController& toolbar,
                                                                        int action, std::function<void(bool)> done) {
  const QStringList items = toolbar.selectedItems;
  if (action == QuilloraDeskToolbarController::Hide) {
    auto alert = make<Alert>(tr("Hide coloring books"), tr("You can bring them back in the preferences."));
    alert->button(tr("Cancel"), Alert::CancelButton);
    alert->button(tr("Hide"), Alert::Normal, [this] {
      app().defaults.set("QuilloraInfoEnableColoringBooks", false);
      rebuildStack();
    });
    alert->show();
  } else if (items.isEmpty()) {
    return;
  } else if (action == QuilloraDeskToolbarController::Delete) {
    deleteDrawings(items, done);
  } else if (action == QuilloraDeskToolbarController::Move) {
    move_ = make<FolderMove>(*this, items, done);
  }
}

void QuilloraFileManagerViewController::multiSelectingDidActivate(QuilloraDeskToolbarController&, bool active) {
  if (active || !grid_) return;
  if (move_) move_->cancel();
  for (int i = 0; i < grid_->numberOfElements(); ++i) grid_->elementAtIndex(i)->setChecked(false);
}

void QuilloraFileManagerViewController::multiSelectingDidCancelAction(QuilloraDeskToolbarController&) {
  if (move_) move_->cancel();
}
