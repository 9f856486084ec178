#include "document/store/store_folders.h"

#include <QDir>
#include <QFileInfo>

#include "document/cloud/cloud_drive.h"
#include "document/cloud/cloud_folders.h"
#include "document/cloud/cloud_transfer.h"
#include "document/cloud/origins.h"
#include "document/drawing_host.h"
#include "document/folders/folder_names.h"
#include "document/folders/folder_scan.h"
#include "document/store/launch_check.h"
#include "services/app.h"
#include "services/info_settings.h"

namespace {

const char* const kOpenFolderKey = "DrawingPimmLoadedFolderIndex";

bool showsColoringBooks() { return QuilloraInfoSettings::shared().enableColoringBooks; }

}  // namespace

StoreFolders::StoreFolders(StoreOperations& operations) : operations_(operations) {
  prepareTollenVersion();
  drawingHost().activities->prepare();
  if (app().device.isPhone())
    for (const QString& name : {QString("Trash"), deviceName() + "|Trash", app().device.name + "|Trash"})
      if (!name.contains('/') && !holdsDrawings(documentsPath() + '/' + name))
        removeEmptyFolder(documentsPath() + '/' + name);
  moveOldDescriptionsToCaches();

  repairNames(documentsPath());
  restoreDrawings(documentsPath());
  tidyFolderOwners(documentsPath());
  QString open = getMostRecentDirectoryURL();  // makes a folder when there is none
  folders_.scan(true);
  setCurrentFolderIndex(std::max(0, folders_.indexOf(open)));
  app().defaults.set("DrawingPimmFolderVersion", 1);

  app().files.moved.connect(operations.store, "folders", [this](const QString& from, const QString& to) {
    folders_.updateFolderURL(from, to);
    if (folders_.indexOf(to) >= 0) foldersChanged();
  });
}

QString StoreFolders::documentsPath() { return app().files.documents; }

// --- the list

void StoreFolders::setCurrentFolderIndex(int index) {
  currentFolderIndex_ = index;
  app().defaults.set(kOpenFolderKey, index);
}

// Keeps the same folder open, wherever it is in the list now. True when it is gone. There is always one to draw in.
bool StoreFolders::reload() {
  if (operations_.cloud && operations_.cloud->isMoving()) return false;
  int count = folders_.count(), open = currentFolderIndex_;
  QString path = folders_.path(open);
  bool changed = folders_.scan();
  if (numberOfUserFolders() == 0 && !getMostRecentDirectoryURL().isEmpty()) changed = folders_.scan();  // made one
  if (open >= 0) open = open < count ? folders_.indexOf(path) : open - count + folders_.count();
  bool gone = currentFolderIndex_ >= 0 && open < 0;
  if (gone) open = 0;
  if (open != currentFolderIndex_) setCurrentFolderIndex(open);
  if (changed) foldersChanged();
  return gone;
}

void StoreFolders::folderChanged(const QString& path) {
  if (auto folder = folders_.folderAt(path)) folder->forceRefresh();
  app().notices.post({kCommonFileManagerRefreshNotification});
}

void StoreFolders::selectFolderAtIndex(int index) {
  if (index < -1 || index >= numberOfFolders() || index == currentFolderIndex_) return;
  currentFolderIndex_ = index;
  if (folderKind(index) > FolderKind::Tutorial) return;  // isn't remembered for the next launch
  setCurrentFolderIndex(index);
  folderSelected();
}

void StoreFolders::refreshFolderContentWithCompletion(Done done) {
  auto folder = operations_.isReady() ? drawingsFolderAtIndex(currentFolderIndex_) : nullptr;
  if (!folder) return refuse(done);
  folder->refreshContentWithCompletion(done);
}

// --- what a folder is

QList<FolderKind> StoreFolders::kindsAfterDirectories() const {
  QList<FolderKind> kinds;
  for (const auto& [kind, record] : records_) kinds << kind;
  if (showsColoringBooks() && !app().device.isPhone()) kinds << FolderKind::ColoringBook << FolderKind::ColoringBook;
  std::sort(kinds.begin(), kinds.end());
  return kinds;
}

int StoreFolders::numberOfFolders() { return folders_.count() + int(kindsAfterDirectories().size()); }

