#pragma once
// The user's likes. A post's count is counted anew from the votes, so that no retry and no race can spoil it.

#include <QHash>

#include "sharing/community/records/helper_base.h"

class CommunityVotes : public CloudkitHelperBase {
 public:
  using CloudkitHelperBase::CloudkitHelperBase;

  void updateAllMyVotes(Completion done = {});
  bool checkMyVoteForRecord(const QString& post) const { return voteOfPost_.contains(post); }
  QStringList getAllMyVotes() const { return voteOfPost_.keys(); }
  Signal<> changed;

  // `done` runs in any case; asking for what is so already is no failure.
  void sendMyVoteWithRecord(const QString& post, bool like, Completion done);

 private:
  void like(const QString& post, Completion done);
  void unlike(const QString& post, Completion done);
  void updateVoteCount(const QString& post, Completion done);

  QHash<QString, QString> voteOfPost_;
};
