#include "sharing/community/screens/badges.h"

#include "kit/animate.h"
#include "kit/layout.h"
#include "kit/overlay.h"
#include "kit/window/window.h"
#include "services/app.h"
#include "sharing/community/records/community_folder.h"
#include "sharing/community/screens/community_look.h"

using Popup = QuilloraCommunityBadgePopup;
using Badges = QuilloraCommunityUserBadges;

namespace {

// Each kind from its lowest level to its highest.
const std::vector<Badge>& badges() {
  using enum BadgeKind;
  // clang-format off
  static const std::vector<Badge> all{
      {Posts, 1, {"badge post_Official Member", "badge post_Official Member cc"}, "Post1", "post-L1",
       "1rst post", "Welcome to the new Recruit!", "Next rank : 10 posts"},
      {Posts, 10, {"badge post_Good fellow", "badge post_Good fellowcc"}, "Post2", "post-L2",
       "10 posts", "You're on the road to glory, Captain!", "Next rank : 20 posts"},
      {Posts, 20, {"badge post_1st star", "badge post_1st star cc"}, "Post3", "post-L3",
       "20 posts", "Awesome, a star is born, General!", "Next rank : 50 posts"},
      {Posts, 50, {"badge post_King", "badge post_King cc"}, "Post4", "post-L4",
       "50 posts", "Hats off to the King!", ""},
      {Likes, 1, {"badge like_prime", "badge like_prime cc", "badge like_prime cc2"}, "Like1", "like-L1",
       "1rst like", "Bravo! Your first like!", "Next level : 20 likes"},
      {Likes, 20, {"badge like_prince", "badge like_prince cc"}, "Like2", "like-L2",
       "20 likes", "Your likes are on fire!", "Next step : 100 likes"},
      {Likes, 100, {"badge like_prime emperor", "badge like_prime emperor cc"}, "Like3", "like-L3",
       "100 likes", "King of the likes! Keep it up!", ""},
      {Featured, 1, {"Badge feature"}, "Featured-rank", "",
       "", "\nWhat an artist !", "Bravo, you have been featured !"}};
  // clang-format on
  return all;
}

bool shouldDisplayBadge(qint64 count, int threshold, BadgeMode mode) {
  return mode == BadgeMode::EarnedNow ? count == threshold - 1 : count >= threshold;
}

// The highest levels are earned once in the life of an installation.
bool isEarnedAgain(const Badge& badge) {
  if (*badge.nextGoal) return false;
  const char* key = badge.kind == BadgeKind::Posts ? "CommunityFolderUserMaxPostBadgeAlreadyShown"
                                                   : "CommunityFolderUserMaxVoteBadgeAlreadyShown";
  bool shown = app().defaults.boolForKey(key);
  app().defaults.set(key, true);
  return shown;
}

class Ribbon : public View {
 public:
  using View::View;

 private:
  void drawRect(QPainter& painter) override {
    const double w = width(), h = height(), notch = 12;
    painter.setPen(Qt::NoPen);
    painter.setBrush(colorNamed("accent"));
    painter.drawPolygon(QPolygonF({{0, 0}, {w, 0}, {w - notch, h / 2}, {w, h}, {0, h}, {notch, h / 2}}));
  }
};

// Not earned yet.
Image greyed(Image badge) {
  QImage grey =
      badge.pixels.convertToFormat(QImage::Format_Grayscale8).convertToFormat(QImage::Format_ARGB32_Premultiplied);
  QPainter painter(&grey);
  painter.setCompositionMode(QPainter::CompositionMode_DestinationIn);
  painter.drawImage(0, 0, badge.pixels);
  painter.fillRect(grey.rect(), QColor(0, 0, 0, 102));
  painter.end();
  return Image(grey, badge.scale);
}

QTransform scaled(double scale) { return QTransform::fromScale(scale, scale); }

}  // namespace

const Badge* badgeFor(const Record& user, BadgeKind kind, BadgeMode mode) {
  if (kind == BadgeKind::Featured)
    return user.integer("userFlags") & QuilloraCommunityUserFlagFeaturedBadgeShown ? &badges().back() : nullptr;
  const char* key = kind == BadgeKind::Posts ? "postCount" : "voteCount";
  if (!user.has(key)) return nullptr;
  const qint64 count = std::max<qint64>(user.integer(key), 0);
  const Badge* found = nullptr;
  for (const Badge& badge : badges())
    if (badge.kind == kind && shouldDisplayBadge(count, badge.threshold, mode)) found = &badge;
  return found;
}

bool Popup::callPopupOnView(View& parent, BadgeKind type, BadgeMode mode, const QString& userRecord, Done completion) {
  auto& folder = QuilloraCommunityFolder::getCommunityFolder();
  const auto user = folder.getUserRecordFromID(userRecord.isEmpty() ? folder.userRecordName() : userRecord);
  if (type != BadgeKind::Featured || !user) folder.requestUserRecordUpdate(userRecord);
  auto popup = make<Popup>(parent.bounds());
  if (!user || !popup->prepareContentWithRecord(*user, type, mode)) {
    if (completion) completion(false);
    return false;
  }
  parent.addSubview(popup);
  popup->play(std::move(completion));
  return true;
}

