#include "document/cloud/cloud_transfer.h"

#include <QDir>
#include <QFileInfo>
#include <QScopeGuard>

#include "document/drawing/quillora_document.h"
#include "document/store/folder_names.h"
#include "services/app.h"
#include "services/plist.h"

namespace {

QString folderOf(const QString& path) { return QFileInfo(path).path(); }
bool makeDirectory(const QString& path) { return QFileInfo(path).isDir() || QDir().mkdir(path); }

QStringList directoriesIn(const QString& path) {
  QStringList paths;
  for (const QFileInfo& entry : QDir(path).entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot | QDir::NoSymLinks))
    paths << entry.filePath();
  return paths;
}

bool everyPackage(const QString& folder, const std::function<bool(const PackageVersions&)>& test) {
  return std::ranges::all_of(directoriesIn(folder),
                             [&](const QString& path) { return !isDrawingPackage(path) || test(readVersions(path)); });
}

// The package that holds a version now; where it was, if none does.
QString findVersion(const QString& package, const QString& id) {
  const auto holds = [&](const QString& path) { return QFileInfo(path + '/' + id).isDir(); };
  if (id.isEmpty() || holds(package)) return package;
  for (const QString& folder : directoriesIn(folderOf(folderOf(package))))
    for (const QString& other : directoriesIn(folder))
      if (isDrawingPackage(other) && holds(other)) return other;
  return package;
}

std::optional<Transferred> transferPlainPackage(const CloudTransfer& drawing) {
  const Lineage first{{}, app().files.created(drawing.from)};
  const auto lineage = addVersion(drawing.to, drawing.from, first, QFileInfo(drawing.from).lastModified());
  if (!lineage) return {};
  if (!drawing.keepsOriginal) app().files.remove(drawing.from);
  return Transferred{drawing.from, drawing.to, *lineage};
}

}  // namespace

std::optional<Transferred> transferDrawing(const CloudTransfer& drawing) {
  const PackageVersions versions = readVersions(drawing.from);
  if (versions.isEmpty()) return drawing.intoCloud ? transferPlainPackage(drawing) : std::nullopt;
  if (!versions.whole()) return {};
  const Version& head = *versions.whole();
  Transferred done{drawing.from, drawing.to, {}};
  if (drawing.intoCloud) {
    const auto lineage = addVersion(drawing.to, head.directory, {{}, head.lineage.created}, head.modified);
    if (!lineage) return {};
    done.lineage = *lineage;
    // The original may have lost files to another device's save while it was read.
    const PackageVersions copies = readVersions(drawing.to);
    if (std::ranges::none_of(copies.heads, [&](const Version& copy) { return copy.bytes == head.bytes; })) {
      if (!retireVersion(drawing.to, *lineage)) qWarning("Error Moving files %s", qPrintable(drawing.to));
      return {};
    }
  } else if (!copyAsPlainPackage(head, drawing.to)) {
    return {};
  }
  if (!drawing.keepsOriginal && !retireVersion(drawing.from, head.lineage)) {
    // A drive that can only be read: a move that leaves two drawings is no move.
    if (readVersions(drawing.from).whole() && !drawing.intoCloud) app().files.remove(drawing.to);
    return {};
  }
  return done;
}

