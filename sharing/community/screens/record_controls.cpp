#include "sharing/community/screens/record_controls.h"

#include "kit/window/window.h"
#include "services/app.h"
#include "sharing/community/screens/badges.h"
#include "sharing/community/screens/community_look.h"
#include "sharing/dialogs/push_offer.h"

using community::kButton;
using LikeBox = QuilloraCommunityLikeCheckBox;
using DeleteButton = QuilloraCommunityDeleteDrawing;
using KeyButton = QuilloraCommunityRecordKeyButton;

LikeBox::QuilloraCommunityLikeCheckBox() : DrawingPimmButton({0, 0, 84, kButton}) {
  setName("Like");
  setImage(getImageForState(false));
  setImage(getImageForState(true), Selected);
  setFontSize(14);
  contentAlignment = Qt::AlignLeft;
  contentInsets = {13, 0, 0, 0};
  setHidden(true);
  on(UpInside, this, "vote", &LikeBox::OnVoteBoxCheck);
  folder_.myVotesChanged().connect(this, "vote", [this] { requestUserVote(); });
}

Image LikeBox::getImageForState(bool liked) {
  return liked ? imageNamed("Like-L-ON").tinted(colorNamed("accent")) : imageNamed("Like-L-OFF");
}

void LikeBox::setVoteCountVisible(bool visible) {
  voteCountVisible_ = visible;
  setFrame({frame().topLeft(), QSizeF(visible ? 84 : kButton, kButton)});
  if (!visible) setTitle({});
}

void LikeBox::setRecord(const QString& post) {
  currentRecordName_ = post;
  folder_.addWatchOnRecord(post, this, "count", [this] { updateVoteCountFromRecordID(); });
  updateSubView();
}

void LikeBox::updateSubView() {
  updateVoteCountFromRecordID();
  requestUserVote();
}

void LikeBox::updateVoteCountFromRecordID() {
  const auto post = folder_.getRecordFromID(currentRecordName_);
  setHidden(!post);
  if (!post) return;
  const qint64 likes = community::likesOf(*post);
  if (voteCountVisible_) setTitle(QString::number(likes));
  if (voteCountAsUpdated) voteCountAsUpdated(likes);
}

void LikeBox::requestUserVote() {
  if (!isSendingVote_) setSelected(folder_.checkMyVoteForRecord(currentRecordName_));
}

void LikeBox::OnVoteBoxCheck() {
  if (std::exchange(isSendingVote_, true)) return;
  qCDebug(communityLog, "Voting...");
  const bool likes = !selected();
  setSelected(likes);
  // The box may have scrolled away when the answer comes.
  folder_.sendMyVoteWithRecord(currentRecordName_,
                               [self = Weak<LikeBox>(this), &folder = folder_, likes](Failure failure) {
                                 if (self) {
                                   self->isSendingVote_ = false;
                                   self->updateSubView();
                                 }
                                 community::tellFailure(failure);
                                 if (failure) return;
                                 afterStroke([&folder, likes] {
                                   if (Window* window = keyWindow(); likes && window)
                                     QuilloraCommunityBadgePopup::callPopupOnView(window->root(), BadgeKind::Likes);
                                   folder.requestUserRecordUpdate();  // a badge goes by the counts before the like
                                 });
                               });
}

DeleteButton::QuilloraCommunityDeleteDrawing() : DrawingPimmButton({0, 0, kButton, kButton}) {
  setName("Delete this post");
  setImage(imageNamed("fm.trash.off"));
  on(UpInside, this, "delete", &DeleteButton::OnDelete);
}

void DeleteButton::OnDelete() {
  community::askAreYouSure(tr("Delete this drawing ?"),
                           [self = Weak<DeleteButton>(this).lock()] { self->deleteRecord(); });
}

void DeleteButton::deleteRecord() {
  setEnabled(false);
  auto& folder = QuilloraCommunityFolder::getCommunityFolder();
  auto OnDeleteComplete = [self = Weak<Control>(this), deleted = deleted](Failure failure) {
    if (self) self->setEnabled(true);
    if (failure)
      community::tellFailure(failure);
    else
      deleted();
  };
  folder.deleteRecordWithName(currentRecordName_, &folder, OnDeleteComplete);
}

KeyButton::QuilloraCommunityRecordKeyButton() {
  titleLabel().setFont(systemFont(13, 500));
  setTitleColor(colorNamed("accent.text"), Selected);
  on(UpInside, this, "run", &KeyButton::run);
}

void KeyButton::setKey(const QString& key) {
  currentRecordKey_ = key;
  flag_.reset();
}

void KeyButton::setFlag(qint64 flag) { flag_ = flag; }

void KeyButton::setString() {
  isString_ = true;
  setUserInteractionEnabled(false);
}

void KeyButton::setOnState(const QString& title, Object* target, Action action) {
  on_ = {title, target, std::move(action)};
}

void KeyButton::setOffState(const QString& title, Object* target, Action action) {
  off_ = {title, target, std::move(action)};
}

void KeyButton::setRecord(const QString& name) {
  currentRecordName_ = name;
  folder_.addWatchOnRecord(name, this, "state", [this] { updateState(); });
  updateState();
  if (isOfUser())
    folder_.updatUserRecordCache(name);
  else if (!folder_.getRecordFromID(name))
    folder_.updateEntryRecordCache(name);
}

void KeyButton::updateState() {
  const auto record =
      isOfUser() ? folder_.getUserRecordFromID(currentRecordName_) : folder_.getRecordFromID(currentRecordName_);
  if (isString_) return setTitle(community::readable(record.value_or(Record()), currentRecordKey_, tr("No parent")));
  const qint64 value = community::getAsInteger(currentRecordKey_, record);
  setSelected(flag_ ? (value & *flag_) != 0 : value == 1);
  setTitle(isOn() ? on_.title : off_.title);
}

void KeyButton::run() {
  const State state = isOn() ? on_ : off_;
  if (state.target && state.action) state.action(*this);
}
