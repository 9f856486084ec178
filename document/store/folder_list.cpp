#include "document/store/folder_list.h"

#include <QFileInfo>
#include <QUuid>
#include <algorithm>

#include "document/cloud/cloud_drive.h"
#include "document/drawing_host.h"
#include "document/store/folder_names.h"
#include "document/store/folder_scan.h"
#include "services/app.h"

bool FolderList::scan(bool firstTime) {
  std::vector<FolderPlace> inCloud;
  for (const QString& path : cloudDrive().listedFolders())
    inCloud.push_back({path, cloudDrive().folder(path)->created});
  FolderScan scan = scanFolders(app().files.documents, firstTime, std::move(inCloud));
  QStringList paths = scan.folders;
  inspiredIndex_ = -2;
  activitiesIndex_ = -3;
  if (!scan.inspired.isEmpty() && holdsDrawings(scan.inspired)) {
    inspiredIndex_ = int(paths.size());
    paths.append(scan.inspired);
  }
  if (!scan.activities.isEmpty()) {
    activitiesIndex_ = int(paths.size());
    paths.append(scan.activities);
  }
  std::erase_if(folders_, [&](const auto& folder) {
    return !paths.contains(folder.first) && !isTrashName(QFileInfo(folder.first).fileName());
  });
  return std::exchange(paths_, paths) != paths;
}

void FolderList::updateFolderURL(const QString& from, const QString& to) {
  auto moved = folders_.extract(from);
  if (moved.empty()) return;
  moved.key() = to;
  moved.mapped()->setFolderPath(to);
  folders_.insert(std::move(moved));
  std::replace(paths_.begin(), paths_.end(), from, to);
}

Ref<QuilloraDrawingsFolder> FolderList::folderAt(const QString& path) {
  if (path.isEmpty()) return {};
  auto& folder = folders_[path];
  if (!folder)
    folder = make<QuilloraDrawingsFolder>(
        owner_, QVariantMap{{"UUID", QUuid::createUuid().toString()}, {"type", "drawings"}, {"key", path}});
  if (path == this->path(activitiesIndex_) && !folder->hasPredicate())
    folder->setPredicate([](const DrawingEntry& entry) {
      return !drawingHost().activities->isReady() ||
             drawingHost().activities->isRecordAvailable(entry.path.section('.', 0, -2));
    });
  return folder;
}
