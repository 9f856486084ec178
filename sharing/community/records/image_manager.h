#pragma once
// The pictures of posts: from memory, else from the disk, else from the database. Memory holds only so many of them.

#include <QCache>
#include <QHash>
#include <QImage>

#include "sharing/community/records/helper_base.h"

enum class CloudkitImageVersion { Thumbnail, Preview, FullSize };

struct CloudkitImage {
  QImage image;  // null: it can't be had now
  QString record;
  CloudkitImageVersion version = CloudkitImageVersion::Thumbnail;
  Failure failure = {};  // why there is none
};

class CloudkitImageManager : public CloudkitHelperBase {
 public:
  using Version = CloudkitImageVersion;
  using Handler = std::function<void(const CloudkitImage& result)>;
  explicit CloudkitImageManager(QuilloraCommunityFolder& folder);

  // Answers once for each post, later. Those that are missing are fetched together, and none twice at a time.
  void fetchImagesWith(const QStringList& posts, Version version, Object* owner = nullptr, Handler handler = {});
  void fetchImageWith(const QString& post, Version version, Object* owner, Handler handler) {
    fetchImagesWith({post}, version, owner, std::move(handler));
  }

  static QString keyForRecord(const QString& post, Version version);  // of the caches
  static QString NameForRecord(const QString& key);
  QImage getImageFromCache(const QString& key) const;   // from memory; null if it isn't there
  QImage getCachedImageFor(const QString& post) const;  // the largest version
  void removeImagefromCache(const QString& post);
  // Whether all of the post's pictures that were fetched are those that it has now. Its poster may exchange them.
  bool areUpToDate(const Record& post) const;
  qint64 bytesHeld() const { return imagesCacheByRecorName_.totalCost(); }

  // For moderators: the post's three pictures, by a quarter turn.
  void rotateImage(const QString& post, bool clockwise, Completion done);

 private:
  struct Watcher {
    Weak<Object> owner;
    Handler handler;
  };
  QString fileOf(const QString& key) const;  // empty for a name that no file may have
  void readFromDisk(const QStringList& posts, Version version);
  void download(const QStringList& posts, Version version);
  void decode(const Record& post, const QByteArray& data, Version version);
  void performWatchOnRecord(const CloudkitImage& result);
  void saveRotated(Record post, const QMap<QString, QByteArray>& assets, bool clockwise, Completion done);

  QString imageCacheDirectory_;
  QCache<QString, QImage> imagesCacheByRecorName_;
  QHash<QString, QString> fetched_;           // the assets that they came from, by the same keys; empty: nobody knows
  QHash<QString, QList<Watcher>> watchList_;  // a key is here while its picture is under way
};
