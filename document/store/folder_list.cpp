#include "document/store/folder_list.h"

#include <QFileInfo>
#include <QUuid>
#include <algorithm>

#include "document/cloud/cloud_drive.h"
#include "document/drawing_host.h"
#include "document/folders/folder_names.h"
#include "document/folders/folder_scan.h"
#include "services/app.h"

bool FolderList::scan(bool firstTime) {
  std::vector<FolderPlace> inCloud;
  for (const QString& path : cloudDrive().listedFolders())
    inCloud.push_back({path, cloudDrive().folder(path)->created, isOwnerPath(path) && !cloudDrive().isOwnFolder(path)});
  FolderScan scan = scanFolders(app().files.documents, firstTime, std::move(inCloud));
  QStringList paths = scan.folders;
  communityInspiredFolderIndex_ = -2;
  activitiesFolderIndex_ = -3;
  if (!scan.inspired.isEmpty() && holdsDrawings(scan.inspired)) {
    communityInspiredFolderIndex_ = int(paths.size());
    paths.append(scan.inspired);
  }
  if (!scan.activities.isEmpty()) {
    activitiesFolderIndex_ = int(paths.size());
    paths.append(scan.activities);
  }
  std::erase_if(drawingsFolders_, [&](const auto& folder) {
    return !paths.contains(folder.first) && !isTrashName(QFileInfo(folder.first).fileName());
  });
  return std::exchange(foldersPath_, paths) != paths;
}

void FolderList::updateFolderURL(const QString& from, const QString& to) {
  auto moved = drawingsFolders_.extract(from);
  if (moved.empty()) return;
  moved.key() = to;
  moved.mapped()->setFolderPath(to);
  drawingsFolders_.insert(std::move(moved));
  std::replace(foldersPath_.begin(), foldersPath_.end(), from, to);
}

Ref<QuilloraDrawingsFolder> FolderList::folderAt(const QString& path) {
  if (path.isEmpty()) return {};
  auto& folder = drawingsFolders_[path];
  if (!folder)
    folder = make<QuilloraDrawingsFolder>(
        QVariantMap{{"UUID", QUuid::createUuid().toString()}, {"type", "drawings"}, {"key", path}});
  if (path == this->path(activitiesFolderIndex_) && !folder->hasPredicate())
    folder->setPredicate([](const DrawingEntry& entry) {
      return drawingHost().activities->isRecordAvailable(entry.path.section('.', 0, -2));
    });
  return folder;
}
