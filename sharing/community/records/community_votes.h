#pragma once
// The user's likes. A post's count is counted anew from the votes, so that no retry and no race can spoil it.

#include <QHash>

#include "sharing/community/records/helper_base.h"

class CommunityVotes : public CloudkitHelperBase {
 public:
  using CloudkitHelperBase::CloudkitHelperBase;

  void updateAllMyVotes(Completion done = {});
  bool checkMyVoteForRecord(const QString& post) const { return currentUserVotesByImageRecordName_.contains(post); }
  QStringList getAllMyVotes() const { return currentUserVotesByImageRecordName_.keys(); }
  void getAllVotesForUser(const QString& user, Object* owner, RecordDatabase::Answer<Records> answer);
  Signal<> changed;

  // Likes the post, or takes the like back. `done` runs in any case; a like that is there already is no failure.
  void sendMyVoteWithRecord(const QString& post, Completion done);
  // The post is fetched before the votes are counted: whoever counts in between changes its tag, and we start again.
  void updateVoteCount(const QString& post, Completion done);

 private:
  void like(const QString& post, Completion done);
  void unlike(const QString& post, Completion done);

  QHash<QString, QString> currentUserVotesByImageRecordName_;
};
