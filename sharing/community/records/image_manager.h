#pragma once
// The pictures of posts: from memory, else from the disk, else from the database. Memory holds only so many of them.

#include <QCache>
#include <QHash>
#include <QImage>

#include "sharing/community/records/helper_base.h"

enum class CloudkitImageVersion { Thumbnail, Preview, FullSize };

class CloudkitImageManager : public CloudkitHelperBase {
 public:
  using Version = CloudkitImageVersion;
  using Handler = std::function<void(const QImage& image, const QString& post)>;  // null: it can't be had now
  explicit CloudkitImageManager(QuilloraCommunityFolder& folder);

  // Answers once for each post, later. Those that are missing are fetched together, and none twice at a time.
  void fetchImagesWith(const QStringList& posts, Version version, Object* owner = nullptr, Handler handler = {});
  void fetchImageWith(const QString& post, Version version, Object* owner, Handler handler) {
    fetchImagesWith({post}, version, owner, std::move(handler));
  }

  // From memory; null if it isn't there.
  QImage getImageFromCache(const QString& post, Version version) const;
  QImage getCachedImageFor(const QString& post) const;  // the largest version
  void removeImagefromCache(const QString& post);
  qint64 bytesHeld() const { return memory_.totalCost(); }

 private:
  struct Watcher {
    Weak<Object> owner;
    Handler handler;
  };
  QString fileOf(const QString& post, Version version) const;  // empty for a name that no file may have
  void readFromDisk(const QStringList& posts, Version version);
  void download(const QStringList& posts, Version version);
  void decode(const Record& post, const QByteArray& data, Version version);
  void deliver(const QString& post, Version version, const QImage& image);

  QString directory_;
  QCache<QString, QImage> memory_;
  QHash<QString, QList<Watcher>> underWay_;
};
