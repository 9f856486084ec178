#include "sharing/community/records/image_manager.h"

#include <QDir>
#include <QFile>

#include "services/app.h"
#include "sharing/community/records/community_folder.h"
#include "sharing/community/records/pictures.h"

namespace {

using Version = CloudkitImageVersion;

constexpr qint64 kBytesInMemory = 64 << 20, kBytesOnDisk = 512 << 20;
constexpr Version kLargestFirst[] = {Version::FullSize, Version::Preview, Version::Thumbnail};

// A member could have stored more than the version promises: dozens of thumbnails are fetched at once.
struct VersionFacts {
  const char* suffix;
  const char* field;
  community::PictureSides sides;
  qint64 largestAsset;  // bytes; a larger one isn't fetched
};
VersionFacts factsOf(Version version) {
  constexpr VersionFacts kFacts[] = {{"__Thumbnail", "thumbnail", {2048, 512}, 1 << 20},
                                     {"__Preview", "preview", {2048, 1024}, 4 << 20},
                                     {"__FullSize", "file", {}, RecordDatabase::kLargestFetchedAsset}};
  return kFacts[int(version)];
}

QImage decoded(const QByteArray& data, Version version) {
  return community::decodePicture(data, factsOf(version).sides);
}

Failure missing() { return recordError(RecordError::UnknownRecord, "The picture is missing."); }

// A JPEG that was cut short is read all the same, and is grey from there on.
bool isWhole(const QByteArray& picture) { return !picture.startsWith("\xff\xd8") || picture.endsWith("\xff\xd9"); }

// Nobody else tidies up there, and a member sees some thousand pictures a year: those that came first go.
void removeOldest(const QString& folder) {
  qint64 bytes = 0;
  for (const QFileInfo& file : QDir(folder).entryInfoList(QDir::Files, QDir::Time))  // the latest first
    if ((bytes += file.size()) > kBytesOnDisk) QFile::remove(file.filePath());
}

// False, and the record as it was, if there is no such picture.
bool rotateImageInRecord(Record& post, const QString& key, const QByteArray& asset, bool clockwise) {
  constexpr int kQuality = 85;
  const QImage turned = community::rotateImage(community::decodePicture(asset), clockwise);
  if (turned.isNull()) return false;
  post.setAsset(key, community::jpegOf(turned, kQuality));
  if (key != "file") return true;
  post.set("width", QString::number(turned.width()));
  post.set("height", QString::number(turned.height()));
  return true;
}

}  // namespace

CloudkitImageManager::CloudkitImageManager(QuilloraCommunityFolder& folder)
    : CloudkitHelperBase(folder),
      imageCacheDirectory_(app().files.caches + "/CloudKit_Images"),
      imagesCacheByRecorName_(kBytesInMemory) {
  QDir().mkpath(imageCacheDirectory_);
  loop().work(Priority::Low, [folder = imageCacheDirectory_] { removeOldest(folder); });
  app().memoryLow.connect(this, "images", [this] { imagesCacheByRecorName_.clear(); });
}

QString CloudkitImageManager::keyForRecord(const QString& post, Version version) {
  return post + factsOf(version).suffix;
}

QString CloudkitImageManager::NameForRecord(const QString& key) {
  for (Version version : kLargestFirst)
    if (const QString suffix = factsOf(version).suffix; key.endsWith(suffix)) return key.chopped(suffix.size());
  return key;
}

QString CloudkitImageManager::fileOf(const QString& key) const {
  return Files::plainName(key) == key ? imageCacheDirectory_ + '/' + key : QString();
}

QImage CloudkitImageManager::getImageFromCache(const QString& key) const {
  const QImage* image = imagesCacheByRecorName_.object(key);
  return image ? *image : QImage();
}

QImage CloudkitImageManager::getCachedImageFor(const QString& post) const {
  for (Version version : kLargestFirst)
    if (QImage image = getImageFromCache(keyForRecord(post, version)); !image.isNull()) return image;
  return {};
}

void CloudkitImageManager::removeImagefromCache(const QString& post) {
  for (Version version : kLargestFirst) {
    const QString key = keyForRecord(post, version);
    imagesCacheByRecorName_.remove(key);
    fetched_.remove(key);
    if (QFile file(fileOf(key)); file.exists() && !file.remove())
      qWarning("A picture stays in the cache: %s", qPrintable(file.errorString()));
  }
}

bool CloudkitImageManager::areUpToDate(const Record& post) const {
  return std::ranges::all_of(kLargestFirst, [&](Version version) {
    const QString now = post.text(factsOf(version).field);
    return fetched_.value(keyForRecord(post.id, version), now) == now;
  });
}

void CloudkitImageManager::fetchImagesWith(const QStringList& posts, Version version, Object* owner, Handler handler) {
  QStringList missing;
  for (const QString& post : posts) {
    const QString key = keyForRecord(post, version);
    if (QImage image = getImageFromCache(key); !image.isNull()) {
      if (handler) loop().after(0, owner, nullptr, [=] { handler({image, post, version}); });
      continue;
    }
    if (!watchList_.contains(key)) missing << post;
    watchList_[key] << Watcher{owner, handler};
  }
  if (missing.isEmpty()) return;
  // What a moderator decides about is what everybody sees now.
  folder_.isModerator() ? download(missing, version) : readFromDisk(missing, version);
}

