#include "document/package/versions.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <QCryptographicHash>
#include <QDir>
#include <QDirIterator>
#include <QFileInfo>
#include <QRegularExpression>
#include <QSet>
#include <QUuid>

#include "document/package/watchdog.h"
#include "services/app.h"
#include "services/plist.h"
#include "services/regular_file.h"

namespace {

const char* const kManifest = "Manifest.plist";
constexpr qint64 kLongestManifest = 16 << 20;
constexpr int kIdLength = 12;

bool isId(const QString& name) {
  static const QRegularExpression pattern("\\A[0-9a-f]{12}\\z");
  return pattern.match(name).hasMatch();
}

QStringList versionIds(const QString& package) {
  QStringList names = QDir(package).entryList(QDir::Dirs | QDir::NoDotAndDotDot | QDir::NoSymLinks, QDir::Name);
  names.removeIf([](const QString& name) { return !isId(name); });
  return names;
}

// By their paths inside the directory; without the manifest and what sync programs hide there.
QVariantMap fileSizes(const QString& directory) {
  QVariantMap sizes;
  for (QDirIterator files(directory, QDir::Files | QDir::NoSymLinks, QDirIterator::Subdirectories); files.hasNext();) {
    const QFileInfo file = files.nextFileInfo();
    sizes.insert(QDir(directory).relativeFilePath(file.filePath()), file.size());
  }
  sizes.remove(kManifest);
  return sizes;
}

std::optional<Version> readVersion(const QString& directory) {
  const QFileInfo file(directory + '/' + kManifest);
  if (!file.isFile() || file.isSymLink() || file.size() > kLongestManifest) return {};
  const QVariantMap manifest = readPlistFile(file.filePath()).toMap();
  const QVariantMap promised = manifest.value("Files").toMap(), present = fileSizes(directory);
  if (promised.isEmpty()) return {};  // it is cut off

  const auto date = [&](const char* key) { return QDateTime::fromMSecsSinceEpoch(manifest.value(key).toLongLong()); };
  Version version{directory, {manifest.value("Ancestors").toStringList(), date("Created")}, date("Modified"), 0, true};
  version.lineage.ids.removeIf([](const QString& id) { return !isId(id); });  // they become paths that are deleted
  version.lineage.ids << QFileInfo(directory).fileName();
  version.lineage.picture = manifest.value("Picture", version.lineage.id()).toString();
  for (const auto& [name, size] : promised.asKeyValueRange()) {
    version.bytes += std::clamp(size.toLongLong(), 0LL, 1LL << 40);
    version.isWhole = version.isWhole && present.value(name, -1).toLongLong() == size.toLongLong();
  }
  return version;
}

bool removeVersions(const QString& package, const QStringList& ids) {
  bool all = true;
  for (const QString& id : versionIds(package))
    if (ids.contains(id)) all = app().files.remove(package + '/' + id) && all;
  return all;
}

void setModified(const QString& path, const QDateTime& date) {
  const qint64 milliseconds = date.toMSecsSinceEpoch();
  const timespec time{milliseconds / 1000, milliseconds % 1000 * 1'000'000}, times[2]{time, time};
  ::utimensat(AT_FDCWD, QFile::encodeName(path).constData(), times, 0);
}

// File by file, each on the disk when this returns: the caller goes on to delete the original.
bool copyFiles(const QString& from, const QString& to, const QVariantMap& sizes, QCryptographicHash* hash = {}) {
  for (const auto& [name, size] : sizes.asKeyValueRange()) {
    const QByteArray data = readRegularFile(from + '/' + name, kLongestFile, Links::Refuse);
    if (data.size() != size.toLongLong() || !Watchdog::mayGoOn() || !Files::writeWhole(to + '/' + name, data))
      return false;
    if (hash) hash->addData(data);
  }
  return !sizes.isEmpty();
}

QString hiddenIn(const QString& folder) { return folder + "/." + QUuid::createUuid().toString(QUuid::Id128) + ".part"; }

// Only the tools have changed in `head`, and `other` follows the same picture. Of two such versions the later one
// stays.
bool givesWay(const Version& head, const Version& other) {
  const QString &picture = head.lineage.picture, id = head.lineage.id();
  if (picture == id || other.lineage.id() == id || !other.lineage.ids.contains(picture)) return false;
  return other.lineage.picture != picture ||
         std::pair(other.modified, other.lineage.id()) > std::pair(head.modified, id);
}

// Another device may have made the same version, of which perhaps not all has arrived here.
bool putVersion(const QString& place, const QString& built) {
  if (const auto there = readVersion(place); !there || !there->isWhole) return app().files.replacePackage(place, built);
  app().files.remove(built);
  return true;
}

}  // namespace

bool hasManifest(const QString& version) { return QFileInfo::exists(version + '/' + kManifest); }

PackageVersions readVersions(const QString& package) {
  PackageVersions found;
  QSet<QString> ancestors;
  QStringList withoutManifest;
  for (const QString& id : versionIds(package)) {
    if (auto version = readVersion(package + '/' + id)) {
      for (const QString& ancestor : version->lineage.ids)
        if (ancestor != id) ancestors << ancestor;
      found.heads << *version;
    } else if (!fileSizes(package + '/' + id).isEmpty()) {
      withoutManifest << id;
    }
  }
  found.heads.removeIf([&](const Version& version) { return ancestors.contains(version.lineage.id()); });
  found.hasStrays = std::ranges::any_of(withoutManifest, [&](const QString& id) { return !ancestors.contains(id); });
  return found;
}

