// The gallery's stack: what stands in it, and making, naming and deleting folders.

#include "document/folder_names.h"
#include "kit/alert.h"
#include "services/app.h"
#include "services/info_settings.h"
#include "ui/gallery/feedback.h"
#include "ui/gallery/folder_picker.h"
#include "ui/gallery/gallery_screen.h"

namespace {
constexpr double kAside = 240, kLeave = 1 / 6.0, kTurn = 1 / 3.0;

QTransform edgeOn(double scale) { return QTransform::fromScale(scale, 0.001); }
}  // namespace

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
  if (all[shown].kind == StackSlot::NewFolder)
    store()->selectFolderAtIndex(all[++shown].folder);  // the Trash is hidden
  stack_->setPlaces(all, shown);
}

FolderCover QuilloraFileManagerViewController::coverForSlot(const StackSlot& slot) {
  return store()->visualForFolderAtIndex(slot.folder);
}

void QuilloraFileManagerViewController::updateCurrentDisplayedFolderIndex(int slot) {
  if (isFolderOpen()) return;
  toolbar_->showActionTypesAnimated(multiSelectionActionsForFolder(slot), true);
  const StackSlot place = stack_->places().value(slot, {StackSlot::NewFolder});
  if (place.kind == StackSlot::NewFolder) return;
  if (auto folder = store()->drawingsFolderAtIndex(place.folder)) folder->readAhead();
}

int QuilloraFileManagerViewController::multiSelectionActionsForFolder(int slot) const {
  const StackSlot place = stack_->places().value(slot, {StackSlot::NewFolder});
  if (place.kind == StackSlot::NewFolder) return 0;
  return place.kind == StackSlot::Trash || store()->isFolderEditable(place.folder) ? Bar::Delete : Bar::Hide;
}

void QuilloraFileManagerViewController::tapOnFolderTitle(int slot) {
  const int folder = stack_->places()[slot].folder;
  if (isFolderOpen() || !store()->isFolderEditable(folder)) return tapOnAFolder(slot);
  playAudio("clic03", "aiff");
  auto alert = make<Alert>(tr("Folder's title"), tr("Enter new title"));
  alert->field(tr("Title"), false, store()->folderTitleAtIndex(folder));
  alert->button(tr("Cancel"), Alert::CancelButton);
  alert->button(tr("OK"), Alert::Normal, [this, slot, path = store()->folderPath(folder), alert = alert.get()] {
    const QString title = alert->fieldText().trimmed();
    if (auto problem = folderTitleProblem(title)) return say(tr("Folder's title"), tr(*problem));
    const StackSlot place = stack_->places().value(slot);
    if (place.folder < 0 || store()->folderPath(place.folder) != path) return;  // it is gone meanwhile
    store()->setFolderTitle(title, place.folder);
    waitForFileManager([this, slot] { stack_->reloadCover(slot); });
  });
  alert->show();
}

void QuilloraFileManagerViewController::createNewFolder() {
  const int look = int(app().random() % 12), before = store()->numberOfFolders();
  look >= 4 ? store()->createFolderWithTitleBackgroundPatternIndex("Quillora", 1, look - 3)
            : store()->createFolderWithTitleBackgroundColorIndex("Quillora", 1, look + 1);
  if (store()->numberOfFolders() != before + 1) return;  // the user has been told why
  const QList<StackSlot> all = places();
  const int slot = int(all.indexOf(StackSlot{StackSlot::Folder, 0}));
  if (all.size() == stack_->places().size() + 1) stack_->insertPlace(slot, all);
  updateCurrentDisplayedFolderIndex(slot);
}

// The cover turns over; its back is the picker.
void QuilloraFileManagerViewController::customizeFolder(int slot) {
  const int folder = stack_->places()[slot].folder;
  if (isFolderOpen() || folderPicker_) return;
  store()->selectFolderAtIndex(folder);
  folderPicker_ = make<QuilloraFolderPickerViewController>(store());
  folderPicker_->onClose = [this, slot](bool) { folderPickerDidClose(slot); };
  addChild(folderPicker_);
  view().setUserInteractionEnabled(false);
  animate({.seconds = kLeave}, [&] {
    stack_->spreadAround(slot, kAside);
    toolbar_->view().setAlpha(0);
  });
  animate(
      {.seconds = kTurn, .curve = Curve::EaseIn},
      [&] { stack_->coverAt(slot)->setTransform(edgeOn(FolderStack::kCentred)); },
      [this] {
        if (!folderPicker_) return;
        View& sheet = folderPicker_->view();
        {
          NoAnimation none;
          view().addSubview(folderPicker_->viewRef());
          sheet.setTransform(edgeOn(1));
        }
        animate({.seconds = kTurn, .curve = Curve::EaseOut}, [&] { sheet.setTransform({}); });
        view().setUserInteractionEnabled(true);
      });
}