void CloudkitImageManager::readFromDisk(const QStringList& posts, Version version) {
  QStringList files;
  for (const QString& post : posts) files << fileOf(keyForRecord(post, version));
  auto images = std::make_shared<QList<QImage>>();
  auto read = [files, images, version] {
    for (const QString& path : files) {
      QFile file(path);
      const QByteArray data = file.exists() && file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
      *images << (isWhole(data) ? decoded(data, version) : QImage());
    }
  };
  community::pictureQueue().add(read, [=, this, alive = Weak<Object>(this)] {
    if (!alive) return;
    QStringList missing;
    for (int i = 0; i < posts.size(); ++i) {
      if (images->at(i).isNull()) {
        missing.append(posts[i]);
        continue;
      }
      fetched_[keyForRecord(posts[i], version)] = {};  // maybe long ago
      performWatchOnRecord({images->at(i), posts[i], version});
    }
    if (!missing.isEmpty()) download(missing, version);
  });
}

void CloudkitImageManager::download(const QStringList& names, Version version) {
  QString field = factsOf(version).field;
  RecordQuery query{
      .type = "Images", .conditions = {{"id", RecordQuery::Is::In, names}}, .keys = {field, "width", "height"}};
  database_.queryAll(this, query, [=, this](Records posts, Failure failure) {
    logFailure("Retrieving image failed : ", failure);
    QStringList assets, gone = names;
    for (const Record& post : posts) {
      assets << post.text(field);
      gone.removeOne(post.id);
    }
    for (const QString& name : gone) performWatchOnRecord({{}, name, version, failure ? failure : missing()});
    if (posts.isEmpty()) return;
    auto arrived = [=, this](const Record& post, const QByteArray& data, const Failure& failure) {
      if (failure && !is(failure, RecordError::AssetNotFound))
        performWatchOnRecord({{}, post.id, version, failure});
      else
        decode(post, data, version);
    };
    if (version == Version::FullSize) {
      for (const Record& post : posts) {
        database_.fetchAsset(this, post.text(field), [=](QByteArray data, Failure failure) {
          logFailure("Retrieving image failed : ", failure);
          arrived(post, data, failure);
        });
      }
      return;
    }
    auto allArrived = [=](QMap<QString, QByteArray> data, Failure failure) {
      logFailure("Retrieving image failed : ", failure);
      for (const Record& post : posts) arrived(post, data.value(post.text(field)), failure);
    };
    database_.fetchAssets(this, assets, allArrived, factsOf(version).largestAsset);
  });
}

void CloudkitImageManager::decode(const Record& post, const QByteArray& data, Version version) {
  fetched_[keyForRecord(post.id, version)] = post.text(factsOf(version).field);
  auto image = std::make_shared<QImage>();
  auto job = [data, image, version, path = fileOf(keyForRecord(post.id, version))] {
    *image = decoded(data, version);
    // Not synced: a file that was cut short is fetched again.
    QFile file(path);
    if (!image->isNull() && !path.isEmpty() && (!file.open(QIODevice::WriteOnly) || file.write(data) != data.size()))
      qWarning("Copy error--------%s", qPrintable(file.errorString()));
  };
  community::pictureQueue().add(job, [=, this, alive = Weak<Object>(this)] {
    if (!alive) return;
    if (image->isNull() || (version == Version::FullSize && image->size() != community::sizeOf(post)))
      folder_.requestRepairOn(post.id);
    performWatchOnRecord({*image, post.id, version, image->isNull() ? missing() : Failure()});
  });
}

void CloudkitImageManager::performWatchOnRecord(const CloudkitImage& result) {
  const QString key = keyForRecord(result.record, result.version);
  if (!result.image.isNull())
    imagesCacheByRecorName_.insert(key, std::make_unique<QImage>(result.image).release(), result.image.sizeInBytes());
  for (const Watcher& watcher : watchList_.take(key))
    if (watcher.owner && watcher.handler) watcher.handler(result);
}

void CloudkitImageManager::rotateImage(const QString& name, bool clockwise, Completion done) {
  auto attempt = [=, this](Completion ended) {
    database_.fetch(this, "Images", name, {"file", "preview", "thumbnail"}, [=, this](Record post, Failure failure) {
      if (failure) return ended(failure);
      QStringList ids{post.text("file"), post.text("preview"), post.text("thumbnail")};
      database_.fetchAssets(this, ids, [=, this](QMap<QString, QByteArray> assets, Failure failure) {
        if (failure)
          ended(failure);
        else
          saveRotated(post, assets, clockwise, ended);
      });
    });
  };
  auto end = [=, this](Failure failure) {
    removeImagefromCache(name);
    done(failure);
  };
  withRetries(this, attempt, end, Retry::UnlessAnswerLost);
}

void CloudkitImageManager::saveRotated(Record post, const QMap<QString, QByteArray>& assets, bool clockwise,
                                       Completion done) {
  auto result = std::make_shared<Record>(std::move(post));
  auto rotate = [=] {
    // Without a readable full picture the post stays as it is.
    if (!rotateImageInRecord(*result, "file", assets.value(result->text("file")), clockwise)) return;
    for (const char* key : {"preview", "thumbnail"})
      rotateImageInRecord(*result, key, assets.value(result->text(key)), clockwise);
  };
  community::pictureQueue().add(rotate, [=, this, alive = Weak<Object>(this)] {
    if (!alive) return;
    if (!result->hasChanges()) return done(recordError(RecordError::AssetNotFound, "The picture is missing."));
    database_.save(this, *result, [=, this](Record stored, Failure failure) {
      if (!failure) {
        folder_.remember(stored);
        qCDebug(communityLog, "Record value modify %s", qPrintable(stored.id));
      }
      done(failure);
    });
  });
}
