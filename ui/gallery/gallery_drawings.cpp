// The gallery's open folder: its sheet of drawings, and what can be done with them.

#include "document/current_paper.h"
#include "document/flatten.h"
#include "document/host.h"
#include "document/quillora_document.h"
#include "kit/alert.h"
#include "services/app.h"
#include "ui/gallery/folder_move.h"
#include "ui/gallery/gallery_screen.h"
#include "ui/gallery/page_image.h"

namespace {
constexpr double kRow = 230, kStrip = 120;
constexpr double kPatience = 0.3;  // seconds until a veil says that a drawing is being opened

QString packageOf(const DrawingEntry& entry) {
  const QString inside = "/QuickLook/Thumbnail.png";
  return entry.path.endsWith(inside) ? entry.path.chopped(inside.size()) : entry.path;
}
}  // namespace

// One drawing alone, and a page of a colouring book, stand in the middle; two share one lane.
bool QuilloraFileManagerViewController::gridViewShouldLayoutSubviews(QuilloraGridView& grid) {
  const QSizeF screen = app().device.screen, sheet = grid.bounds().size();
  const int elements = currentFolderIsColoringBook() ? 1 : grid.numberOfElements();
  GridParameters& parameters =
      grid.parameters = {.marginRight = 22 + kStrip, .rowHeight = kRow * screen.height() / 768};
  if (elements <= 2) parameters.marginTop = parameters.marginBottom = (sheet.height() - parameters.rowHeight) / 2;
  if (elements == 1)
    parameters.marginLeft = parameters.marginRight =
        (sheet.width() - parameters.rowHeight * screen.width() / screen.height()) / 2;
  return !selected_;
}

// A colouring book opens at the page that was painted last.
QPointF QuilloraFileManagerViewController::gridViewContentOffset(QuilloraGridView& grid) {
  if (!currentFolderIsColoringBook() || grid.numberOfElements() == 0) return savedGridContentOffset_;
  const double page = grid.elementAtIndex(0)->width() + grid.parameters.itemSpacing;
  return {page * store()->lastLoadedIndex(), savedGridContentOffset_.y()};
}

QList<GridEntry> QuilloraFileManagerViewController::entries() const {
  QList<GridEntry> list;
  if (hasTile()) list << GridEntry{{}, {}, plusImage()};
  const DrawingEntries drawings = store()->folderDescriptor();
  for (auto drawing = drawings.rbegin(); drawing != drawings.rend(); ++drawing)
    if (!leaving_.contains(packageOf(*drawing)))
      list << GridEntry{drawing->block ? QString::number(list.size()) : packageOf(*drawing), *drawing, {}};
  return list;
}

void QuilloraFileManagerViewController::addGridViewWithImage(const Image& returning) {
  if (grid_) grid_->removeFromSuperview();
  QList<GridEntry> list = entries();
  QString drawn;  // on the canvas until now
  if (auto document = QuilloraDocument::currentDocument(); document && !returning.isNull()) {
    drawn = document->fileURL();
    const int first = hasTile();
    auto known = std::find_if(list.begin(), list.end(), [&](auto& entry) { return entry.key == drawn; });
    if (known == list.end() && hasTile())  // not saved yet
      known = list.insert(first, GridEntry{drawn, {.orientation = drawingHost().canvas->orientation()}, {}});
    if (known != list.end())
      known->image = Image(turnImage(returning.pixels, known->drawing.orientation), returning.scale);
    const bool byChange = store()->getFolderSortingValue(store()->currentFolderIndex()) == 1;
    if (known != list.end() && byChange && document->hasChanges()) list.move(known - list.begin(), first);
  }
  grid_ = make<QuilloraHorizontalGridView>(view().bounds(), GridParameters());
  grid_->gridDelegate = this;
  grid_->setEntries(list);
  if (auto* drawing = drawn.isEmpty() ? nullptr : grid_->elementAtIndex(grid_->indexOfKey(drawn)))
    grid_->scrollRectToVisible(drawing->frame().adjusted(-22, 0, 22 + kStrip, 0), false);
  view().insertSubviewAboveSubview(grid_, stack_.get());
}

void QuilloraFileManagerViewController::gridViewContentSizeWasUpdated(QuilloraGridView& grid) {
  auto* tile = hasTile() ? grid.elementAtIndex(0) : nullptr;
  if (!tile || tile->corner) return;
  auto button = make<DrawingPimmButton>(QRectF(0, 0, 50, 50));
  button->setImage(imageNamed("quillora.cog.off").tinted(inkOnNewPage()));
  button->imageView().setAlpha(0.5);
  button->on(Control::UpInside, this, "settings", [] { galleryHost()->openPaperPicker(true); });
  tile->corner = button;
  tile->addSubview(button);
}

