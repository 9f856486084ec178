#pragma once
// The one sharer of each network and the one queue, for the gallery and the drawing screen alike.

#include "sharing/upload/behance.h"
#include "sharing/upload/dropbox.h"
#include "sharing/upload/flickr.h"
#include "sharing/upload/picasa.h"
#include "sharing/upload/social_accounts.h"
#include "sharing/upload/tumblr.h"
#include "sharing/upload/upload_queue.h"

struct Sharers {
  QuilloraSharingTumblr tumblr;
  QuilloraSharingFlickr flickr;
  QuilloraSharingBehance behance;
  QuilloraSharingDropbox dropbox;
  QuilloraSharingCloudkit picasa;
  TwitterAccount twitter;
  FacebookAccount facebook;
  QuilloraSharingQueue sharingQueue;

  void resetKeychain();  // signs out everywhere; the rest of the keyring belongs to other programs
};

Sharers& sharers();  // of the current app
