#include "ui/gallery/folder_sheet.h"

#include "document/host.h"
#include "document/quillora_document.h"
#include "document/quillora_file_manager.h"
#include "kit/alert.h"
#include "services/app.h"
#include "ui/gallery/drawing_opener.h"
#include "ui/gallery/feedback.h"
#include "ui/gallery/folder_move.h"
#include "ui/gallery/host.h"
#include "ui/gallery/page_image.h"
#include "ui/gallery/sheet_entries.h"

namespace {
constexpr double kRow = 230;
}

FolderSheet::FolderSheet(Delegate<FolderSheetDelegate> gallery, Ref<Bar> toolbar, QRectF frame,
                         QPointF savedGridContentOffset, const Image& returning)
    : gallery_(std::move(gallery)),
      store_(galleryHost()->fileManager()),
      toolbar_(std::move(toolbar)),
      isTrash_(store_->currentFolderIndex() < 0),
      isColoringBook_(store_->isColoringBook(store_->currentFolderIndex())),
      hasTile_(store_->isFolderEditable(store_->currentFolderIndex())),
      grid_(gridViewWithFiles<QuilloraHorizontalGridView>({})),
      opener_(make<DrawingOpener>(grid_, store_, gallery_)),
      savedGridContentOffset_(savedGridContentOffset) {
  QList<GridEntry> list = entries();
  if (!returning.isNull()) animationIndex_ = addReturningDrawing(list, *store_, hasTile_, returning);
  grid_->gridDelegate = this;
  grid_->addMoreContent(list);
  grid_->setFrame(frame);
  grid_->layoutForcing();
  if (auto* drawing = grid_->elementAtIndex(animationIndex_))
    grid_->scrollRectToVisible(drawing->frame().adjusted(-22, 0, 22 + kCoverStrip, 0), false);
}

FolderSheet::~FolderSheet() = default;

bool FolderSheet::isBusy() const { return selected_ || move_ || grid_->selectionIndex() >= 0; }

void FolderSheet::shrinkFrom(QRectF canvas, QRectF cover, double seconds) {
  View* gallery = grid_->superview();
  grid_->animateAllElementsFromRect(0.25, 0, {animationIndex_}, grid_->convertRectFromView(cover, gallery), {});
  grid_->animateElementAtIndex(animationIndex_, seconds, grid_->convertRectFromView(canvas, gallery),
                               drawingHost().canvas->orientation());
}

// Drawings that are carried around are seen though their places may not be.
void FolderSheet::didReceiveMemoryWarning() {
  if (!isBusy()) grid_->unloadHiddenViews(grid_->bounds());
}

// One drawing alone, and a page of a colouring book, stand in the middle; two share one lane.
bool FolderSheet::gridViewShouldLayoutSubviews(QuilloraGridView& grid) {
  const QSizeF screen = app().device.screen, sheet = grid.bounds().size();
  const int elements = isColoringBook_ ? 1 : grid.numberOfElements();
  GridParameters& parameters =
      grid.parameters = {.marginRight = 22 + kCoverStrip, .rowHeight = kRow * screen.height() / 768};
  if (elements <= 2) parameters.marginTop = parameters.marginBottom = (sheet.height() - parameters.rowHeight) / 2;
  if (elements == 1)
    parameters.marginLeft = parameters.marginRight =
        (sheet.width() - parameters.rowHeight * screen.width() / screen.height()) / 2;
  return !selected_;
}

// A colouring book opens at the page that was painted last.
QPointF FolderSheet::gridViewContentOffset(QuilloraGridView& grid) {
  if (!isColoringBook_ || grid.numberOfElements() == 0) return savedGridContentOffset_;
  const double page = grid.elementAtIndex(0)->width() + grid.parameters.itemSpacing;
  return {page * store_->lastLoadedIndex(), savedGridContentOffset_.y()};
}

QList<GridEntry> FolderSheet::entries() const {
  QList<GridEntry> list = sheetEntries(*store_, hasTile_);
  list.removeIf([this](const GridEntry& entry) { return leaving_.contains(entry.key); });
  return list;
}

void FolderSheet::gridViewWasInitialized(QuilloraGridView& grid) {
  auto* tile = hasTile_ ? grid.elementAtIndex(0) : nullptr;
  if (!tile || tile->corner) return;
  tile->setTintColor(inkOnNewPage());
  auto button = make<DrawingPimmButton>(QRectF(0, 0, 50, 50));
  button->setImage(imageNamed("quillora.cog.off").tinted(inkOnNewPage()));
  button->imageView().setAlpha(0.5);
  button->on(Control::UpInside, this, "settings", [] { galleryHost()->openPaperPicker(true); });
  tile->corner = button;
  tile->addSubview(button);
}

void FolderSheet::refreshFolderDisplay() {
  refreshLater_ = isBusy() || !gallery_->isCurrentFolderAtRest();
  if (refreshLater_) return;
  store_->refreshFolderContentWithCompletion([self = Weak<FolderSheet>(this)](bool) {
    if (self && !self->selected_) self->reorderGridView();
  });
}

