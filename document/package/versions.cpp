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

#include "document/package/package_entries.h"
#include "document/package/watchdog.h"
#include "services/app.h"
#include "services/plist.h"
#include "services/regular_file.h"
#include "services/unfinished_copies.h"

namespace {

const char* const kManifest = "Manifest.plist";
const char* const kProperties = "Properties.plist";
constexpr qint64 kLongestManifest = 16 << 20;
constexpr int kIdLength = 12;
const QString kTools = ".Tools-";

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

// Sync programs leave what their ignore list names, where the rest has been deleted. A manifest may be half written.
bool isArriving(const QString& directory) {
  return hasManifest(directory) || std::ranges::any_of(fileSizes(directory).keys(),
                                                       [](const QString& name) { return isDrawingFile('/' + name); });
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

// Another device may have made the same version, of which perhaps not all has arrived here. And files may be missing in
// what was built: the original lost them to another device's save, or one whose clock is ahead took them for left
// behind.
bool putVersion(const QString& place, const QString& built) {
  if (const auto there = readVersion(place); there && there->isWhole) {
    app().files.remove(built);
    return true;
  }
  const auto made = readVersion(built);
  return made && made->isWhole && app().files.replacePackage(place, built);
}

// Two devices that chose at once have left two. The later one is the last, as with covers.
QFileInfoList toolsIn(const QString& version) {
  QFileInfoList files = QDir(version).entryInfoList({kTools + "*"}, QDir::Files | QDir::Hidden, QDir::Name);
  std::ranges::stable_sort(files, {}, [](const QFileInfo& file) { return file.lastModified().toSecsSinceEpoch(); });
  return files;
}

}  // namespace

bool hasManifest(const QString& version) { return QFileInfo::exists(version + '/' + kManifest); }

QDateTime arrivalOf(const QString& version) {
  QDateTime last;
  for (QDirIterator files(version, QDir::Files | QDir::NoSymLinks, QDirIterator::Subdirectories); files.hasNext();)
    last = std::max(last, files.nextFileInfo().metadataChangeTime());  // sync programs set the other dates
  return last;
}

PackageVersions readVersions(const QString& package) {
  PackageVersions found;
  QSet<QString> ancestors;
  for (const QString& id : versionIds(package)) {
    if (auto version = readVersion(package + '/' + id)) {
      for (const QString& ancestor : version->lineage.ids)
        if (ancestor != id) ancestors << ancestor;
      found.heads << *version;
    } else if (isArriving(package + '/' + id)) {
      found.strays << id;
    }
  }
  found.heads.removeIf([&](const Version& version) { return ancestors.contains(version.lineage.id()); });
  found.strays.removeIf([&](const QString& id) { return ancestors.contains(id); });
  return found;
}

bool isVersion(const QString& directory) {
  return isId(QFileInfo(directory).fileName()) && QFileInfo::exists(directory + '/' + kManifest);
}

QString packageContents(const QString& package) {
  const PackageVersions versions = readVersions(package);
  return versions.whole() ? versions.whole()->directory : package;
}

QString newAncestor() { return QUuid::createUuid().toString(QUuid::Id128).left(kIdLength); }

std::optional<Lineage> addVersion(const QString& package, const QString& contents, const Lineage& parent,
                                  const QDateTime& modified) {
  Lineage lineage{parent.ids, parent.created.isValid() ? parent.created : modified};
  const QVariantMap sizes = fileSizes(contents);
  const QByteArray manifest = writePlist(QVariantMap{{"Files", sizes},
                                                     {"Ancestors", QVariantList(parent.ids.begin(), parent.ids.end())},
                                                     {"Created", lineage.created.toMSecsSinceEpoch()},
                                                     {"Modified", modified.toMSecsSinceEpoch()}});
  // Never the folders above: on a drive that has gone they would be made in its empty mount point.
  if (!QFileInfo(package).isDir() && !QDir().mkdir(package)) return {};
  const QString built = hiddenIn(package);
  QCryptographicHash hash(QCryptographicHash::Blake2b_160);
  hash.addData(QFileInfo(package).fileName().toUtf8() + manifest);
  const bool copied = QDir().mkdir(built) && copyFiles(contents, built, sizes, &hash) &&
                      Files::writeWhole(built + '/' + kManifest, manifest);
  lineage.ids << QString::fromLatin1(hash.result().toHex().left(kIdLength));
  if (!copied || !putVersion(package + '/' + lineage.id(), built)) {
    app().files.remove(built);
    QDir().rmdir(package);  // only if it is empty
    return {};
  }
  removeVersions(package, parent.ids);  // one that stays is no head
  return lineage;
}

bool copyVersion(const Version& version, const QString& package, const QString& plain) {
  const QString id = version.lineage.id(), built = hiddenIn(package);
  for (const Version& there : readVersions(package).heads)
    if (there.lineage.ids.contains(id) && (plain.isEmpty() || there.isWhole || there.lineage.id() != id))
      return there.isWhole;
  const QByteArray manifest = readRegularFile(version.directory + '/' + kManifest, kLongestManifest, Links::Refuse);
  const QVariantMap own = fileSizes(version.directory), tools = chosenTools(version.directory);
  QVariantMap others = plain.isEmpty() ? QVariantMap() : fileSizes(plain);
  others.removeIf([&](const auto& file) { return own.contains(file.key()); });
  if (!QFileInfo(package).isDir() && !QDir().mkdir(package)) return false;
  const bool copied = !manifest.isEmpty() && QDir().mkdir(built) && copyFiles(version.directory, built, own) &&
                      (others.isEmpty() || copyFiles(plain, built, others)) &&
                      Files::writeWhole(built + '/' + kManifest, manifest);
  if (copied && putVersion(package + '/' + id, built)) {
    std::ignore = chooseTools(package + '/' + id, tools);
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
  return name.path() + '/' + Files::nameWithEnding(name.completeBaseName(), " (" + id + ")." + name.suffix());
}

bool isSideOfConflict(const QString& package, const QString& id) {
  return !id.isEmpty() && QFileInfo(package).completeBaseName().endsWith(" (" + id + ')');
}

bool chooseTools(const QString& version, const QVariantMap& tools) {
  if (tools.isEmpty()) return true;
  const QByteArray file = writePlist(tools);
  const QByteArray hash = QCryptographicHash::hash(file, QCryptographicHash::Blake2b_160).toHex();
  const QString name = kTools + QString::fromLatin1(hash.left(kIdLength)) + ".plist";
  const QFileInfoList before = toolsIn(version);
  if (!hasManifest(version) || !Files::writeWhole(version + '/' + name, file)) return false;
  for (const QFileInfo& old : before)
    if (old.fileName() != name) QFile::remove(old.filePath());
  return true;
}

QVariantMap chosenTools(const QString& version) {
  QVariantMap tools;
  for (const QFileInfo& file : toolsIn(version)) {
    const QByteArray data = readRegularFile(file.filePath(), kLongestManifest, Links::Refuse);
    if (const QVariantMap later = readPlist(data).toMap(); !later.isEmpty()) tools = later;  // it has arrived
  }
  return tools;
}

bool holdsFiles(const QString& directory) {
  for (QDirIterator files(directory, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories); files.hasNext();)
    if (!files.nextFileInfo().fileName().startsWith(kTools)) return true;
  return false;
}

bool splitHeads(const QString& package, Rest rest) {
  const PackageVersions versions = readVersions(package);
  QStringList halves = versions.heads.isEmpty() ? QStringList() : versions.strays;
  for (const Version& head : versions.heads.mid(1)) {
    if (!head.isWhole) {
      halves << head.lineage.id();
      continue;
    }
    const QString own = splitName(package, head.lineage.id()), place = own + '/' + head.lineage.id();
    // The other device may have split it first; this copy goes when that one is whole.
    if (const auto there = readVersion(place); there && there->isWhole) {
      std::ignore = retireVersion(package, head.lineage);
    } else if (QFileInfo::exists(place)) {  // what a sync program has left of one, or all of it will arrive
      if (!isArriving(place) && copyVersion(head, own)) std::ignore = retireVersion(package, head.lineage);
    } else if (QFileInfo(own).isDir() || QDir().mkdir(own)) {
      if (removeVersions(package, head.lineage.ids.mid(0, head.lineage.ids.size() - 1)))
        QDir().rename(head.directory, place);
    }
  }
  bool hasMoved = false;
  for (const QString& id : rest == Rest::IsAllThereIs ? halves : QStringList()) {
    const QString own = splitName(package, id);
    hasMoved = (QDir().mkdir(own) && QDir().rename(package + '/' + id, own + '/' + id)) || hasMoved;
  }
  if (hasMoved) splitHeads(package, rest);  // what such a half had followed is a head again
  return versions.heads.size() > 1;
}

bool copyAsPlainPackage(const Version& version, const QString& to) {
  const QString built = hiddenIn(QFileInfo(to).path());
  bool copied = copyFiles(version.directory, built, fileSizes(version.directory));
  const auto after = readVersion(version.directory);  // another device's save may have taken files away meanwhile
  copied = copied && after && after->isWhole && fileSizes(built) == fileSizes(version.directory);
  if (const QVariantMap tools = chosenTools(version.directory); copied && !tools.isEmpty()) {
    QVariantMap properties = readPlistFile(built + '/' + kProperties).toMap();
    properties.insert(tools);
    copied = Files::writeWhole(built + '/' + kProperties, writePlist(properties));
  }
  if (!copied || !app().files.addPackage(to, built)) {
    app().files.remove(built);
    return false;
  }
  app().files.setCreated(to, version.lineage.created);
  setModified(to, version.modified);
  return true;
}

bool isPlainCopy(const QString& package, const Version& version) {
  const QVariantMap files = fileSizes(package);
  QVariantMap properties = readPlistFile(version.directory + '/' + kProperties).toMap();
  properties.insert(chosenTools(version.directory));
  const auto isAlike = [&](const QString& name) {
    const auto read = [&](const QString& from) {
      return readRegularFile(from + '/' + name, kLongestFile, Links::Refuse);
    };
    return name == kProperties || (Watchdog::mayGoOn() && read(package) == read(version.directory));
  };
  return !files.isEmpty() && files.keys() == fileSizes(version.directory).keys() &&
         properties == readPlistFile(package + '/' + kProperties).toMap() && std::ranges::all_of(files.keys(), isAlike);
}
