#include "document/cloud/any_drive.h"

#include <QDir>
#include <QFileInfo>

#include "document/cloud/cloud_drive.h"
#include "document/folders/folder_names.h"

bool existsOnAnyDrive(const QString& path) {
  const CloudDrive& cloud = cloudDrive();
  return cloud.contains(path) ? cloud.folder(path) || cloud.drawing(path) : QFileInfo::exists(path);
}

QStringList namesOnAnyDrive(const QString& folder) {
  if (!cloudDrive().contains(folder))
    return folder.isEmpty() ? QStringList() : QDir(folder).entryList(QDir::AllEntries);
  const CloudFolder* const listed = cloudDrive().folder(folder);
  return listed ? listed->drawings.keys() : QStringList();
}

qint64 nextDrawingNumber(const QStringList& folders) {
  qint64 highest = -1;
  for (const QString& folder : folders)
    for (const QString& name : namesOnAnyDrive(folder))
      if (auto number = drawingNumber(name)) highest = std::max(highest, *number);
  return highest + 1;
}