void FolderSheet::catchUp() {
  if (refreshLater_) refreshFolderDisplay();
}

void FolderSheet::reorderGridView() {
  QList<GridEntry> list = entries();
  // A drawing that is being saved for the first time keeps its place.
  auto document = QuilloraDocument::currentDocument();
  const int shown = document && !document->isStored() ? grid_->indexOfKey(document->fileURL()) : -1;
  if (shown > 0) list.insert(1, grid_->elementAtIndex(shown)->entry);
  if (!grid_->updateFilesAnimated(list)) return grid_->whenStill(this, "refresh", [this] { refreshFolderDisplay(); });
  if (list.isEmpty()) return gallery_->sheetDidBecomeEmpty();  // the Trash, and there is nothing more to see
  toolbar_->selectedItems.removeIf([&](auto& item) { return grid_->indexOfKey(item) < 0; });
  toolbar_->selectionActive() ? toolbar_->selectionDidChange() : showMultiSelectionForFilesInCurrentFolder();
}

void FolderSheet::showMultiSelectionForFilesInCurrentFolder() {
  toolbar_->showActionTypesAnimated(multiSelectionActionsForFilesInCurrentFolder(), true);
}

int FolderSheet::multiSelectionActionsForFilesInCurrentFolder() const {
  if (isColoringBook_) return 0;
  if (isTrash_) return Bar::Delete | Bar::Move;
  if (grid_->numberOfElements() < 2) return 0;
  return store_->numberOfUserFolders() > 1 ? Bar::Delete | Bar::Move : Bar::Delete;
}

// --- Opening a drawing -------------------------------------------------------------------------------------------

bool FolderSheet::isStill() const { return !selected_ && !move_ && gallery_->isCurrentFolderAtRest(); }

// While drawings are being ticked, a tap is all there is.
bool FolderSheet::canManipulate(int element) const {
  return isStill() && !isTile(element) && !toolbar_->selectionActive();
}

bool FolderSheet::gridViewShouldSelectElementAtIndex(QuilloraGridView&, int element) {
  return isStill() && !(isTile(element) && toolbar_->selectionActive());
}

bool FolderSheet::gridViewShouldIndicateDownStateForElementAtIndex(QuilloraGridView&, int element) {
  return isStill() && !isTile(element) && toolbar_->selectionActive();
}

bool FolderSheet::gridViewShouldPinchElementAtIndex(QuilloraGridView&, int element) {
  return canManipulate(element) && !isTrash_;
}

bool FolderSheet::gridViewShouldMoveElementAtIndex(QuilloraGridView&, int element) {
  return canManipulate(element) && !isColoringBook_;
}

bool FolderSheet::gridViewShouldCopyElementAtIndex(QuilloraGridView&, int element) {
  return canManipulate(element) && hasTile_;
}

bool FolderSheet::gridViewShouldRotateElementAtIndex(QuilloraGridView& grid, int element) {
  return gridViewShouldMoveElementAtIndex(grid, element);
}

void FolderSheet::gridViewDidSelectElementAtIndex(QuilloraGridView& grid, int element) {
  if (toolbar_->selectionActive()) return toggleMultiSelectionOnElement(*grid.elementAtIndex(element));
  selectPath(element);
}

void FolderSheet::toggleMultiSelectionOnElement(QuilloraGridImageView& element) {
  if (element.isTile()) return;
  QStringList& items = toolbar_->selectedItems;
  const bool selected = !items.contains(element.entry.key);
  selected ? items.append(element.entry.key) : void(items.removeAll(element.entry.key));
  element.setChecked(selected);
  toolbar_->selectionDidChange();
}

void FolderSheet::checkElements(const QStringList& packages) {
  for (int i = 0; i < grid_->numberOfElements(); ++i) {
    QuilloraGridImageView& element = *grid_->elementAtIndex(i);
    element.setChecked(packages.contains(element.entry.key));
  }
}

void FolderSheet::clearMultiSelection() {
  cancelChangeFolder();
  checkElements({});
}

void FolderSheet::selectPath(int element) {
  auto* drawing = grid_->elementAtIndex(element);
  if (selected_ || !drawing || isTrash_) return;
  selected_ = true;
  if (!drawing->isTile())
    galleryHost()->setPreferredImageOrientation(hasTile_ ? drawing->entry.drawing.orientation : 0);
  toolbar_->showActionTypesAnimated(0, true);
  opener_->open(element, drawingOfElement(element, store_->numberOfDrawings(), hasTile_), [this](bool opened) {
    if (opened) return gallery_->sheetDidOpenDrawing();
    selected_ = false;
    showMultiSelectionForFilesInCurrentFolder();
    catchUp();
  });
}

// --- Dragging, copying, turning ----------------------------------------------------------------------------------

void FolderSheet::gridViewSelectionDidStart(QuilloraGridView&, int) { showMultiSelectionForFilesInCurrentFolder(); }

