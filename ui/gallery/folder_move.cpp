#include "ui/gallery/folder_move.h"

#include "services/app.h"

namespace {
constexpr double kPile = 512, kPileBottom = 100, kSeconds = 0.4;
constexpr double kAngles[] = {0, 6, -1, 2, -2};  // degrees; a pile isn't neat
}  // namespace

void FolderMove::start(QuilloraFileManagerViewController& gallery, const QStringList& packages,
                       std::function<void(bool)> done) {
  QList<StackSlot> targets;
  for (const StackSlot& place : gallery.places())
    if (place.kind == StackSlot::Folder && place.folder != gallery.store()->currentFolderIndex() &&
        gallery.store()->isFolderEditable(place.folder))
      targets << place;
  if (!targets.isEmpty()) {
    gallery.move_ = make<FolderMove>(gallery, packages, targets, std::move(done));
    return;
  }
  gallery.say(tr("Change folder"), tr("There is no other folder."));
  if (done) done(false);
}

FolderMove::FolderMove(QuilloraFileManagerViewController& gallery, const QStringList& packages,
                       const QList<StackSlot>& targets, std::function<void(bool)> done)
    : gallery_(gallery), packages_(packages), done_(std::move(done)), grid_(gallery.grid_) {
  View& root = gallery.view();
  targets_ = make<FolderStack>(root.bounds().translated(0, root.height()));
  targets_->stackDelegate = this;
  root.insertSubviewBelowSubview(targets_, grid_.get());
  targets_->setPlaces(targets, 0);
  gallery.toolbar_->setUserInteractionEnabled(false);
  for (const QString& package : packages_)
    if (const int index = grid_->indexOfKey(package); index >= 0) pile_ << grid_->elements_[index];
  lift();
}

FolderCover FolderMove::coverForSlot(const StackSlot& slot) {
  return gallery_.store()->visualForFolderAtIndex(slot.folder);
}

void FolderMove::lift() {
  View& root = gallery_.view();
  const QPointF up(0, -root.height());
  grid_->setClipsToBounds(false);  // the pile hangs out of it
  grid_->setUserInteractionEnabled(false);
  animate({.seconds = kSeconds, .touches = true}, [&] {
    gallery_.directorySortingButton_->setAlpha(0);
    grid_->setCenter(grid_->center() + up);
    gallery_.currentFolder_->setCenter(gallery_.currentFolder_->center() + up);
    targets_->setCenter(root.bounds().center());
    for (int i = 0; i < pile_.size(); ++i) {
      QuilloraGridImageView& drawing = *pile_[i];
      grid_->bringSubviewToFront(&drawing);
      drawing.setChecked(false);
      const double scale = kPile / drawing.width();
      const QPointF place(root.width() / 2, kPileBottom - drawing.height() * scale / 2);
      drawing.setCenter(grid_->convertPointFromView(place, &root));
      drawing.setTransform(QTransform::fromScale(scale, scale).rotate(kAngles[i % 5]));
    }
  });
}

void FolderMove::finish(int folder) {
  if (std::exchange(finished_, true)) return;
  if (folder < 0) return comeBack();
  // Into the cover in the middle.
  const QPointF cover = targets_->convertPointToView(targets_->centreOf(targets_->shownSlot()), nullptr);
  pile_.clear();
  gallery_.takeAway(packages_, cover, [this, folder](const std::vector<int>& drawings) {
    gallery_.store()->moveDrawingsAtIndices(drawings, folder);
  });
  loop().after(Motion().seconds, this, "come back", [this] { comeBack(); });
}

void FolderMove::comeBack() {
  const auto self = weak_from_this().lock();
  const bool moved = pile_.isEmpty();
  View& root = gallery_.view();
  gallery_.move_ = nullptr;
  gallery_.toolbar_->setUserInteractionEnabled(true);
  grid_->setUserInteractionEnabled(true);
  animate(
      {.seconds = kSeconds},
      [&] {
        grid_->setCenter(root.bounds().center());
        targets_->setCenter(root.bounds().center() + QPointF(0, root.height()));
        for (auto& drawing : pile_) drawing->setTransform({});
        grid_->arrange();
        gallery_.openCurrentFolderWithPercent(1);
      },
      [this, self] {
        targets_->removeFromSuperview();
        grid_->setClipsToBounds(true);
        gallery_.refreshFolderDisplay();
      });
  for (auto& drawing : pile_) drawing->setChecked(gallery_.toolbar_->selectedItems.contains(drawing->entry.key));
  if (auto done = std::exchange(done_, nullptr)) done(moved);
}