FolderKind StoreFolders::folderKind(int index) {
  if (index < 0) return FolderKind::Trash;
  if (isInspiredFolder(index)) return FolderKind::Inspired;
  if (isActivitiesFolder(index)) return FolderKind::Activities;
  if (index < folders_.count()) return FolderKind::User;
  return kindsAfterDirectories().value(index - folders_.count(), FolderKind::None);
}

std::optional<int> StoreFolders::indexOfKind(FolderKind kind) {
  for (int index = -1; index < numberOfFolders(); ++index)
    if (folderKind(index) == kind) return index;
  return {};
}

QString StoreFolders::folderSubType(int index) {
  return isColoringBook(index) ? coloringBook(index).key() : subTypeName(folderKind(index));
}

void StoreFolders::setFolderRecord(FolderKind kind, Ref<QuilloraFolder> record) {
  if (folderRecord(kind) == record) return;
  const FolderKind open = currentFolderKind();
  const int place = currentFolderIndex_ - indexOfKind(open).value_or(0);  // there are two colouring books
  if (record)
    records_[kind] = std::move(record);
  else
    records_.erase(kind);
  if (open > FolderKind::Activities) currentFolderIndex_ = indexOfKind(open).value_or(0) + place;
  foldersChanged();
}

Ref<QuilloraFolder> StoreFolders::folderRecord(FolderKind kind) const {
  const auto found = records_.find(kind);
  return found == records_.end() ? nullptr : found->second;
}

void StoreFolders::coloringBooksDidChange(FolderKind openBefore) {
  if (openBefore > FolderKind::Activities) selectFolderAtIndex(indexOfKind(openBefore).value_or(0));
  foldersChanged();
}

ColoringBook StoreFolders::coloringBook(int index) const {
  return ColoringBook(index == getColoringBookIndex() ? ColoringBook::Fenwyn : ColoringBook::Pimm);
}

int StoreFolders::getCommunityInspiredFolderIndex(bool openFolder) const {
  if (!openFolder) return folders_.communityInspiredFolderIndex();
  return isFolderAtIndexDrawingsFolder(currentFolderIndex_) ? currentFolderIndex_ : 0;
}

void StoreFolders::createActivitiesFolderIfNeeded() {
  if (folders_.activitiesFolderIndex() < 0 && QDir().mkpath(documentsPath() + "/activities")) reload();
}

int StoreFolders::getActivitiesFolderIndex() {
  createActivitiesFolderIfNeeded();
  return folders_.activitiesFolderIndex();
}

// --- the directories

// Drawings of one number would replace each other in the Trash, so a new one is new in all folders.
QStringList StoreFolders::allFolders() const {
  QStringList folders{folderPath(-1)};
  for (int i = 0; i < folders_.count(); ++i) folders.append(folders_.path(i));
  return folders;
}

QString StoreFolders::newDrawingFolder() const {
  int index = currentFolderIndex_;
  bool fits = isFolderAtIndexDrawingsFolder(index) && !isActivitiesFolder(index);
  const QString folder = folderPath(fits ? index : 0);
  // Where another program has taken the whole documents folder away, the next save makes it again.
  return folder.isEmpty() ? documentsPath() + '/' + folderNameFromTitle("Quillora") : folder;
}

QString StoreFolders::folderName(int index) const {
  if (index == -1) return "Trash";
  return isFolderAtIndexDrawingsFolder(index) ? QFileInfo(folders_.path(index)).fileName() : "community";
}

QString StoreFolders::folderPath(int index) const {
  if (index == -1) return app().device.isPhone() ? QString() : documentsPath() + '/' + deviceName() + "|Trash";
  return index >= 0 ? folders_.path(index) : QString();
}

DrawingEntries StoreFolders::folderDrawings(int index) {
  auto folder = drawingsFolderAtIndex(index);
  return folder ? folder->getFolderDescriptor() : DrawingEntries();
}

int StoreFolders::getFolderSortingValue(int index) {
  return isFolderAtIndexDrawingsFolder(index) ? drawingsFolderAtIndex(index)->sortingValue() : 2;
}

