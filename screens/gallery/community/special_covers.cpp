#include "screens/gallery/community/special_covers.h"

#include "services/app.h"
#include "sharing/community/activities/activity_store.h"
#include "sharing/community/screens/community_cover.h"
#include "sharing/community/screens/community_look.h"

namespace {

Ref<ImageView> enlarged(const QString& name) {
  return make<ImageView>(imageNamed(name, imageNamed(name).size() / 0.67));  // the stack shrinks a cover by as much
}

void addPens(View& cover) {
  auto marker = enlarged("RedMarker");
  marker->setCenter({cover.width() - 50 - marker->width() / 2, 100 + marker->height() / 2});
  marker->setTransform(QTransform().rotate(36));
  cover.addSubview(marker);
  auto pencil = enlarged("RedPencil");
  pencil->setCenter({140 + pencil->width() / 2, cover.height() - pencil->height() / 2});
  cover.addSubview(pencil);
}

}  // namespace

Ref<View> dressSpecialCover(View& cover, FolderCover::Kind kind) {
  Ref<View> captions;
  if (kind == FolderCover::Inspired) {
    QFont spaced = systemFont(54, 600);
    spaced.setLetterSpacing(QFont::AbsoluteSpacing, 5);
    community::addLabel(cover, tr("INSPIRED"), cover.bounds(), {.font = spaced, .alignment = Qt::AlignCenter});
    captions = makeCoverCaptions(tr("Inspiration"), tr("Your drawings inspired by the community"), Qt::white);
  } else if (kind == FolderCover::Activities) {
    addPens(cover);
    if (!app().defaults.boolForKey(QuilloraCKActivity::kOpenedKey)) cover.addSubview(makeNewBadge());
    captions = makeCoverCaptions(tr("Daily Activities"), tr("Choose from a selection of funny activities!"), Qt::white);
  }
  if (captions) cover.addSubview(captions);
  return captions;
}
