#include "sharing/community/screens/record_controls.h"

#include "services/app.h"
#include "sharing/community/screens/badges.h"
#include "sharing/community/screens/community_look.h"

using community::kButton;

QuilloraCommunityLikeCheckBox::QuilloraCommunityLikeCheckBox(const QString& post, bool voteCountVisible)
    : DrawingPimmButton({0, 0, voteCountVisible ? 84 : kButton, kButton}),
      post_(post),
      voteCountVisible_(voteCountVisible) {
  setName("Like");
  setImage(imageNamed("Like-L-OFF"));
  setImage(imageNamed("Like-L-ON").tinted(colorNamed("accent")), Selected);
  titleLabel().setFont(systemFont(14));
  contentAlignment = Qt::AlignLeft;
  contentInsets = {13, 0, 0, 0};
  on(UpInside, this, "vote", &QuilloraCommunityLikeCheckBox::onVoteBoxCheck);
  folder_.votes().changed.connect(this, "vote", [this] { updateSubView(); });
  folder_.recordChanged.connect(this, "count", [this](const QString& name) {
    if (name == post_) updateSubView();
  });
  updateSubView();
}

void QuilloraCommunityLikeCheckBox::updateSubView() {
  auto post = folder_.post(post_);
  setHidden(!post);
  if (post && voteCountVisible_) setTitle(QString::number(community::likesOf(*post)));
  if (!isSendingVote_) setSelected(folder_.votes().checkMyVoteForRecord(post_));
}

void QuilloraCommunityLikeCheckBox::onVoteBoxCheck() {
  if (std::exchange(isSendingVote_, true)) return;
  bool likes = !selected();
  setSelected(likes);
  // The box may have scrolled away when the answer comes.
  folder_.votes().sendMyVoteWithRecord(
      post_, likes, [self = Weak<QuilloraCommunityLikeCheckBox>(this), &folder = folder_, likes](Failure failure) {
        if (self) {
          self->isSendingVote_ = false;
          self->updateSubView();
        }
        community::tellFailure(failure);
        if (failure) return;
        if (likes) QuilloraCommunityBadgePopup::callPopup(BadgeKind::Likes, BadgeMode::EarnedNow);
        folder.requestUserRecordUpdate();
      });
}

QuilloraCommunityDeleteDrawing::QuilloraCommunityDeleteDrawing(const QString& post, std::function<void()> deleted)
    : DrawingPimmButton({0, 0, kButton, kButton}), post_(post), deleted_(std::move(deleted)) {
  setName("Delete this post");
  setImage(imageNamed("fm.trash.off"));
  on(UpInside, this, "delete", [this] {
    community::askAreYouSure(tr("Delete this drawing ?"),
                             [self = Weak<QuilloraCommunityDeleteDrawing>(this).lock()] { self->deletePost(); });
  });
}

void QuilloraCommunityDeleteDrawing::deletePost() {
  setEnabled(false);
  auto& folder = QuilloraCommunityFolder::getCommunityFolder();
  folder.deleteRecordWithName(post_, &folder, [self = Weak<Control>(this), deleted = deleted_](Failure failure) {
    if (self) self->setEnabled(true);
    if (failure)
      community::tellFailure(failure);
    else
      deleted();
  });
}

QuilloraCommunityRecordKeyButton::QuilloraCommunityRecordKeyButton(const QString& post, const QString& key,
                                                                   Titles titles)
    : record_(post), key_(key), titles_(std::move(titles)) {
  follow();
}

QuilloraCommunityRecordKeyButton::QuilloraCommunityRecordKeyButton(const QString& user, QuilloraCommunityUserFlags flag,
                                                                   Titles titles)
    : record_(user), key_("userFlags"), flag_(flag), titles_(std::move(titles)) {
  follow();
  folder_.fetchUserRecordNamed(user);
}

void QuilloraCommunityRecordKeyButton::follow() {
  titleLabel().setFont(systemFont(13, 500));
  setTitleColor(colorNamed("accent"), Selected);
  folder_.recordChanged.connect(this, "state", [this](const QString& name) {
    if (name == record_) updateState();
  });
  updateState();
}

void QuilloraCommunityRecordKeyButton::updateState() {
  const Record record = (flag_ ? folder_.user(record_) : folder_.post(record_)).value_or(Record());
  if (titles_.on.isEmpty()) return setTitle(community::readable(record, key_, tr("No parent")));
  setSelected(flag_ ? (record.integer(key_) & flag_) != 0 : record.integer(key_) == 1);
  setTitle(isOn() ? titles_.on : titles_.off);
}