bool StoreFolders::setFolderSortingValue(int index, int value) {
  if (value < 0 || value > 1 || !isFolderAtIndexDrawingsFolder(index)) return false;
  drawingsFolderAtIndex(index)->setSortingValue(value);
  return true;
}

// --- what it is called, and who sees it

QString StoreFolders::folderTitleAtIndex(int index) {
  if (isCommunityFolder(index)) return tr("Community");
  if (isInspiredFolder(index)) return tr("Inspired");
  if (isActivitiesFolder(index)) return tr("Activities");
  auto folder = isFolderAtIndexDrawingsFolder(index) ? drawingsFolderAtIndex(index) : nullptr;
  return folder ? folder->folderTitle() : QString();
}

QString StoreFolders::folderOwnerAtIndex(int index) {
  if (isInspiredFolder(index) || isActivitiesFolder(index)) return {};
  auto folder = isFolderAtIndexDrawingsFolder(index) ? drawingsFolderAtIndex(index) : nullptr;
  return folder ? folder->folderPrefix() : QString();
}

bool StoreFolders::isFolderHiddenAtIndex(int index) {
  return !isFolderAtIndexDrawingsFolder(index) || drawingsFolderAtIndex(index)->isHidden();
}

bool StoreFolders::isFolderProprietaryAtIndex(int index) {
  return !isFolderAtIndexDrawingsFolder(index) || drawingsFolderAtIndex(index)->isFolderProprietary();
}

bool StoreFolders::setFolderTitle(const QString& title, int index) {
  if (!isFolderAtIndexDrawingsFolder(index) || index >= numberOfUserFolders()) return false;
  if (auto problem = folderTitleProblem(title)) {
    tell({.text = *problem});
    return false;
  }
  QString path = folderPath(index);
  QString name = folderNameFromTitle(title, ownerOfFolderName(QFileInfo(path).fileName()));
  if (name == QFileInfo(path).fileName()) return true;
  operations_.take([=, this](std::function<void()> ended) {
    const auto rename = [path, name, inCloud = cloudDrive().contains(path)] {
      const QString root = QFileInfo(path).path();
      if (inCloud) removeShell(root + '/' + name);
      const QString to = root + '/' + freeName(root, name);
      if (inCloud) return renameCloudFolder(path, to);
      if (!app().files.move(path, to)) return false;
      if (CoverFile cover(to); !cover.names().isEmpty()) cover.wasRenamed({});  // it may go back to the cloud
      keepOrigins(path, to);
      return true;
    };
    operations_.inFolder(path, rename, [this, ended](bool renamed) {
      reload();
      ended();
      if (!renamed) tell({.text = "The folder couldn't be renamed."});
    });
  });
  return true;
}

void StoreFolders::setFolderHidden(bool hidden, int index) {
  if (!isFolderAtIndexDrawingsFolder(index)) return;
  const auto mark = [hidden, marker = folderPath(index) + "/.hidden"] {
    return QFileInfo::exists(marker) == hidden || (hidden ? QDir().mkdir(marker) : app().files.remove(marker));
  };
  operations_.inFolder(folderPath(index), mark, [](bool marked) {
    if (!marked) tell({.text = "The sharing of this folder couldn't be changed."});
  });
}

// --- the cloud

bool StoreFolders::isICloudSyncOn() const { return cloudDrive().isICloudSyncOn(); }
QString StoreFolders::ubiquitousDocumentsPath() { return cloudDrive().ubiquitousDocumentsPath(); }

QString StoreFolders::documentsPathForFolder(int folder) const {
  return isFolderUbiquitous(folder) ? ubiquitousDocumentsPath() : documentsPath();
}

bool StoreFolders::isFolderUbiquitous(int folder) const {
  return isFolderAtIndexDrawingsFolder(folder) && operations_.cloud->isFolderUbiquitous(folderPath(folder));
}

bool StoreFolders::hasFolderConflicts(int folder) const {
  const CloudFolder* const known = cloudDrive().folder(folderPath(folder));
  return known && known->hasConflict;
}

bool StoreFolders::setFolderUbiquitous(int folder, bool ubiquitous, CloudProgress progress) {
  return folderKind(folder) == FolderKind::User &&
         operations_.cloud->setFolderUbiquitous(folderPath(folder), ubiquitous, std::move(progress));
}
