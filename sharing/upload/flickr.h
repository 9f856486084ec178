#pragma once
// Photos in the user's photo stream.

#include "sharing/upload/oauth_sharer.h"

class QuilloraSharingFlickr : public OAuthSharer {
 public:
  struct Post {
    QByteArray png;
    QString title, description, tags;
    bool isPublic = false, isFriend = false, isFamily = false;
  };
  QuilloraSharingFlickr();

  void postImage(const Post& post, UploadDone done);
};
