#include "sharing/community/records/image_manager.h"

#include <QDir>
#include <QFile>

#include "services/app.h"
#include "sharing/community/records/community_folder.h"
#include "sharing/community/records/pictures.h"

namespace {

using Version = CloudkitImageVersion;

constexpr qint64 kBytesInMemory = 64 << 20;
constexpr Version kLargestFirst[] = {Version::FullSize, Version::Preview, Version::Thumbnail};

struct VersionFacts {
  const char* suffix;
  const char* field;
  int longestSide;  // a larger picture than promised is reduced to this
};
VersionFacts factsOf(Version version) {
  constexpr VersionFacts kFacts[] = {
      {"__Thumbnail", "thumbnail", 512}, {"__Preview", "preview", 1024}, {"__FullSize", "file", 1 << 16}};
  return kFacts[int(version)];
}

QString keyForRecord(const QString& post, Version version) { return post + factsOf(version).suffix; }

QImage decoded(const QByteArray& data, Version version) {
  QImage image = community::decodePicture(data);
  int side = factsOf(version).longestSide;
  if (std::max(image.width(), image.height()) <= side) return image;
  return image.scaled(side, side, Qt::KeepAspectRatio, Qt::SmoothTransformation);
}

}  // namespace

CloudkitImageManager::CloudkitImageManager(QuilloraCommunityFolder& folder)
    : CloudkitHelperBase(folder), directory_(app().files.caches + "/CloudKit_Images"), memory_(kBytesInMemory) {
  QDir().mkpath(directory_);
  app().memoryLow.connect(this, "images", [this] { memory_.clear(); });
}

QString CloudkitImageManager::fileOf(const QString& post, Version version) const {
  QString key = keyForRecord(post, version);
  return Files::plainName(key) == key ? directory_ + '/' + key : QString();
}

QImage CloudkitImageManager::getImageFromCache(const QString& post, Version version) const {
  const QImage* image = memory_.object(keyForRecord(post, version));
  return image ? *image : QImage();
}

QImage CloudkitImageManager::getCachedImageFor(const QString& post) const {
  for (Version version : kLargestFirst)
    if (QImage image = getImageFromCache(post, version); !image.isNull()) return image;
  return {};
}

void CloudkitImageManager::removeImagefromCache(const QString& post) {
  for (Version version : kLargestFirst) {
    memory_.remove(keyForRecord(post, version));
    if (QString file = fileOf(post, version); !file.isEmpty()) QFile::remove(file);
  }
}

void CloudkitImageManager::fetchImagesWith(const QStringList& posts, Version version, Object* owner, Handler handler) {
  QStringList missing;
  for (const QString& post : posts) {
    if (QImage image = getImageFromCache(post, version); !image.isNull()) {
      if (handler) loop().after(0, owner, nullptr, [=] { handler(image, post); });
      continue;
    }
    QString key = keyForRecord(post, version);
    if (!underWay_.contains(key)) missing << post;
    underWay_[key] << Watcher{owner, handler};
  }
  if (!missing.isEmpty()) readFromDisk(missing, version);
}

void CloudkitImageManager::readFromDisk(const QStringList& posts, Version version) {
  QStringList files;
  for (const QString& post : posts) files << fileOf(post, version);
  auto images = std::make_shared<QList<QImage>>();
  auto read = [files, images, version] {
    for (const QString& path : files) {
      QFile file(path);
      *images << (file.exists() && file.open(QIODevice::ReadOnly) ? decoded(file.readAll(), version) : QImage());
    }
  };
  loop().work(Priority::Normal, read, [=, this, alive = Weak<Object>(this)] {
    if (!alive) return;
    QStringList missing;
    for (int i = 0; i < posts.size(); ++i)
      images->at(i).isNull() ? missing.append(posts[i]) : deliver(posts[i], version, images->at(i));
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
    for (const QString& name : gone) deliver(name, version, {});
    if (posts.isEmpty()) return;
    database_.fetchAssets(this, assets, [=, this](QMap<QString, QByteArray> data, Failure failure) {
      logFailure("Retrieving image failed : ", failure);
      for (const Record& post : posts)
        failure ? deliver(post.id, version, {}) : decode(post, data.value(post.text(field)), version);
    });
  });
}

void CloudkitImageManager::decode(const Record& post, const QByteArray& data, Version version) {
  auto image = std::make_shared<QImage>();
  auto job = [data, image, version, path = fileOf(post.id, version)] {
    *image = decoded(data, version);
    // Not synced: a file that was cut short doesn't decode, and is fetched again.
    QFile file(path);
    if (!image->isNull() && !path.isEmpty() && (!file.open(QIODevice::WriteOnly) || file.write(data) != data.size()))
      qWarning("Copy error--------%s", qPrintable(file.errorString()));
  };
  loop().work(version == Version::Preview ? Priority::Low : Priority::Normal, job,
              [=, this, alive = Weak<Object>(this)] {
                if (!alive) return;
                if (image->isNull() || (version == Version::FullSize && image->size() != community::sizeOf(post)))
                  folder_.requestRepairOn(post.id);
                deliver(post.id, version, *image);
              });
}

void CloudkitImageManager::deliver(const QString& post, Version version, const QImage& image) {
  QString key = keyForRecord(post, version);
  if (!image.isNull()) memory_.insert(key, std::make_unique<QImage>(image).release(), image.sizeInBytes());
  for (const Watcher& watcher : underWay_.take(key))
    if (watcher.owner && watcher.handler) watcher.handler(image, post);
}
