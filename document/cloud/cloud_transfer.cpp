#include "document/cloud/cloud_transfer.h"

#include <QDir>
#include <QFileInfo>
#include <QScopeGuard>

#include "document/folders/cover_file.h"
#include "document/folders/folder_names.h"
#include "document/folders/folder_scan.h"
#include "document/folders/old_format.h"
#include "document/package/watchdog.h"
#include "services/app.h"
#include "services/plist.h"
#include "services/sync.h"

namespace {

QString folderOf(const QString& path) { return QFileInfo(path).path(); }
bool makeDirectory(const QString& path) { return QFileInfo(path).isDir() || QDir().mkdir(path); }

// Another device may have deleted it. Now it is this one's: one without a maker belongs to all devices of its name.
bool bringFolderBack(const QString& folder) {
  return QFileInfo(folder).isDir() || (QDir().mkdir(folder) && CoverFile(folder).signForCloud(isOwnerPath(folder)));
}

QStringList directoriesIn(const QString& path) {
  QStringList paths;
  for (const QFileInfo& entry : QDir(path).entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot | QDir::NoSymLinks))
    paths << entry.filePath();
  return paths;
}

bool everyPackage(const QString& folder, const std::function<bool(const PackageVersions&)>& test) {
  return std::ranges::all_of(directoriesIn(folder), [&](const QString& path) {
    return Watchdog::mayGoOn() && (!isDrawingPackage(path) || test(readVersions(path)));
  });
}

// The package that holds a version now; where it was, if none does.
QString findVersion(const QString& package, const QString& id) {
  const auto holds = [&](const QString& path) { return QFileInfo(path + '/' + id).isDir(); };
  if (id.isEmpty() || holds(package)) return package;
  for (const QString& folder : directoriesIn(folderOf(folderOf(package))))
    for (const QString& other : directoriesIn(folder))
      if (Watchdog::mayGoOn() && isDrawingPackage(other) && holds(other)) return other;
  return package;
}

void withdrawCopy(const QString& package, const Lineage& lineage) {
  if (!retireVersion(package, lineage)) qWarning("Error Moving files %s", qPrintable(package));
}

std::optional<Transferred> transferPlainPackage(const CloudTransfer& drawing) {
  const QByteArray stamp = packageStamp(drawing.from);
  const Lineage first{{}, app().files.created(drawing.from)};
  const auto lineage = addVersion(drawing.to, drawing.from, first, QFileInfo(drawing.from).lastModified());
  if (!lineage) return {};
  if (packageStamp(drawing.from) != stamp || !Watchdog::mayGoOn()) {  // it has been saved meanwhile, or may be now
    withdrawCopy(drawing.to, *lineage);
    return {};
  }
  if (!drawing.keepsOriginal) app().files.remove(drawing.from);
  return Transferred{drawing.from, drawing.to, *lineage, stamp};
}

// Nobody would look for them in the cloud.
bool holdsUnconvertedDrawings(const QString& folder) {
  return std::ranges::any_of(oldDrawingsIn(folder),
                             [](const OldDrawing& old) { return !QFileInfo::exists(old.repairedMark()); });
}

}  // namespace

std::optional<Transferred> transferDrawing(const CloudTransfer& drawing) {
  const PackageVersions versions = readVersions(drawing.from);
  if (versions.isEmpty()) return drawing.intoCloud ? transferPlainPackage(drawing) : std::nullopt;
  if (!versions.whole()) return {};
  const Version& head = *versions.whole();
  Transferred done{drawing.from, drawing.to, {}, head.lineage.id().toLatin1()};
  if (drawing.intoCloud && !drawing.keepsOriginal) {
    if (!copyVersion(head, drawing.to)) return {};
    done.lineage = head.lineage;
  } else if (drawing.intoCloud) {
    const Lineage copy{{newAncestor()}, head.lineage.created};  // another device that copies it gets a copy of its own
    const auto lineage = addVersion(drawing.to, head.directory, copy, head.modified);
    if (!lineage) return {};
    done.lineage = *lineage;
    std::ignore = chooseTools(drawing.to + '/' + lineage->id(), chosenTools(head.directory));
    // The original may have lost files to another device's save while it was read.
    const PackageVersions copies = readVersions(drawing.to);
    if (std::ranges::none_of(copies.heads, [&](const Version& copy) { return copy.bytes == head.bytes; })) {
      withdrawCopy(drawing.to, *lineage);
      return {};
    }
  } else if (!copyAsPlainPackage(head, drawing.to)) {
    return {};
  }
  if (!drawing.keepsOriginal && !retireVersion(drawing.from, head.lineage)) {
    // A drive that can only be read: a move that leaves two drawings is no move.
    const PackageVersions left = readVersions(drawing.from);
    const bool isUntouched = left.whole() && left.whole()->directory == head.directory;
    if (isUntouched && !drawing.intoCloud && Watchdog::mayGoOn()) app().files.remove(drawing.to);
    return {};
  }
  return done;
}