void QuilloraFileManagerViewController::folderPickerDidClose(int slot) {
  auto sheet = std::exchange(folderPicker_, nullptr);
  view().setUserInteractionEnabled(false);
  auto turnBack = [this, slot] {
    stack_->reloadCover(slot);
    if (auto cover = stack_->coverAt(slot)) {
      cover->setTransform(edgeOn(FolderStack::kCentred));
      animate({.seconds = kTurn, .curve = Curve::EaseOut}, [&] { setFolder(*cover, FolderStack::kCentred); });
    }
    animate({.seconds = kLeave, .delay = kLeave}, [&] {
      stack_->spreadAround(slot, 0);
      toolbar_->view().setAlpha(1);
    });
    view().setUserInteractionEnabled(true);
  };
  animate(
      {.seconds = kTurn, .curve = Curve::EaseIn}, [&] { sheet->view().setTransform(edgeOn(1)); },
      [self = Weak<QuilloraFileManagerViewController>(this), sheet, turnBack] {
        sheet->view().removeFromSuperview();
        sheet->removeFromParent();
        if (self) self->waitForFileManager(turnBack);  // with the new title
      });
}

void QuilloraFileManagerViewController::deleteFolder(int slot) {
  if (!isFolderOpen()) deleteFolderAtIndex(slot, true);
}

void QuilloraFileManagerViewController::deleteFolderAtIndex(int slot, bool lowered) {
  const StackSlot place = stack_->places().value(slot, {StackSlot::NewFolder});
  const bool trash = place.kind == StackSlot::Trash;
  if (place.kind == StackSlot::NewFolder || (!trash && !store()->isFolderEditable(place.folder))) return;
  if (!trash && !store()->isFolderProprietaryAtIndex(place.folder))
    return say(tr("This folder belongs to %1").arg(store()->folderOwnerAtIndex(place.folder)),
               tr("You can only change its settings on this device"));
  if (!trash && store()->numberOfUserFolders() == 1)
    return say(tr("Delete"), tr("You can't delete the first folder !"));

  stack_->setScrollEnabled(false);
  auto ask = [this, slot, trash] {
    auto alert =
        make<Alert>(tr("Delete"), trash ? tr("Do you want to empty the trash folder ?")
                                        : tr("Do you want to delete this folder and all the quillora it contains ?"));
    alert->button(tr("Cancel"), Alert::CancelButton, [this, slot] {
      stack_->setScrollEnabled(true);
      stack_->lowerCover(slot, false);
    });
    alert->button(tr("Delete"), Alert::Destructive, [this, slot] { confirmFolderDeletion(slot); });
    alert->show();
  };
  lowered ? stack_->lowerCover(slot, true, ask) : ask();
}

void QuilloraFileManagerViewController::confirmFolderDeletion(int slot) {
  stack_->setScrollEnabled(true);
  const StackSlot place = stack_->places().value(slot, {StackSlot::NewFolder});
  if (place.kind == StackSlot::NewFolder) return;
  playAudio("Paper.trash.s", "aif");
  if (place.kind == StackSlot::Trash) {
    stack_->lowerCover(slot, false);
    return store()->emptyTrashFolder();
  }
  // The cover goes at once. Should the folder stay, for there are still drawings in it, so does its cover.
  QList<StackSlot> left = stack_->places();
  left.removeAt(slot);
  for (StackSlot& other : left)
    if (other.folder > place.folder) --other.folder;
  store()->deleteFolderAtIndex(place.folder, [this](bool) {
    loop().after(0, this, "folders", [this] { resetFolders(); });  // an empty folder is gone before its cover
  });
  stack_->removePlace(slot, left);
}

void QuilloraFileManagerViewController::confirmHideColoringBooks() {
  auto alert = make<Alert>(tr("Hide coloring books"), tr("Do you want to hide the coloring books?"));
  alert->button(tr("Cancel"), Alert::CancelButton);
  alert->button(tr("Hide"), Alert::Normal, [this] {
    playAudio("Paper.trash.s", "aif");
    const QList<StackSlot>& all = stack_->places();
    const auto book =
        std::find_if(all.begin(), all.end(), [&](auto& place) { return store()->isColoringBook(place.folder); });
    const int before = std::max(0, int(book - all.begin()) - 1);
    QuilloraInfoSettings::shared().enableColoringBooks = false;
    app().defaults.set("QuilloraInfoEnableColoringBooks", false);
    stack_->setPlaces(places(), before);
    updateCurrentDisplayedFolderIndex(before);
  });
  alert->show();
}