TransferredFolder transferFolder(const CloudTransfer& folder, const std::function<void(float)>& progress) {
  TransferredFolder result;
  if (!QFileInfo(folder.from).isDir() || !makeDirectory(folder.to)) return result;
  Files& files = app().files;
  files.setCreated(folder.to, files.created(folder.from));
  const QList<Files::Entry> entries = files.list(folder.from);
  QStringList copied;  // the cover and the like stay as long as their folder does
  bool all = true;
  for (int i = 0; i < entries.size(); ++i) {
    const Files::Entry& entry = entries[i];
    const QString to = folder.to + '/' + entry.name;
    bool worked = true;
    if (!isDrawingPackage(entry.name) || !entry.isDirectory) {
      worked = files.copy(entry.path, to);
      copied << entry.path;
    } else if (auto drawing = transferDrawing({entry.path, to, folder.intoCloud, folder.keepsOriginal})) {
      result.drawings << *drawing;
    } else {
      worked = !folder.intoCloud && readVersions(entry.path).isEmpty() &&  // the shell of a deleted drawing
               !QFileInfo::exists(entry.path + "/Properties.plist") && QFileInfo::exists(entry.path);
    }
    if (!worked) qWarning("Error Moving files %s", qPrintable(entry.path));
    all = all && worked;
    if (progress && i + 1 < entries.size()) progress(float(i + 1) / float(entries.size()));
  }
  result.isComplete = all;
  if (!all && result.drawings.isEmpty()) {  // nothing but a second cover has been made
    for (const QString& path : copied) files.remove(folder.to + '/' + QFileInfo(path).fileName());
    QDir().rmdir(folder.to);
  }
  if (!all || folder.keepsOriginal) return result;
  for (const QString& path : copied) files.remove(path);
  if (!QDir().rmdir(folder.from) && !folder.intoCloud) result.isComplete = removeEmptyCloudFolder(folder.from);
  return result;
}

bool renameCloudFolder(const QString& from, const QString& to) {
  const auto isSettled = [](const PackageVersions& versions) {
    return versions.isEmpty() || (versions.whole() && versions.heads.size() == 1 && !versions.hasStrays);
  };
  return everyPackage(from, isSettled) && app().files.move(from, to);
}

bool removeEmptyCloudFolder(const QString& folder) {
  const auto holdsPlainPackage = [](const QString& path) { return QFileInfo::exists(path + "/Properties.plist"); };
  return everyPackage(folder, &PackageVersions::isEmpty) &&
         std::ranges::none_of(directoriesIn(folder), holdsPlainPackage) && app().files.remove(folder);
}

std::optional<CloudSave> saveInCloud(const QString& package, const DrawingPackage& drawing, const Lineage& parent) {
  const QString scratch = app().files.scratch(), built = scratch + "/Drawing.qlk";
  if (scratch.isEmpty()) return {};
  const auto tidy = qScopeGuard([&] { app().files.remove(scratch); });
  const QString place = findVersion(package, parent.id());
  // Another device may have deleted the folder.
  if (writePackage(built, drawing, Place::MustBeFree) || !makeDirectory(folderOf(place))) return {};
  const auto lineage = addVersion(place, built, parent);
  if (!lineage) return {};
  const bool hadConflict = readVersions(place).heads.size() > 1;
  if (hadConflict) splitHeads(place);
  return CloudSave{{package, findVersion(place, lineage->id()), *lineage}, hadConflict && !parent.ids.isEmpty()};
}

std::optional<Transferred> changeInCloud(const QString& package, const QVariantMap& properties) {
  const PackageVersions versions = readVersions(package);
  const QString scratch = app().files.scratch(), built = scratch + "/Drawing.qlk";
  if (scratch.isEmpty()) return {};
  const auto tidy = qScopeGuard([&] { app().files.remove(scratch); });
  if (!versions.whole() || !copyAsPlainPackage(*versions.whole(), built)) return {};
  QVariantMap changed = readPackageProperties(built);
  if (changed.isEmpty()) return {};
  changed.insert(properties);
  if (!app().files.write(built + "/Properties.plist", writePlist(changed))) return {};
  const auto lineage = addVersion(package, built, versions.whole()->lineage, versions.whole()->modified);
  return lineage ? std::optional(Transferred{package, package, *lineage}) : std::nullopt;
}

void announce(const Transferred& drawing) {
  if (drawing.from != drawing.to) app().files.moved(drawing.from, drawing.to);
  if (const auto document = QuilloraDocument::currentDocument(); document && document->fileURL() == drawing.to)
    document->wasTransferred(drawing.lineage);
}
