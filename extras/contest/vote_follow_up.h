#pragma once
// After a post to the contest's website the user may ask friends to vote for it. The answer of the website and the
// user's choice can come in either order.

#include <QByteArray>
#include <map>

#include "services/base.h"

class VoteFollowUp : public Object {
 public:
  enum class State { Posting, Declined, Twitter, Facebook, Mail };

  int addPost();  // answers its key
  void choose(int post, State state, const QByteArray& png);
  void picasaSharingDidSucceed(int post, int index) { waitForSharingResult(post, index); }
  void picasaSharingDidFail(int post);

 private:
  struct Entry {
    State state = State::Posting;
    QByteArray sharingImage;
  };
  void waitForSharingResult(int post, int index, int secondsWaited = 0);
  static void followUp(const Entry& entry, int index);

  std::map<int, Entry> sharingResult_;
  int lastKey_ = 0;
};
