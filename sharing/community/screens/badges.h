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
  // No user: the current one. False: there is nothing to show. `completion` runs when the popup has gone, or at once.
  static bool callPopupOnView(View& parent, BadgeKind type, BadgeMode mode = BadgeMode::EarnedNow,
                              const QString& userRecord = {}, Done completion = {});

  explicit QuilloraCommunityBadgePopup(QRectF frame);

 private:
  bool prepareContentWithRecord(const Record& user, BadgeKind type, BadgeMode mode);  // false: no badge to show
  void play(Done completion);
  void leave();

  const Badge* badge_ = nullptr;
  Ref<View> contentView_;
  Ref<ImageView> badgeImageView_, medalImage_;
  Done completion_;
  bool leaving_ = false;
};

// A member's two ranks, one above the other; a tap shows the badge.
class QuilloraCommunityUserBadges : public View {
 public:
  explicit QuilloraCommunityUserBadges(QPointF corner);
  void setRecord(const QString& user);

 private:
  void requestBadgesUpdate();
  Ref<Button> addButton(BadgeKind kind, const QString& name, double y);
  QString currentRecordName_;
  Ref<Button> postCountBadge_, voteCountBadge_;
};
