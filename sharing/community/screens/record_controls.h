#pragma once
// Small controls that stand for one record, and follow it.

#include "sharing/community/records/community_folder.h"
#include "ui/common/button.h"

// A heart and the number of likes. The heart changes at once, and changes back if the vote doesn't get through.
class QuilloraCommunityLikeCheckBox : public DrawingPimmButton {
 public:
  QuilloraCommunityLikeCheckBox(const QString& post, bool voteCountVisible);

 private:
  void updateSubView();
  void onVoteBoxCheck();

  QuilloraCommunityFolder& folder_ = QuilloraCommunityFolder::getCommunityFolder();
  QString post_;
  bool voteCountVisible_, isSendingVote_ = false;
};

// Deletes the user's own post, after a question.
class QuilloraCommunityDeleteDrawing : public DrawingPimmButton {
 public:
  QuilloraCommunityDeleteDrawing(const QString& post, std::function<void()> deleted);

 private:
  void deletePost();
  QString post_;
  std::function<void()> deleted_;
};

// Its title follows one field of a post, or one flag of a user.
class QuilloraCommunityRecordKeyButton : public DrawingPimmButton {
 public:
  struct Titles {
    QString off, on;  // none: it shows the field's text
  };
  QuilloraCommunityRecordKeyButton(const QString& post, const QString& key, Titles titles = {});
  QuilloraCommunityRecordKeyButton(const QString& user, QuilloraCommunityUserFlags flag, Titles titles);

  QString getRecordName() const { return record_; }
  bool isOn() const { return selected(); }

 private:
  void follow();
  void updateState();

  QuilloraCommunityFolder& folder_ = QuilloraCommunityFolder::getCommunityFolder();
  QString record_, key_;
  int flag_ = 0;
  Titles titles_;
};
