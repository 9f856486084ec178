#include "sharing/community/records/community_votes.h"

#include "sharing/community/records/community_folder.h"

using Is = RecordQuery::Is;

void CommunityVotes::getAllVotesForUser(const QString& user, Object* owner, RecordDatabase::Answer<Records> answer) {
  const RecordQuery votes{.type = "Votes",
                          .conditions = {{"user", Is::Equal, user}},
                          .keys = {"image"},
                          .limit = 1000,
                          .sortKey = "createdAt"};
  database_.queryAll(owner, votes, std::move(answer));
}

void CommunityVotes::updateAllMyVotes(Completion done) {
  getAllVotesForUser(folder_.userRecordName(), this, [this, done](Records votes, Failure failure) {
    if (completionBlockForOperation("votes", failure)) {
      currentUserVotesByImageRecordName_.clear();
      for (const Record& vote : votes) currentUserVotesByImageRecordName_[vote.text("image")] = vote.id;
      changed();
    }
    if (done) done(failure);
  });
}

void CommunityVotes::sendMyVoteWithRecord(const QString& post, Completion done) {
  auto sent = [=, this](Failure failure) {
    logFailure("error ", failure);
    changed();
    if (failure) return done(failure);
    updateVoteCount(post, [done](Failure failure) {
      logFailure("Error update vote ", failure);
      done({});  // the vote stands, and the next one counts it
    });
  };
  folder_.setUserRecordID([=, this](Failure failure) {
    if (failure) return done(failure);
    if (checkMyVoteForRecord(post))
      unlike(post, sent);
    else
      like(post, sent);
  });
}

void CommunityVotes::like(const QString& post, Completion done) {
  Record vote = Record::create("Votes");
  vote.set("createdAt", Record::now());
  vote.set("user", folder_.userRecordName());
  vote.set("image", post);
  auto attempt = [=, this](Completion ended) {
    database_.save(this, vote, [=, this](Record stored, Failure failure) {
      if (is(failure, RecordError::RecordChanged)) return updateAllMyVotes(ended);  // liked on another device
      if (!failure) {
        qCDebug(communityLog, "Added %s", qPrintable(stored.id));
        currentUserVotesByImageRecordName_[post] = stored.id;
      }
      ended(failure);
    });
  };
  withRetries(this, attempt, done);
}

void CommunityVotes::unlike(const QString& post, Completion done) {
  const QString vote = currentUserVotesByImageRecordName_.value(post);
  withRetries(
      this, [=, this](Completion ended) { database_.remove(this, "Votes", vote, ended); },
      [=, this](Failure failure) {
        if (!failure) {
          qCDebug(communityLog, "Deleted %s", qPrintable(vote));
          currentUserVotesByImageRecordName_.remove(post);
        }
        done(failure);
      });
}

void CommunityVotes::updateVoteCount(const QString& name, Completion done) {
  RecordQuery votes{.type = "Votes", .conditions = {{"image", Is::Equal, name}}};
  auto store = [this](Record post, qint64 count, Completion ended) {
    post.set("voteCount", count);
    database_.save(this, post, [=, this](Record stored, Failure failure) {
      if (!failure) folder_.remember(stored);
      ended(failure);
    });
  };
  auto attempt = [=, this](Completion ended) {
    database_.fetch(this, "Images", name, {"voteCount"}, [=, this](Record post, Failure failure) {
      if (failure) return ended(failure);
      database_.count(this, votes,
                      [=](qint64 count, Failure failure) { failure ? ended(failure) : store(post, count, ended); });
    });
  };
  withRetries(this, attempt, done);
}
