#pragma once
// Small controls that stand for one record, and follow it.

#include "sharing/community/records/community_folder.h"
#include "ui/common/button.h"

// A heart and the number of likes. The heart changes at once, and changes back if the vote doesn't get through.
class QuilloraCommunityLikeCheckBox : public DrawingPimmButton {
 public:
  QuilloraCommunityLikeCheckBox();
  std::function<void(qint64 likes)> voteCountAsUpdated;  // also when the post is first known

  static Image getImageForState(bool liked);
  void setRecord(const QString& post);  // hidden until it is known
  void setFontSize(double points) { titleLabel().setFont(systemFont(points)); }
  void setVoteCountVisible(bool visible);

 private:
  void updateSubView();
  void updateVoteCountFromRecordID();
  void requestUserVote();
  void OnVoteBoxCheck();

  QuilloraCommunityFolder& folder_ = QuilloraCommunityFolder::getCommunityFolder();
  QString currentRecordName_;
  bool voteCountVisible_ = true, isSendingVote_ = false;
};

// Deletes the user's own post, after a question.
class QuilloraCommunityDeleteDrawing : public DrawingPimmButton {
 public:
  QuilloraCommunityDeleteDrawing();
  std::function<void()> deleted;
  void setRecord(const QString& post) { currentRecordName_ = post; }

 private:
  void OnDelete();
  void deleteRecord();
  QString currentRecordName_;
};

// Its title and its action follow one field of a post or a member, or one flag of the field.
class QuilloraCommunityRecordKeyButton : public DrawingPimmButton {
 public:
  using Action = std::function<void(QuilloraCommunityRecordKeyButton& sender)>;
  QuilloraCommunityRecordKeyButton();

  void setRecord(const QString& name);
  void setKey(const QString& key);  // "userFlags" is a member's, any other a post's
  void setFlag(qint64 flag);        // otherwise the field is on if it is 1
  void setString();                 // shows the field's text, and does nothing
  void setOnState(const QString& title, Object* target, Action action);
  void setOffState(const QString& title, Object* target, Action action);
  void updateState();

  QString getRecordName() const { return currentRecordName_; }
  bool isOn() const { return selected(); }

 private:
  struct State {
    QString title;
    Weak<Object> target;
    Action action;
  };
  bool isOfUser() const { return currentRecordKey_ == "userFlags"; }
  void run();

  QuilloraCommunityFolder& folder_ = QuilloraCommunityFolder::getCommunityFolder();
  QString currentRecordName_, currentRecordKey_;
  std::optional<qint64> flag_;
  bool isString_ = false;
  State on_, off_;
};