void QuilloraFileManagerViewController::refreshFolderDisplay() {
  if (!grid_ || selected_ || !isOnScreen()) return;
  if (openness_ < 1 || move_ || grid_->selectionIndex() >= 0) return void(refreshLater_ = true);
  refreshLater_ = false;
  store()->refreshFolderContentWithCompletion([self = Weak<QuilloraFileManagerViewController>(this)](bool) {
    if (self && self->grid_ && !self->selected_) self->reorderGridView();
  });
}

void QuilloraFileManagerViewController::reorderGridView() {
  QList<GridEntry> list = entries();
  // A drawing that is being saved for the first time keeps its place.
  auto document = QuilloraDocument::currentDocument();
  const int shown = document && !document->isStored() ? grid_->indexOfKey(document->fileURL()) : -1;
  if (shown > 0) list.insert(1, grid_->elementAtIndex(shown)->entry);
  if (!grid_->reorderAnimated(list)) return;
  if (list.isEmpty()) return closeCurrentFolderAnimated();  // the Trash, and there is nothing more to see
  toolbar_->selectedItems.removeIf([&](auto& item) { return grid_->indexOfKey(item) < 0; });
  toolbar_->selectionActive() ? toolbar_->selectionDidChange() : showMultiSelectionForFilesInCurrentFolder();
}

void QuilloraFileManagerViewController::showMultiSelectionForFilesInCurrentFolder() {
  toolbar_->showActionTypesAnimated(multiSelectionActionsForFilesInCurrentFolder(), true);
}

int QuilloraFileManagerViewController::multiSelectionActionsForFilesInCurrentFolder() const {
  if (currentFolderIsColoringBook()) return 0;
  if (currentFolderIsTrash()) return Bar::Delete | Bar::Move;
  if (grid_->numberOfElements() < 2) return 0;
  return store()->numberOfUserFolders() > 1 ? Bar::Delete | Bar::Move : Bar::Delete;
}

// --- Opening a drawing -------------------------------------------------------------------------------------------

bool QuilloraFileManagerViewController::isSheetStill() const { return !selected_ && !move_ && openness_ == 1; }

// While drawings are being ticked, a tap is all there is.
bool QuilloraFileManagerViewController::canManipulate(int element) const {
  return isSheetStill() && !isTile(element) && !toolbar_->selectionActive();
}

bool QuilloraFileManagerViewController::gridViewShouldSelectElementAtIndex(QuilloraGridView&, int element) {
  return isSheetStill() && !(isTile(element) && toolbar_->selectionActive());
}

bool QuilloraFileManagerViewController::gridViewShouldIndicateDownStateForElementAtIndex(QuilloraGridView&,
                                                                                         int element) {
  return isSheetStill() && !isTile(element) && toolbar_->selectionActive();
}

bool QuilloraFileManagerViewController::gridViewShouldPinchElementAtIndex(QuilloraGridView&, int element) {
  return canManipulate(element) && !currentFolderIsTrash();
}

bool QuilloraFileManagerViewController::gridViewShouldMoveElementAtIndex(QuilloraGridView&, int element) {
  return canManipulate(element) && !currentFolderIsColoringBook();
}

bool QuilloraFileManagerViewController::gridViewShouldCopyElementAtIndex(QuilloraGridView&, int element) {
  return canManipulate(element) && hasTile();
}

bool QuilloraFileManagerViewController::gridViewShouldRotateElementAtIndex(QuilloraGridView& grid, int element) {
  return gridViewShouldMoveElementAtIndex(grid, element);
}

void QuilloraFileManagerViewController::gridViewDidSelectElementAtIndex(QuilloraGridView& grid, int element) {
  if (toolbar_->selectionActive()) return toggleMultiSelectionOnElement(*grid.elementAtIndex(element));
  selectPath(element);
}

void QuilloraFileManagerViewController::toggleMultiSelectionOnElement(QuilloraGridImageView& element) {
  if (element.isTile()) return;
  QStringList& items = toolbar_->selectedItems;
  const bool selected = !items.contains(element.entry.key);
  selected ? items.append(element.entry.key) : void(items.removeAll(element.entry.key));
  element.setChecked(selected);
  toolbar_->selectionDidChange();
}