Popup::QuilloraCommunityBadgePopup(QRectF frame)
    : Control(frame),
      contentView_(make<View>(QRectF(0, 0, 320, 372))),
      badgeImageView_(make<ImageView>(QRectF(60, 20, 200, 200))),
      medalImage_(make<ImageView>(QRectF(264, -24, 72, 88))) {
  dressPanel(*contentView_);
  contentView_->setShadow({QColor(0, 0, 0, 64), 5, {0, 20}});
  contentView_->setUserInteractionEnabled(false);
  if (app().device.isPhone()) contentView_->setTransform(scaled(0.8));
  setAutoresizingMask(kFills);
  contentView_->setAutoresizingMask(kStaysCentered);
  addSubview(contentView_);
  contentView_->addSubview(badgeImageView_);
  contentView_->addSubview(medalImage_);
  on(UpInside, this, "leave", &Popup::leave);
}

bool Popup::prepareContentWithRecord(const Record& user, BadgeKind type, BadgeMode mode) {
  badge_ = badgeFor(user, type, mode);
  if (!badge_ || (mode == BadgeMode::EarnedNow && isEarnedAgain(*badge_))) return false;
  badgeImageView_->setImage(imageNamed(badge_->frames.first()));
  medalImage_->setImage(imageNamed(badge_->medal));
  const TextLook bold{.font = systemFont(17, 600), .alignment = Qt::AlignCenter, .minimumScale = 0.7};
  if (*badge_->rank) {
    auto ribbon = make<Ribbon>(QRectF(60, 228, 200, 36));
    community::addLabel(*ribbon, tr(badge_->rank), ribbon->bounds(), bold)->setTextColor(Qt::white);
    contentView_->addSubview(ribbon);
  }
  const double y = *badge_->rank ? 288 : 260;
  community::addLabel(*contentView_, tr(badge_->congratulation).trimmed(), {16, y, 288, 22}, bold);
  community::addLabel(*contentView_, tr(badge_->nextGoal), {16, y + 30, 288, 20},
                      {.color = colorNamed("quiet"), .alignment = Qt::AlignCenter, .minimumScale = 0.7});
  return true;
}

void Popup::play(Done completion) {
  completion_ = std::move(completion);
  presentOverlay(*this, {.cancel = [this] { leave(); }, .confirm = [this] { leave(); }});
  contentView_->setCenter(bounds().center() - QPointF(0, height()));
  medalImage_->setTransform(scaled(0.5));
  animate({.seconds = 0.3, .touches = true}, [this] {
    contentView_->setCenter(bounds().center());
    setBackgroundColor(colorNamed("tracing"));
  });
  struct Step {
    double from, to, scale;
  };
  for (Step step : {Step{0.3, 0.6, 1.5}, Step{0.6, 0.8, 0.87}, Step{0.8, 0.9, 1}, Step{4, 4.3, 0.01}})
    animate({.seconds = step.to - step.from, .delay = step.from},
            [&] { medalImage_->setTransform(scaled(step.scale)); });

  QList<Image> frames;
  for (const QString& name : badge_->frames) frames << imageNamed(name);
  loop().after(1, this, "shine", [this, frames] { badgeImageView_->play(frames, 1, 3); });
  loop().after(4.5, this, "leave", [this] { leave(); });
}

void Popup::leave() {
  if (std::exchange(leaving_, true)) return;
  withdrawOverlay(*this);
  animate(
      {.seconds = 0.3},
      [this] {
        contentView_->setCenter(bounds().center() + QPointF(0, height()));
        setBackgroundColor(QColor(255, 255, 255, 0));
      },
      [self = Weak<View>(this), completion = std::move(completion_)] {
        if (self) self->removeFromSuperview();
        if (completion) completion(true);
      });
}

Badges::QuilloraCommunityUserBadges(QPointF corner)
    : View(QRectF(corner - QPointF(2, 2), QSizeF(40, 89))),
      postCountBadge_(addButton(BadgeKind::Posts, "Rank by posts", 0)),
      voteCountBadge_(addButton(BadgeKind::Likes, "Level by likes", 49)) {}

void Badges::setRecord(const QString& user) {
  currentRecordName_ = user;
  QuilloraCommunityFolder::getCommunityFolder().addWatchOnRecord(user, this, "badges",
                                                                 [this] { requestBadgesUpdate(); });
  requestBadgesUpdate();
}

Ref<Button> Badges::addButton(BadgeKind kind, const QString& name, double y) {
  auto button = make<Button>(QRectF(0, y, 40, 40));
  button->contentInsets = {2, 2, 2, 2};
  button->setName(name);
  button->on(Control::UpInside, this, "show",
             [this, kind] { Popup::callPopupOnView(window()->root(), kind, BadgeMode::Current, currentRecordName_); });
  addSubview(button);
  return button;
}

void Badges::requestBadgesUpdate() {
  const Record user =
      QuilloraCommunityFolder::getCommunityFolder().getUserRecordFromID(currentRecordName_).value_or(Record());
  for (auto& [button, kind] : {std::pair(postCountBadge_, BadgeKind::Posts), {voteCountBadge_, BadgeKind::Likes}}) {
    const Badge* badge = badgeFor(user, kind, BadgeMode::Current);
    const Badge& first = *std::ranges::find(badges(), kind, &Badge::kind);
    button->setEnabled(badge);
    button->setImage(badge ? imageNamed(badge->button) : greyed(imageNamed(first.button)));
  }
}
