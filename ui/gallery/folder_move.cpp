#include "ui/gallery/folder_move.h"

#include "kit/alert.h"
#include "services/app.h"

namespace {
constexpr double kPile = 512, kPileBottom = 100;
constexpr double kAngles[] = {0, 6, -1, 2, -2};  // degrees; a pile isn't neat
}  // namespace

FolderMove::FolderMove(QuilloraFileManagerViewController& gallery, const QStringList& packages,
                       std::function<void(bool)> done)
    : gallery_(gallery), packages_(packages), done_(std::move(done)), grid_(gallery.grid_) {
  QList<StackSlot> targets;
  for (const StackSlot& place : gallery.places())
    if (place.kind == StackSlot::Folder && place.folder != gallery.store()->currentFolderIndex() &&
        gallery.store()->isFolderEditable(place.folder))
      targets << place;
  if (targets.isEmpty()) {
    auto alert = make<Alert>(tr("Change folder"), tr("There is no other folder."));
    alert->button(tr("OK"), Alert::Normal, [self = Weak<FolderMove>(this)] {
      if (self) self->finish(-1);
    });
    alert->show();
    return;
  }
  View& root = gallery.view();
  targets_ = make<FolderStack>(root.bounds().translated(0, root.height()));
  targets_->stackDelegate = this;
  root.insertSubviewBelowSubview(targets_, &gallery.toolbar_->view());
  targets_->setPlaces(targets, 0);
  gallery.toolbar_->setUserInteractionEnabled(false);
  lift();
}

FolderCover FolderMove::folderStackCover(FolderStack&, const StackSlot& slot) {
  return gallery_.store()->coverForFolderAtIndex(slot.folder);
}

void FolderMove::lift() {
  View& root = gallery_.view();
  const double height = root.height();
  animate({.seconds = 0.4}, [&] {
    gallery_.sortButton_->setAlpha(0);
    grid_->setCenter(grid_->center() - QPointF(0, height));
    gallery_.cover_->setCenter(gallery_.cover_->center() - QPointF(0, height));
    targets_->setFrame(root.bounds());
    int place = 0;
    for (const QString& package : packages_) {
      auto* drawing = grid_->elementAtIndex(grid_->indexOfPath(package));
      if (!drawing) continue;
      grid_->bringSubviewToFront(drawing);
      drawing->setChecked(false);
      const double tall = drawing->height() * kPile / drawing->width();
      const QRectF pile((root.width() - kPile) / 2, kPileBottom - tall, kPile, tall);
      drawing->setFrame(grid_->convertRectFromView(pile, &root));
      drawing->setTransform(QTransform().rotate(kAngles[place++ % 5]));
    }
  });
}

void FolderMove::finish(int folder) {
  auto done = std::exchange(done_, nullptr);
  if (!done) return;
  auto self = weak_from_this().lock();
  auto store = gallery_.store();
  if (folder >= 0) store->moveDrawingsAtIndices(gallery_.drawingIndexes(packages_), folder);
  gallery_.toolbar_->setUserInteractionEnabled(true);
  if (targets_) {
    View& root = gallery_.view();
    animate(
        {.seconds = 0.4},
        [&] {
          gallery_.sortButton_->setAlpha(1);
          grid_->setCenter(root.bounds().center());
          targets_->setFrame(root.bounds().translated(0, root.height()));
          for (const QString& package : packages_)
            if (auto* drawing = grid_->elementAtIndex(grid_->indexOfPath(package))) {
              drawing->setTransform(QTransform::fromScale(0.75, 0.75));
              drawing->setAlpha(folder >= 0 ? 0 : 1);
            }
        },
        [self, targets = targets_] { targets->removeFromSuperview(); });
    gallery_.setOpenness(1);
  }
  for (int i = 0; i < grid_->numberOfElements(); ++i) grid_->elementAtIndex(i)->setTransform({});
  gallery_.move_ = nullptr;
  done(folder >= 0);
  grid_->setNeedsLayout();
  store->whenReady([gallery = Weak<QuilloraFileManagerViewController>(&gallery_)] {
    if (gallery) gallery->refreshFolderDisplay();
  });
}