TransferredFolder transferFolder(const CloudTransfer& folder, const std::function<void(float)>& progress) {
  TransferredFolder result{.to = folder.to};
  if (folder.intoCloud && holdsUnconvertedDrawings(folder.from)) return result;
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
    if (!Watchdog::mayGoOn()) return result;
    if (!isDrawingPackage(entry.name) || !entry.isDirectory) {
      worked = files.copy(entry.path, to) && syncToDisk(to);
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
  if (!all || folder.keepsOriginal || !Watchdog::mayGoOn()) return result;
  for (const QString& path : copied) files.remove(path);
  if (!QDir().rmdir(folder.from) && !folder.intoCloud) result.isComplete = removeEmptyCloudFolder(folder.from);
  return result;
}

bool renameCloudFolder(const QString& from, const QString& to) {
  QDateTime oldest;  // with the name it tells two folders apart that were made by earlier versions
  const auto isSettled = [&](const PackageVersions& versions) {
    if (versions.isEmpty()) return true;
    const QDateTime created = versions.heads.value(0).lineage.created;
    if (!oldest.isValid() || created < oldest) oldest = created;
    return versions.whole() && versions.heads.size() == 1 && versions.strays.isEmpty();
  };
  if (!everyPackage(from, isSettled) || !app().files.move(from, to)) return false;
  const QString origin =  // of an empty one nobody can tell
      oldest.isValid() ? QFileInfo(from).fileName() + QString::number(oldest.toMSecsSinceEpoch()) : newAncestor();
  if (!CoverFile(to).wasRenamed(origin)) qWarning("%s has no mark of its name", qPrintable(to));
  return true;
}

void joinCloudFolders(const QString& from, const QString& into) {
  for (const QString& package : directoriesIn(from)) {
    if (!isDrawingPackage(package)) continue;
    const PackageVersions versions = readVersions(package);
    if (!versions.whole() || versions.heads.size() > 1 || !versions.strays.isEmpty()) continue;
    if (!Watchdog::mayGoOn()) return;
    const QString place = into + '/' + QFileInfo(package).fileName();
    if (copyVersion(*versions.whole(), place)) withdrawCopy(package, versions.whole()->lineage);
  }
  static_cast<void>(removeEmptyCloudFolder(from));  // otherwise drawings still arrive there
}

bool removeEmptyCloudFolder(const QString& folder) {
  const auto isDrawing = [](const Files::Entry& entry) {
    if (!isDrawingPackage(entry.name)) return isOrHoldsDrawing(entry);
    return !readVersions(entry.path).isEmpty() || QFileInfo::exists(entry.path + "/Properties.plist");
  };
  const auto isEmpty = [&](const QString& path) { return std::ranges::none_of(app().files.list(path), isDrawing); };
  // Out of the way first: a drawing may have arrived since, and what arrives from now on makes the folder anew.
  const QString aside = folderOf(folder) + "/." + newAncestor();
  if (!isEmpty(folder) || !Watchdog::mayGoOn() || !QDir().rename(folder, aside)) return false;
  const bool wasEmpty = isEmpty(aside);
  if (wasEmpty && !holdsOtherFiles(aside)) return app().files.remove(aside);
  return QDir().rename(aside, folder) && wasEmpty && removeEmptyFolder(folder);  // the wastebasket tells its name
}

std::optional<CloudSave> saveInCloud(const QString& package, const DrawingPackage& drawing, const Lineage& parent) {
  const QString scratch = app().files.scratch(), built = scratch + "/Drawing.qlk";
  if (scratch.isEmpty()) return {};
  const auto tidy = qScopeGuard([&] { app().files.remove(scratch); });
  const QString place = findVersion(package, parent.id());
  if (writePackage(built, drawing, Place::MustBeFree) || !bringFolderBack(folderOf(place))) return {};
  const auto lineage = addVersion(place, built, parent);
  if (!lineage) return {};
  const bool hadConflict = splitHeads(place);
  return CloudSave{{package, findVersion(place, lineage->id()), *lineage, {}}, hadConflict && !parent.ids.isEmpty()};
}

bool saveToolsInCloud(const QString& package, const QVariantMap& tools, const Lineage& version) {
  const QList<Version> heads = readVersions(findVersion(package, version.id())).heads;
  const auto head = std::ranges::find(heads, version.id(), [](const Version& each) { return each.lineage.id(); });
  return head != heads.end() && chooseTools(head->directory, tools);
}

std::optional<Transferred> changeInCloud(const QString& package, const QVariantMap& properties) {
  const PackageVersions versions = readVersions(package);
  const QString scratch = app().files.scratch(), built = scratch + "/Drawing.qlk";
  if (scratch.isEmpty()) return {};
  const auto tidy = qScopeGuard([&] { app().files.remove(scratch); });
  if (!versions.whole() || !copyAsPlainPackage(*versions.whole(), built)) return {};
  // Without the tools, which another device that turns it may not have yet.
  QVariantMap changed = readPackageProperties(versions.whole()->directory);
  const QVariantMap tools = chosenTools(versions.whole()->directory);
  if (changed.isEmpty()) return {};
  changed.insert(properties);
  if (!app().files.write(built + "/Properties.plist", writePlist(changed))) return {};
  const auto lineage = addVersion(package, built, versions.whole()->lineage, versions.whole()->modified);
  if (!lineage) return {};
  std::ignore = chooseTools(package + '/' + lineage->id(), tools);
  return Transferred{package, package, *lineage, versions.whole()->lineage.id().toLatin1()};
}
