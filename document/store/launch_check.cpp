#include "document/store/launch_check.h"

#include <QDir>
#include <QFileInfo>
#include <QTemporaryFile>
#include <cstring>

#include "document/folders/cover_file.h"
#include "document/folders/folder_names.h"
#include "document/folders/folder_scan.h"
#include "document/package/package.h"
#include "document/store/package_orientation.h"
#include "services/app.h"
#include "services/plist.h"

namespace {

const char* const kRootTitleKey = "DrawingPimmRootFolderTitle";
const char* const kRootModelKey = "DrawingPimmRootFolderModel";
const char* const kNewFolderTitle = "Quillora";
constexpr int kLeastRoom = 1 << 16;  // bytes, about a small drawing

QString root() { return app().files.documents; }
QString at(const QString& folder, const QString& name) { return folder + '/' + name; }

bool moveItem(const QString& from, const QString& to) {
  if (app().files.move(from, to)) return true;
  qWarning("Error moving %s : %s", qPrintable(from), std::strerror(errno));
  return false;
}

QString createNewFolder() {
  const QString folder = makeFolder(root(), folderNameFromTitle(kNewFolderTitle));
  if (folder.isEmpty()) qWarning("Error creating Root : %s", std::strerror(errno));
  return folder;
}

// Folders of the user, and the documents folder itself. Packages and links aren't walked into.
QStringList placesOfOldFiles() {
  QStringList places{root()};
  for (const Files::Entry& entry : app().files.list(root()))
    if (entry.isDirectory && !isDrawingPackage(entry.name)) places.append(entry.path);
  return places;
}

void eraseFolderPlist(const QStringList& lists) {
  for (const QString& list : lists)
    if (!app().files.remove(list)) qWarning("Error deleting %s : %s", qPrintable(list), std::strerror(errno));
}

// "folder.plist" once held how its folder's drawings are turned. A list stays until all of it is in the packages.
bool updateOrientationFromPlist(const Progress& progress) {
  struct Turn {
    QString list, package;
    Orientation orientation;
  };
  std::vector<Turn> turns;
  QStringList lists;
  for (const QString& place : placesOfOldFiles()) {
    QString list = at(place, "folder.plist");
    if (!QFileInfo(list).isFile()) continue;
    lists.append(list);
    for (const QVariant& item : readPlistFile(list).toList()) {
      QString name = Files::plainName(item.toMap().value("Path").toString());
      int orientation = item.toMap().value("Orientation").toInt();
      if (isDrawingPackage(name) && orientation > 0 && orientation <= 3)
        turns.push_back({list, at(place, name), Orientation(orientation)});
    }
  }
  int total = int(turns.size()), done = 0;
  bool all = true;
  for (const Turn& turn : turns) {
    progress(done++, total);
    if (!QFileInfo::exists(turn.package)) continue;  // a drawing that is gone
    if (updateImageOrientationAtPath(turn.package, turn.orientation)) continue;
    lists.removeAll(turn.list);
    all = false;
  }
  if (total > 0) progress(total, total);
  eraseFolderPlist(lists);
  return all;
}

// An old folder's name: "Folder", cover model, a number, the title with "_" for spaces.
struct OldFolder {
  QString model = "1", title;
};
std::optional<OldFolder> oldFolder(const QString& name) {
  QStringList fields = name.split('-');
  if (fields.size() < 4 || fields[0] != "Folder") return {};
  return OldFolder{fields[1], fields.mid(3).join('-').replace('_', ' ')};
}

QString directoryForTitle(const QString& title) {
  return freeName(root(), folderNameFromTitle(folderTitleProblem(title) ? kNewFolderTitle : title));
}

// The cover's old name tells its kind and value: "Folder-visual-pattern-4.png".
bool renameOldCover(const QString& folder, const OldFolder& old) {
  QStringList covers = QDir(folder).entryList({"Folder-visual-*.png"}, QDir::Files);
  QMap<QString, QString> properties{{"model", old.model}, {"UID", QString(app().device.vendorId).remove('-')}};
  if (covers.isEmpty()) {
    CoverFile cover(folder);
    return !cover.path().isEmpty() || (cover.setFolderModel(old.model.toInt()) && cover.saveCurrentDeviceUID());
  }
  QStringList parts = covers[0].chopped(4).split('-');
  if (parts.size() < 4) return true;
  properties[parts[2]] = parts[3];
  return moveItem(at(folder, covers[0]), at(folder, CoverFile::nameOfProperties(properties)));
}

bool updateOutdatedFolderVisual() {
  bool all = true;
  for (const Files::Entry& entry : app().files.list(root())) {
    auto old = entry.isDirectory ? oldFolder(entry.name) : std::nullopt;
    if (!old) continue;
    all = renameOldCover(entry.path, *old) && moveItem(entry.path, at(root(), directoryForTitle(old->title))) && all;
  }
  return all;
}

// Drawings once lay in the documents folder itself. Settings lie there, too, and stay.
bool moveFilesFromRootDirectoryToRootFolder(const QVariantMap& defaults) {
  QList<Files::Entry> loose = app().files.list(root());
  loose.removeIf([](const Files::Entry& entry) {
    return !isDrawingPackage(entry.name) && !entry.name.startsWith("IMG_") && !entry.name.startsWith("Folder-visual-");
  });
  bool drawings = std::any_of(loose.begin(), loose.end(), [](const auto& e) { return isDrawingPackage(e.name); });
  bool cover = std::any_of(loose.begin(), loose.end(), [](const auto& e) { return e.name.startsWith("Folder-"); });
  if (!drawings && !cover) return true;

  const OldFolder old{defaults.value(kRootModelKey, "1").toString(),
                      defaults.value(kRootTitleKey, kNewFolderTitle).toString()};
  QString folder = at(root(), folderNameFromTitle(old.title));
  if (cover || folderTitleProblem(old.title) || !defaults.contains(kRootTitleKey))
    folder = at(root(), directoryForTitle(old.title));
  if (!QDir().mkpath(folder)) return false;

  bool all = true;
  for (const Files::Entry& entry : loose) {
    QString name = entry.name;
    for (int n = 1; isDrawingPackage(name) && QFileInfo::exists(at(folder, name)); ++n) name = drawingName(n);
    all = moveItem(entry.path, at(folder, name)) && all;
  }
  return (!cover || renameOldCover(folder, old)) && all;
}

// Not read-only, and not full: known before somebody draws for an hour.
bool canKeepDrawings() {
  QTemporaryFile drawing(at(root(), ".XXXXXX"));
  return drawing.open() && drawing.write(QByteArray(kLeastRoom, 'x')) == kLeastRoom && drawing.flush();
}

}  // namespace

