#include "services/user_folders.h"

#include <QStandardPaths>

namespace {

QString& folderName() {
  static QString name = "quillora";
  return name;
}

QString folderIn(QStandardPaths::StandardLocation place) {
  return QStandardPaths::writableLocation(place) + '/' + folderName();
}

}  // namespace

void setUserFolderName(const QString& name) { folderName() = name; }
QString userDataFolder() { return folderIn(QStandardPaths::GenericDataLocation); }
QString userCacheFolder() { return folderIn(QStandardPaths::GenericCacheLocation); }
