#include "sharing/community/screens/community_cover.h"

#include "kit/animate.h"
#include "services/app.h"
#include "sharing/community/records/community_folder.h"
#include "sharing/community/screens/community_look.h"

namespace {
constexpr double kEnlarged = 1 / 0.67;  // the stack shrinks a cover by as much
const QRectF kCover(0, 0, 800, 600), kSheet(25, 19, 749, 564);
}  // namespace

Ref<View> makeCoverCaptions(const QString& title, const QString& text, const QColor& color) {
  auto captions = make<View>(QRectF(0, 610, kCover.width(), 92));
  captions->setUserInteractionEnabled(false);
  community::addLabel(*captions, title, {0, 0, kCover.width(), 52},
                      {.font = systemFont(28 * kEnlarged, 600), .color = color, .alignment = Qt::AlignCenter});
  community::addLabel(*captions, text, {0, 54, kCover.width(), 36},
                      {.font = systemFont(17 * kEnlarged), .color = color, .alignment = Qt::AlignCenter});
  return captions;
}

Ref<View> makeNewBadge() {
  const QSizeF size = QSizeF(100, 100) * kEnlarged;
  auto badge = make<ImageView>(imageNamed("BadgeNew", size));
  badge->setFrame({kCover.bottomRight() - QPointF(140, 130) * kEnlarged, size});
  const auto word = community::addLabel(
      *badge, tr("NEW"), badge->bounds().adjusted(24, 50, -24, -50),
      {.font = systemFont(28 * kEnlarged, 600), .color = Qt::white, .alignment = Qt::AlignCenter, .minimumScale = 0.4});
  word->setTransform(QTransform().rotate(-10));
  return badge;
}

CommunityCover::CommunityCover(QuilloraCommunityFolder& folder)
    : View(kCover),
      imageView_(make<ImageView>(QRectF({}, kSheet.size()).adjusted(18, 18, -18, -18))),
      captions_(makeCoverCaptions(tr("Community"), tr("Post your drawings, and draw after those of the others"),
                                  colorNamed("ink"))) {
  auto sheet = make<View>(kSheet);
  sheet->setBackgroundColor(Qt::white);
  sheet->setCornerRadius(3);
  sheet->setShadow({QColor(0, 0, 0, 41), 20, {0, 10}});
  sheet->setTransform(QTransform().rotate(-1));
  sheet->setUserInteractionEnabled(false);
  imageView_->setContentMode(Fill::AspectFill);
  imageView_->setClipsToBounds(true);
  imageView_->setImage(imageNamed("Folder-inspired-pattern"));
  sheet->addSubview(imageView_);
  addSubview(sheet);
  addSubview(captions_);
  if (!app().defaults.boolForKey(community::kHideNewBadgeKey)) {
    auto badgeNew = makeNewBadge();
    addSubview(badgeNew);
    folder.newBadgeShouldHide.connect(badgeNew.get(), "hide", [badge = badgeNew.get()] { badge->setHidden(true); });
  }

  captions_->setAlpha(folder.infoViewsVisible() ? 1 : 0);
  folder.infoViewsShouldShow.connect(this, "captions", [this](bool visible, bool animated) {
    animate({.seconds = animated ? 0.4 : 0}, [&] { captions_->setAlpha(visible ? 1 : 0); });
  });
  folder.preloadItemForAnimation(this, [this](const QImage& picture) { imageView_->setImage(picture); });
}
