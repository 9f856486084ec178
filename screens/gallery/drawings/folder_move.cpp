#include "screens/gallery/drawings/folder_move.h"

#include "document/store/quillora_file_manager.h"
#include "screens/gallery/folder_rules.h"
#include "services/app.h"
#include "services/logical_screen.h"

namespace {
constexpr double kPile = 512, kPileBottom = 100, kSeconds = 0.4;
constexpr double kAngles[] = {0, 6, -1, 2, -2};  // degrees; a pile isn't neat
}  // namespace

QList<StackSlot> foldersToMoveTo(QuilloraFileManager& store) {
  QList<StackSlot> targets;
  for (int folder = 0; folder < store.numberOfFolders(); ++folder)
    if (folder != store.currentFolderIndex() && rulesOf(store.folderKind(folder)).takesDrawings)
      targets << slotForFolder(store, folder);
  return targets;
}

FolderMove::FolderMove(Ref<QuilloraGridView> grid, Ref<QuilloraFileManager> store, Delegate<OpenFolderDelegate> gallery,
                       const QStringList& packages)
    : grid_(std::move(grid)),
      store_(std::move(store)),
      gallery_(std::move(gallery)),
      screen_(grid_->superview()->bounds()),
      targets_(make<FolderStack>(screen_.translated(0, screen_.height()))) {
  targets_->stackDelegate = this;
  grid_->superview()->insertSubviewBelowSubview(targets_, grid_.get());
  targets_->setPlaces(foldersToMoveTo(*store_), 0);
  for (const QString& package : packages)
    if (const int index = grid_->indexOfKey(package); index >= 0)
      pile_ << Weak<QuilloraGridImageView>(grid_->elementAtIndex(index)).lock();
  lift();
  logicalScreen().changed.connect(this, "size", [this] {
    if (!changingFolder_) return;
    const NoAnimation atOnce;
    screen_ = grid_->superview()->bounds();
    targets_->setFrame(screen_);
    lift();
  });
}

FolderMove::~FolderMove() { targets_->removeFromSuperview(); }

FolderCover FolderMove::coverForSlot(const StackSlot& slot) { return coverOfSlot(*store_, slot); }

void FolderMove::lift() {
  grid_->setClipsToBounds(false);  // the pile hangs out of it
  grid_->setUserInteractionEnabled(false);
  animate({.seconds = kSeconds, .touches = true}, [&] {
    grid_->setCenter(screen_.center() - QPointF(0, screen_.height()));
    gallery_->raiseCurrentFolder();
    targets_->setCenter(screen_.center());
    for (int i = 0; i < pile_.size(); ++i) {
      QuilloraGridImageView& drawing = *pile_[i];
      grid_->bringSubviewToFront(&drawing);
      const double scale = kPile / drawing.width();
      const QPointF place(screen_.center().x(), kPileBottom - drawing.height() * scale / 2);
      drawing.setCenter(grid_->convertPointFromView(place, grid_->superview()));
      drawing.setTransform(QTransform::fromScale(scale, scale).rotate(kAngles[i % std::size(kAngles)]));
      drawing.setAlpha(1);
    }
  });
  grid_->loadDelayedViews();  // ticked ones may come from far away
}

void FolderMove::validateChangeFolder(int slot) {
  const auto folder = folderOfSlot(*store_, targets_->places()[slot]);
  if (!folder || !std::exchange(changingFolder_, false)) return;
  pile_.clear();
  onChoice(*folder, targets_->convertPointToView(targets_->centreOf(slot), nullptr));
  loop().after(Motion().seconds, this, "come back", [this] { comeBack(true); });
}

void FolderMove::cancelChangeFolder() {
  if (std::exchange(changingFolder_, false)) comeBack(false);
}

void FolderMove::comeBack(bool moved) {
  grid_->setUserInteractionEnabled(true);
  animate(
      {.seconds = kSeconds},
      [&] {
        grid_->setCenter(screen_.center());
        targets_->setCenter(screen_.center() + QPointF(0, screen_.height()));
        grid_->layoutForcing();
        gallery_->displayCurrentFolder();
      },
      [this, self = shared_from_this()] { grid_->setClipsToBounds(true); });  // and the folders stay until then
  onEnd(moved);
}
