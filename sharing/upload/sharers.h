#pragma once
// The one sharer of each network and the one queue, for the gallery and the drawing screen alike.

#include "sharing/upload/queue_items.h"

struct Sharers {
  QuilloraSharingTumblr tumblr;
  QuilloraSharingFlickr flickr;
  QuilloraSharingBehance behance;
  QuilloraSharingDropbox dropbox;
  QuilloraSharingCloudkit cloudkit;  // Picasa
  TwitterAccount twitter;
  FacebookAccount facebook;
  QuilloraSharingQueue sharingQueue;

  void resetKeychain();  // signs out everywhere; the rest of the keyring belongs to other programs
};

Sharers& sharers();  // of the current app