// The drawing grows until it is the canvas.
void QuilloraFileManagerViewController::selectPath(int element) {
  auto* drawing = grid_->elementAtIndex(element);
  if (selected_ || !drawing || currentFolderIsTrash()) return;
  selected_ = true;
  savedGridContentOffset_ = grid_->contentOffset();
  view().setUserInteractionEnabled(false);
  drawing->loadPreview();
  if (drawing->isTile()) drawing->setImage(newImage());
  if (drawing->corner) drawing->corner->setHidden(true);
  drawing->setRounded(false);
  if (!drawing->isTile())
    galleryHost()->setPreferredImageOrientation(hasTile() ? drawing->entry.drawing.orientation : 0);
  toolbar_->showActionTypesAnimated(0, true);

  view().bringSubviewToFront(grid_.get());
  view().bringSubviewToFront(currentFolder_.get());
  grid_->bringSubviewToFront(drawing);
  animate(
      {},
      [&] {
        drawing->setTransform(drawing->asOnCanvas(view().bounds().size()));
        drawing->setCenter(grid_->bounds().center());
        for (int other = 0; other < grid_->numberOfElements(); ++other)
          if (other != element) grid_->elementAtIndex(other)->setAlpha(0);
        currentFolder_->setCenter(currentFolder_->center() + QPointF(kStrip + 40, 0));
        directorySortingButton_->setAlpha(0);
      },
      [self = Weak<QuilloraFileManagerViewController>(this), element] {
        if (self) self->load(element);
      });
}

void QuilloraFileManagerViewController::load(int element) {
  auto paused = std::make_shared<bool>(false);
  loop().after(kPatience, this, "veil", [paused] {
    *paused = true;
    galleryHost()->pauseWithCompletion([] {});
  });
  auto done = [self = Weak<QuilloraFileManagerViewController>(this), element, paused](bool worked) {
    if (self) loop().cancel(self.get(), "veil");
    if (*paused) galleryHost()->resumeWithCompletion({});
    if (self) self->loaded(element, worked);
  };
  const GridEntry entry = grid_->elementAtIndex(element)->entry;
  if (entry.key.isEmpty()) {
    CurrentPaper::shared().loadDefaults();
    store()->newFile(false, done);
  } else {
    store()->loadAtPath(entry.drawing.block ? QString() : entry.key,
                        drawingOfElement(element, store()->numberOfDrawings(), hasTile()), done);
  }
}

void QuilloraFileManagerViewController::loaded(int element, bool worked) {
  view().setUserInteractionEnabled(true);
  selected_ = false;
  if (worked) return cleanAndClose();
  // The user has been told why. The drawing goes back to its place.
  auto* drawing = grid_->elementAtIndex(element);
  if (drawing->isTile()) drawing->setImage(plusImage());
  if (drawing->corner) drawing->corner->setHidden(false);
  drawing->setRounded(true);
  for (View* above : {currentFolder_.get(), &toolbar_->view(), static_cast<View*>(directorySortingButton_.get())})
    view().bringSubviewToFront(above);
  animate({}, [&] {
    drawing->setTransform({});
    for (int i = 0; i < grid_->numberOfElements(); ++i) grid_->elementAtIndex(i)->setAlpha(1);
    openCurrentFolderWithPercent(1);
  });
  grid_->place(true);
}

void QuilloraFileManagerViewController::toggleFolderSortingOrder() {
  const int folder = store()->currentFolderIndex();
  auto alert = make<Alert>(tr("Sort by"));
  const QString orders[] = {tr("Creation date"), tr("Modification date")};
  for (int order : {0, 1})
    alert->button(order == store()->getFolderSortingValue(folder) ? "✓ " + orders[order] : orders[order], Alert::Normal,
                  [this, folder, order] {
                    if (store()->setFolderSortingValue(folder, order)) refreshFolderDisplay();
                  });
  alert->button(tr("Cancel"), Alert::CancelButton);
  alert->show();
}

// --- Dragging, copying, turning ----------------------------------------------------------------------------------

void QuilloraFileManagerViewController::gridViewSelectionDidStart(QuilloraGridView&, int) {
  showMultiSelectionForFilesInCurrentFolder();
}

