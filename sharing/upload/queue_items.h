#pragma once
// A kind of upload for each network. `completion` hears the outcome before the next one starts.

#include "sharing/upload/behance.h"
#include "sharing/upload/dropbox.h"
#include "sharing/upload/flickr.h"
#include "sharing/upload/picasa.h"
#include "sharing/upload/social_accounts.h"
#include "sharing/upload/tumblr.h"
#include "sharing/upload/upload_queue.h"

struct QuilloraSharingQueueItemTumblr : QuilloraSharingQueueItem {
  QuilloraSharingQueueItemTumblr(QuilloraSharingTumblr& tumblr, const QuilloraSharingTumblr::Post& post,
                                 UploadDone completion = {})
      : QuilloraSharingQueueItem([&tumblr, post](UploadDone done) { tumblr.postImage(post, std::move(done)); },
                                 std::move(completion)) {}
};

struct QuilloraSharingQueueItemFlickr : QuilloraSharingQueueItem {
  QuilloraSharingQueueItemFlickr(QuilloraSharingFlickr& flickr, const QuilloraSharingFlickr::Post& post,
                                 UploadDone completion = {})
      : QuilloraSharingQueueItem([&flickr, post](UploadDone done) { flickr.postImage(post, std::move(done)); },
                                 std::move(completion)) {}
};

struct QuilloraSharingQueueItemBehance : QuilloraSharingQueueItem {
  QuilloraSharingQueueItemBehance(QuilloraSharingBehance& behance, const QuilloraSharingBehance::Post& post,
                                  UploadDone completion = {})
      : QuilloraSharingQueueItem([&behance, post](UploadDone done) { behance.uploadImage(post, std::move(done)); },
                                 std::move(completion)) {}
};

struct QuilloraSharingQueueItemCloudkit : QuilloraSharingQueueItem {
  QuilloraSharingQueueItemCloudkit(QuilloraSharingCloudkit& cloudkit, const QByteArray& png, const QString& name,
                                   UploadDone completion = {})
      : QuilloraSharingQueueItem(
            [&cloudkit, png, name](UploadDone done) { cloudkit.uploadImage(png, name, std::move(done)); },
            std::move(completion)) {}
};

struct QuilloraSharingQueueItemDropbox : QuilloraSharingQueueItem {
  struct Source {  // one of the three
    QByteArray image, data;
    QString path;
  };
  QuilloraSharingQueueItemDropbox(QuilloraSharingDropbox& dropbox, const Source& source, const QString& name,
                                  UploadDone completion = {})
      : QuilloraSharingQueueItem(
            [&dropbox, source, name](UploadDone done) {
              if (!source.image.isEmpty()) return dropbox.uploadImage(source.image, name, std::move(done));
              if (!source.data.isEmpty()) return dropbox.uploadData(source.data, name, std::move(done));
              dropbox.uploadFileAtPath(source.path, "/", name, std::move(done));
            },
            std::move(completion)) {}
};

// Twitter and Facebook.
struct QuilloraSharingQueueItemAccount : QuilloraSharingQueueItem {
  QuilloraSharingQueueItemAccount(SocialAccount& account, const QByteArray& png, const QString& message,
                                  UploadDone completion = {})
      : QuilloraSharingQueueItem(
            [&account, png, message](UploadDone done) { account.post(png, message, std::move(done)); },
            std::move(completion)) {}
};
