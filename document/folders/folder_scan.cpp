#include "document/folders/folder_scan.h"

#include <QDir>
#include <QFileInfo>
#include <algorithm>
#include <filesystem>

#include "document/folders/folder_names.h"
#include "document/folders/old_format.h"
#include "document/package/building_site.h"
#include "document/package/package_entries.h"
#include "document/package/versions.h"
#include "services/app.h"
#include "services/unfinished_copies.h"

namespace {

QList<Files::Entry> directories(const QString& root) {
  QList<Files::Entry> entries = app().files.list(root);
  entries.removeIf([](const Files::Entry& e) { return !e.isDirectory || isDrawingPackage(e.name); });
  return entries;
}

bool holdsPackages(const QString& folder) {
  QStringList names = QDir(folder).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot);
  return std::any_of(names.begin(), names.end(),
                     [&](const QString& name) { return name.contains(".qlk") && !isLeftover(folder + '/' + name); });
}

bool isListed(const Files::Entry& folder) {
  if (isReservedFolderName(folder.name)) return false;
  return isOwnerPath(folder.name) || (!QFileInfo::exists(folder.path + "/.hidden") && holdsPackages(folder.path));
}

}  // namespace

void revealFoldersOfEarlierDevice(const QString& root) {
  const QList<Files::Entry> entries = directories(root);
  const bool someOwn = std::any_of(entries.begin(), entries.end(), [](const Files::Entry& e) {
    return !isReservedFolderName(e.name) && isOwnerPath(e.name);
  });
  if (someOwn) return;
  for (const Files::Entry& entry : entries)
    if (QFileInfo(entry.path + "/.hidden").isDir()) app().files.remove(entry.path + "/.hidden");
}

FolderScan scanFolders(const QString& root, bool firstTime, std::vector<FolderPlace> elsewhere) {
  if (firstTime) revealFoldersOfEarlierDevice(root);
  const QList<Files::Entry> entries = directories(root);
  FolderScan scan;
  std::vector<FolderPlace> places = std::move(elsewhere);
  for (const Files::Entry& entry : entries) {
    if (entry.name.startsWith("communityInspired"))
      scan.inspired = entry.path;
    else if (entry.name.startsWith("activities"))
      scan.activities = entry.path;
    else if (isListed(entry))
      places.push_back({entry.path, entry.created});
  }
  std::sort(places.begin(), places.end(), folderComesBefore);
  for (const FolderPlace& place : places) scan.folders.append(place.path);
  return scan;
}

static void repairNamesIn(const QString& folder) {
  namespace fs = std::filesystem;
  std::error_code error;
  std::vector<fs::path> paths;
  for (const auto& entry : fs::directory_iterator(QFile::encodeName(folder).toStdString(), error))
    if (!QUtf8StringView(entry.path().c_str()).isValidUtf8()) paths.push_back(entry.path());
  for (const fs::path& path : paths) {
    QString name = QString::fromLatin1(path.filename().string());
    for (QChar& c : name)
      if (!c.isPrint()) c = '_';
    while (QFileInfo::exists(folder + '/' + name)) name.prepend('_');
    fs::rename(path, QFile::encodeName(folder + '/' + name).toStdString(), error);
  }
}

void repairNames(const QString& root) {
  repairNamesIn(root);
  for (const Files::Entry& entry : directories(root)) repairNamesIn(entry.path);
}

void restoreDrawings(const QString& root) {
  for (const Files::Entry& entry : directories(root)) tidyAfterSaves(entry.path);
}

void tidyFolderOwners(const QString& root) {
  for (const Files::Entry& entry : directories(root)) {
    QString owner = entry.name.contains('|') ? ownerOfFolderName(entry.name) : entry.name;
    if (owner.isEmpty() || isReservedFolderName(entry.name) || !holdsPackages(entry.path)) continue;
    QString name = stringByEscapingURLCharacters(owner) + entry.name.mid(owner.size());
    if (name == entry.name) continue;
    qInfo("%s will be moved to %s", qPrintable(entry.name), qPrintable(name));
    app().files.move(entry.path, root + '/' + freeName(root, name));
  }
}

QString mostRecentFolder(const QString& root) {
  QList<Files::Entry> entries = directories(root);
  entries.removeIf([](const Files::Entry& e) { return !isListed(e) || e.name.startsWith('.'); });
  auto newest = std::max_element(entries.begin(), entries.end(),
                                 [](const auto& a, const auto& b) { return a.modified < b.modified; });
  return newest == entries.end() ? QString() : newest->path;
}

QString makeFolder(const QString& root, const QString& directoryName) {
  // Folders are ordered by their dates, and the disk's clock ticks slowly.
  QDateTime created = QDateTime::currentDateTime();
  for (const Files::Entry& entry : directories(root)) created = std::max(created, entry.created.addMSecs(1));
  QString path = root + '/' + freeName(root, directoryName);
  if (!QDir().mkdir(path)) return {};
  app().files.setCreated(path, created);
  return path;
}

bool holdsDrawings(const QString& directory) {
  return std::ranges::any_of(app().files.list(directory), isOrHoldsDrawing);
}

// Ours are hidden, but for what is left of converted drawings, and of deleted ones in the cloud.
bool holdsOtherFiles(const QString& folder) {
  const QStringList names = QDir(folder).entryList(QDir::AllEntries | QDir::System | QDir::NoDotAndDotDot);
  return !std::ranges::all_of(names, [&](const QString& name) {
    return name.startsWith("IMG_") || (isDrawingPackage(name) && !holdsFiles(folder + '/' + name));
  });
}

bool holdsOnlyLeftovers(const QString& folder) {
  const auto everything = QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot;
  return std::ranges::all_of(QDir(folder).entryList(everything), [&](const QString& name) {
    return isDrawingPackage(name) && isLeftover(folder + '/' + name);
  });
}

bool removeEmptyFolder(const QString& path) {
  return holdsOtherFiles(path) ? QFile::moveToTrash(path) : app().files.remove(path);
}

bool isOrHoldsDrawing(const Files::Entry& entry) {
  if (isDrawingPackage(entry.name)) return !isLeftover(entry.path);
  if (entry.name.startsWith("IMG_") && !isLeftOfConversion(entry.path)) return true;
  return entry.isDirectory && !isUnfinishedCopy(entry.name) && holdsDrawings(entry.path);
}

QStringList packagesBelow(const QString& root) {
  constexpr auto directories = QDir::Dirs | QDir::NoSymLinks | QDir::NoDotAndDotDot;
  QStringList packages;
  for (const QString& folder : QDir(root).entryList(directories))
    for (const QString& name : QDir(root + '/' + folder).entryList(directories))
      if (isDrawingPackage(name)) packages << root + '/' + folder + '/' + name;
  return packages;
}