void FolderSheet::gridViewElementPositionDidChange(QuilloraGridView& grid, QuilloraGridImageView& drawing,
                                                   QPointF finger) {
  if (!shouldDisplayTrashButton_) return;
  for (int action : {Bar::Delete, Bar::Move}) {
    auto* button = toolbar_->buttonFor(action);
    if (button->alpha() == 0) continue;
    const bool over = button->bounds().adjusted(-16, -16, 16, 16).contains(button->convertPointFromView(finger, &grid));
    if (over == button->highlighted()) continue;
    button->setHighlighted(over);
    const double factor = over ? 0.5 : 2;
    animate({.touches = true}, [&] {
      drawing.setTransform(drawing.transform() * QTransform::fromScale(factor, factor));
      drawing.setAlpha(drawing.alpha() * factor);
    });
  }
}

bool FolderSheet::gridViewSelectionShouldFinish(QuilloraGridView& grid) {
  const QStringList dropped{grid.elementAtIndex(grid.selectionIndex())->entry.key};
  auto putBack = [self = Weak<FolderSheet>(this)](bool done) {
    if (!done && self) self->grid_->finishSelection();
  };
  if (toolbar_->buttonFor(Bar::Delete)->highlighted()) {
    deleteElements(dropped, putBack);
    return false;
  }
  if (toolbar_->buttonFor(Bar::Move)->highlighted()) {
    grid.finishSelection();
    choiceChangeFolder(dropped, [](bool) {});
    return false;
  }
  return true;
}

void FolderSheet::gridViewSelectionDidFinish(QuilloraGridView&) {
  shouldDisplayTrashButton_ = true;
  for (int action : {Bar::Delete, Bar::Move}) toolbar_->buttonFor(action)->setHighlighted(false);
  catchUp();
}

void FolderSheet::gridViewWillCopyElementAtIndex(QuilloraGridView&, int) {
  shouldDisplayTrashButton_ = false;  // the copy isn't there yet
  playAudio("xerox02ok", "aif");
}

void FolderSheet::gridViewDidCopyElementAtIndex(QuilloraGridView& grid, int from, int) {
  const auto index = drawingIndexes(*store_, {grid.elementAtIndex(from)->entry.key});
  if (index.empty()) return;
  store_->copyElementAtIndex(index[0], index[0] + 1, [self = Weak<FolderSheet>(this)](bool made) {
    if (made || !self || self->selected_) return;
    self->grid_->removeNewCopies();
  });
}

void FolderSheet::gridViewDidRotateElementAtIndex(QuilloraGridView& grid, int element, int orientation) {
  const auto index = drawingIndexes(*store_, {grid.elementAtIndex(element)->entry.key});
  if (!index.empty()) store_->rotateElementAtIndex(index[0], orientation);
}

void FolderSheet::deleteElements(const QStringList& packages, std::function<void(bool)> done) {
  auto alert = make<Alert>(packages.size() == 1 ? tr("Delete this drawing?") : tr("Delete these drawings?"));
  alert->button(tr("Cancel"), Alert::CancelButton, [done] { done(false); });
  alert->button(tr("Delete"), Alert::Destructive, [self = Weak<FolderSheet>(this), packages, done] {
    if (self) self->confirmDeletionOfElements(packages);
    done(bool(self));
  });
  alert->show();
}

void FolderSheet::confirmDeletionOfElements(const QStringList& packages) {
  playAudio("Paper.trash.s", "aif");
  store_->deleteAtIndices(drawingIndexes(*store_, packages));
  auto& button = *toolbar_->buttonFor(Bar::Delete);
  takeAway(packages, button.convertPointToView(button.bounds().center(), nullptr));
}

void FolderSheet::choiceChangeFolder(const QStringList& packages, Done done) {
  if (foldersToMoveTo(*store_).isEmpty()) {
    say(tr("Change folder"), tr("There is no other folder."));
    return done(false);
  }
  toolbar_->setUserInteractionEnabled(false);
  checkElements({});
  move_ = make<FolderMove>(grid_, store_, gallery_, packages);
  move_->onChoice = [this, packages](int folder, QPointF cover) {
    store_->moveDrawingsAtIndices(drawingIndexes(*store_, packages), folder);
    takeAway(packages, cover);
  };
  move_->onEnd = [this, done](bool moved) {
    move_ = nullptr;
    toolbar_->setUserInteractionEnabled(true);
    checkElements(toolbar_->selectedItems);
    done(moved);
    catchUp();
  };
}

void FolderSheet::cancelChangeFolder() {
  if (move_) move_->cancelChangeFolder();
}

// They are gone from the sheet at once, and come back if the store has to keep them.
void FolderSheet::takeAway(const QStringList& packages, QPointF towards) {
  leaving_ = packages;
  grid_->removeElements(packages, towards);
  store_->whenReady([self = Weak<FolderSheet>(this)] {
    if (!self) return;
    self->leaving_.clear();
    self->refreshFolderDisplay();
  });
}
