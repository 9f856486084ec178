#pragma once
// Members earn badges by posting, by liking and by being featured.

#include "kit/controls/control.h"
#include "services/cloud/record.h"

enum class BadgeKind { Likes, Posts, Featured };
enum class BadgeMode {
  EarnedNow,  // by what the user has just done, which the record doesn't count yet
  Current,    // the highest that a member has
};

struct Badge {
  BadgeKind kind;
  int threshold;
  QStringList frames;
  const char *medal, *button, *rank, *congratulation, *nextGoal;
};
const Badge* badgeFor(const Record& user, BadgeKind kind, BadgeMode mode);  // null: none

// Celebrates a badge for five seconds, or until it is tapped.
class QuilloraCommunityBadgePopup : public Control {
 public:
  using Done = std::function<void(bool shown)>;
  // No user: the current one. `done` runs when the popup has gone, or at once.
  static bool callPopup(BadgeKind kind, BadgeMode mode, const QString& user = {}, Done done = {});

  QuilloraCommunityBadgePopup(const Badge& badge, Done done);

 private:
  void play(const Badge& badge);
  void leave();

  Ref<View> contentView_;
  Ref<ImageView> badgeImageView_, medalImage_;
  Done done_;
  bool leaving_ = false;
};

// A member's two ranks, one above the other; a tap shows the badge.
class QuilloraCommunityUserBadges : public View {
 public:
  QuilloraCommunityUserBadges(QPointF corner, const QString& user);

 private:
  void updateBadgesDisplay();
  Ref<Button> addButton(BadgeKind kind, const QString& name, double y);
  QString user_;
  Ref<Button> postCountBadge_, voteCountBadge_;
};
