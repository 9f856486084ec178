#pragma once
// Photo posts on one of the user's blogs.

#include "sharing/upload/oauth_sharer.h"

class QuilloraSharingTumblr : public OAuthSharer {
 public:
  enum class State { Published, Draft, Queue, Private };
  struct Post {
    QByteArray png;
    QString caption, blog, tags;
    State state = State::Published;
  };
  QuilloraSharingTumblr();

  QStringList blogs() const;  // their host names, as they were last retrieved
  void retrieveBlogs(std::function<void(std::optional<QStringList>)> done);  // nothing: it failed
  void postImage(const Post& post, UploadDone done);
  void logout() override;
};