bool isVersion(const QString& directory) {
  return isId(QFileInfo(directory).fileName()) && QFileInfo::exists(directory + '/' + kManifest);
}

QString packageContents(const QString& package) {
  const PackageVersions versions = readVersions(package);
  return versions.whole() ? versions.whole()->directory : package;
}

std::optional<Lineage> addVersion(const QString& package, const QString& contents, const Lineage& parent,
                                  const QDateTime& modified, Change change) {
  Lineage lineage{parent.ids, parent.created.isValid() ? parent.created : modified};
  const QVariantMap sizes = fileSizes(contents);
  QVariantMap properties{{"Files", sizes},
                         {"Ancestors", QVariantList(parent.ids.begin(), parent.ids.end())},
                         {"Created", lineage.created.toMSecsSinceEpoch()},
                         {"Modified", modified.toMSecsSinceEpoch()}};
  if (change == Change::Tools) properties["Picture"] = parent.picture;
  const QByteArray manifest = writePlist(properties);
  // Never the folders above: on a drive that has gone they would be made in its empty mount point.
  if (!QFileInfo(package).isDir() && !QDir().mkdir(package)) return {};
  const QString built = hiddenIn(package);
  QCryptographicHash hash(QCryptographicHash::Blake2b_160);
  hash.addData(QFileInfo(package).fileName().toUtf8() + manifest);
  const bool copied = QDir().mkdir(built) && copyFiles(contents, built, sizes, &hash) &&
                      Files::writeWhole(built + '/' + kManifest, manifest);
  lineage.ids << QString::fromLatin1(hash.result().toHex().left(kIdLength));
  lineage.picture = change == Change::Tools ? parent.picture : lineage.id();
  if (!copied || !putVersion(package + '/' + lineage.id(), built)) {
    app().files.remove(built);
    QDir().rmdir(package);  // only if it is empty
    return {};
  }
  removeVersions(package, parent.ids);  // one that stays is no head
  return lineage;
}

bool copyVersion(const Version& version, const QString& package) {
  const QString id = version.lineage.id(), built = hiddenIn(package);
  for (const Version& there : readVersions(package).heads)
    if (there.lineage.ids.contains(id)) return there.isWhole;
  const QByteArray manifest = readRegularFile(version.directory + '/' + kManifest, kLongestManifest, Links::Refuse);
  if (!QFileInfo(package).isDir() && !QDir().mkdir(package)) return false;
  const bool copied = !manifest.isEmpty() && QDir().mkdir(built) &&
                      copyFiles(version.directory, built, fileSizes(version.directory)) &&
                      Files::writeWhole(built + '/' + kManifest, manifest);
  // The original may have lost files to another device's save while it was read.
  const auto copy = readVersion(built);
  if (copied && copy && copy->isWhole && putVersion(package + '/' + id, built)) {
    removeVersions(package, version.lineage.ids.mid(0, version.lineage.ids.size() - 1));
    return true;
  }
  app().files.remove(built);
  QDir().rmdir(package);  // only if it is empty
  return false;
}

bool retireVersion(const QString& package, const Lineage& lineage) {
  // The ancestors first: without this version's manifest one of them would be a head again.
  if (!removeVersions(package, lineage.ids.mid(0, lineage.ids.size() - 1)) || !removeVersions(package, {lineage.id()}))
    return false;
  QDir().rmdir(package);
  return true;
}

QString splitName(const QString& package, const QString& id) {
  const QFileInfo name(package);
  return name.path() + '/' + name.completeBaseName() + " (" + id + ")." + name.suffix();
}

bool isSideOfConflict(const QString& package, const QString& id) {
  return !id.isEmpty() && QFileInfo(package).completeBaseName().endsWith(" (" + id + ')');
}

bool splitHeads(const QString& package) {
  QList<Version> heads = readVersions(package).heads;
  for (const Version& head : QList(heads))
    if (std::ranges::any_of(heads, [&](const Version& other) { return other.isWhole && givesWay(head, other); }) &&
        removeVersions(package, head.lineage.ids))
      heads.removeIf([&](const Version& gone) { return gone.directory == head.directory; });
  for (const Version& head : heads.mid(1)) {
    const auto isArriving = [&](const Version& other) { return givesWay(head, other); };
    if (!head.isWhole || std::ranges::any_of(heads, isArriving)) continue;
    const QString own = splitName(package, head.lineage.id()), place = own + '/' + head.lineage.id();
    // The other device may have split it first; this copy goes when that one is whole.
    if (const auto there = readVersion(place); there && there->isWhole) {
      removeVersions(package, head.lineage.ids);
    } else if (!QFileInfo::exists(place) && (QFileInfo(own).isDir() || QDir().mkdir(own))) {
      if (removeVersions(package, head.lineage.ids.mid(0, head.lineage.ids.size() - 1)))
        QDir().rename(head.directory, place);
    }
  }
  return heads.size() > 1;
}

bool copyAsPlainPackage(const Version& version, const QString& to) {
  const QString built = hiddenIn(QFileInfo(to).path());
  const bool copied = copyFiles(version.directory, built, fileSizes(version.directory));
  const auto after = readVersion(version.directory);  // another device's save may have taken files away meanwhile
  if (!copied || !after || !after->isWhole || fileSizes(built) != fileSizes(version.directory) ||
      !app().files.addPackage(to, built)) {
    app().files.remove(built);
    return false;
  }
  app().files.setCreated(to, version.lineage.created);
  setModified(to, version.modified);
  return true;
}