QString getMostRecentDirectoryURL() {
  if (mostRecentFolder(root()).isEmpty()) revealFoldersOfEarlierDevice(root());  // before an own one ends that
  QString folder = mostRecentFolder(root());
  return folder.isEmpty() ? createNewFolder() : folder;
}

void checkFileSystemForRootFolderWithProgress(Progress progress, std::function<void(const FolderCheck&)> done) {
  const auto found = std::make_shared<FolderCheck>();
  const auto report = [progress](int done, int total) { loop().onMain([=] { progress(done, total); }); };
  loop().work(
      Priority::High,
      [found, report, defaults = app().defaults.all()] {
        found->canKeepDrawings = canKeepDrawings();
        if (!found->canKeepDrawings) return;
        found->allUpdated &= updateOrientationFromPlist(report);
        found->allUpdated &= updateOutdatedFolderVisual();
        found->allUpdated &= moveFilesFromRootDirectoryToRootFolder(defaults);
        found->allUpdated &= !getMostRecentDirectoryURL().isEmpty();
      },
      [found, done] { done(*found); });
}

void prepareTollenVersion() {
  QString list = at(root(), "folders.plist");
  if (!QFileInfo::exists(list)) return;
  bool all = true;
  for (const QVariant& item : readPlistFile(list).toMap().value("folders").toList()) {
    QVariantMap folder = item.toMap();
    QString old = Files::plainName(folder.value("UUID").toString()), title = folder.value("title").toString();
    if (old.isEmpty() || title.isEmpty() || folder.value("type") != "user" || !QFileInfo(at(root(), old)).isDir())
      continue;
    QString name = folderNameFromTitle(stringByEscapingURLCharacters(title)), path = at(root(), name);
    for (int n = 2; QFileInfo::exists(path); ++n) path = at(root(), name + ' ' + QString::number(n));
    if (!app().files.move(at(root(), old), path)) {
      all = false;
      continue;
    }
    QString kind = folder.value("backgroundType").toString();
    int value = folder.value("backgroundValue").toInt();
    CoverChoice choice = kind == "color"     ? createFolderBackgroundImageWithColorIndex(value)
                         : kind == "pattern" ? createFolderBackgroundImageWithPatternIndex(value)
                         : kind == "drawing" ? createFolderBackgroundImageWithDrawingIndex(value)
                                             : CoverChoice();
    CoverFile cover(path);
    if (!choice.image.isNull() && cover.setFolderVisualImage(choice.image, choice.name) &&
        folder.contains("backgroundModel"))
      cover.setFolderModel(folder.value("backgroundModel").toInt());
  }
  if (all) app().files.remove(list);
}

void moveOldDescriptionsToCaches() {
  for (const Files::Entry& entry : app().files.list(root())) {
    if (!entry.name.startsWith("IMG_") || !drawingNumber(entry.name)) continue;
    QString place = at(app().files.caches, entry.name);
    app().files.remove(place);
    app().files.move(entry.path, place);
  }
}