void QuilloraFileManagerViewController::gridViewElementPositionDidChange(QuilloraGridView& grid,
                                                                         QuilloraGridImageView& drawing,
                                                                         QPointF finger) {
  if (!shouldDisplayTrashButton_) return;
  for (int action : {Bar::Delete, Bar::Move}) {
    auto* button = toolbar_->buttonFor(action);
    if (button->alpha() == 0) continue;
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
  const QStringList dropped{grid.elementAtIndex(element)->entry.key};
  auto putBack = [self = Weak<QuilloraFileManagerViewController>(this)](bool done) {
    if (!done && self && self->grid_) self->grid_->finishSelection();
  };
  if (toolbar_->buttonFor(Bar::Delete)->highlighted()) {
    deleteElements(dropped, putBack);
    return false;
  }
  if (toolbar_->buttonFor(Bar::Move)->highlighted()) {
    grid.finishSelection();
    FolderMove::start(*this, dropped, {});
    return false;
  }
  return true;
}

void QuilloraFileManagerViewController::gridViewSelectionDidFinish(QuilloraGridView&) {
  shouldDisplayTrashButton_ = true;
  for (int action : {Bar::Delete, Bar::Move}) toolbar_->buttonFor(action)->setHighlighted(false);
  if (refreshLater_) refreshFolderDisplay();
}

void QuilloraFileManagerViewController::gridViewWillCopyElementAtIndex(QuilloraGridView&, int) {
  shouldDisplayTrashButton_ = false;  // the copy isn't there yet
  playAudio("xerox02ok", "aif");
}

void QuilloraFileManagerViewController::gridViewDidCopyElementAtIndex(QuilloraGridView& grid, int from, int) {
  const auto index = drawingIndexes({grid.elementAtIndex(from)->entry.key});
  if (index.empty()) return;
  store()->copyElementAtIndex(index[0], index[0] + 1,
                              [self = Weak<QuilloraFileManagerViewController>(this)](bool made) {
                                if (made || !self || !self->grid_ || self->selected_) return;
                                self->savedGridContentOffset_ = self->grid_->contentOffset();
                                self->grid_->setEntries(self->entries());
                              });
}

void QuilloraFileManagerViewController::gridViewDidRotateElementAtIndex(QuilloraGridView& grid, int element,
                                                                        int orientation) {
  const auto index = drawingIndexes({grid.elementAtIndex(element)->entry.key});
  if (!index.empty()) store()->rotateElementAtIndex(index[0], orientation);
}

// Asked for at the moment of the call: a save or another program may have changed the order.
std::vector<int> QuilloraFileManagerViewController::drawingIndexes(const QStringList& packages) const {
  std::vector<int> indexes;
  const DrawingEntries drawings = store()->folderDescriptor();
  for (int i = 0; i < drawings.size(); ++i)
    if (packages.contains(packageOf(drawings[i]))) indexes.push_back(i);
  return indexes;
}

void QuilloraFileManagerViewController::deleteElements(const QStringList& packages, std::function<void(bool)> done) {
  auto alert = make<Alert>(packages.size() == 1 ? tr("Delete this drawing?") : tr("Delete these drawings?"));
  alert->button(tr("Cancel"), Alert::CancelButton, [done] { done(false); });
  alert->button(tr("Delete"), Alert::Destructive, [this, packages, done] {
    confirmDeletionOfElements(packages);
    done(true);
  });
  alert->show();
}

void QuilloraFileManagerViewController::confirmDeletionOfElements(const QStringList& packages) {
  if (!grid_) return;
  playAudio("Paper.trash.s", "aif");
  auto& button = *toolbar_->buttonFor(Bar::Delete);
  takeAway(packages, button.convertPointToView(button.bounds().center(), nullptr),
           [this](const std::vector<int>& drawings) { store()->deleteAtIndices(drawings); });
}

// They are gone from the sheet at once, and come back if the store has to keep them.
void QuilloraFileManagerViewController::takeAway(const QStringList& packages, QPointF towards,
                                                 const std::function<void(const std::vector<int>&)>& operation) {
  leaving_ = packages;
  operation(drawingIndexes(packages));
  grid_->removeElements(packages, towards);
  waitForFileManager([this] {
    leaving_.clear();
    refreshFolderDisplay();
  });
}

// --- The toolbar -------------------------------------------------------------------------------------------------

bool QuilloraFileManagerViewController::multiSelectingShouldActivateActionType(Bar&, int action) {
  if (isFolderOpen()) return action != Bar::Hide;
  if (action == Bar::Delete) deleteFolderAtIndex(stack_->shownSlot(), false);
  return action != Bar::Delete;
}

void QuilloraFileManagerViewController::multiSelectingExecuteActionType(Bar& toolbar, int action,
                                                                        std::function<void(bool)> done) {
  const QStringList items = toolbar.selectedItems;
  if (action == Bar::Hide) return confirmHideColoringBooks();
  if (items.isEmpty()) return;
  if (action == Bar::Delete) deleteElements(items, done);
  if (action == Bar::Move) FolderMove::start(*this, items, done);
}

void QuilloraFileManagerViewController::multiSelectingDidActivate(Bar&, bool active) {
  if (active || !grid_) return;
  if (move_) move_->cancel();
  for (int i = 0; i < grid_->numberOfElements(); ++i) grid_->elementAtIndex(i)->setChecked(false);
}

void QuilloraFileManagerViewController::multiSelectingDidCancelAction(Bar&) {
  if (move_) move_->cancel();
}
