#include "document/package/building_site.h"

#include <QDir>
#include <QFileInfo>
#include <QUuid>

#include "document/package/package_entries.h"
#include "document/package/versions.h"
#include "services/app.h"
#include "services/replace_package.h"
#include "services/unfinished_copies.h"

namespace {

const char* const kEnding = ".building";

// By renaming: they may be as large as the disk. Links are no exception.
bool moveForeignEntries(const QString& old, const QString& successor, const QString& inside = {}) {
  bool all = true;
  const auto everything = QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot;
  for (const QString& entry : QDir(old + inside).entryList(everything)) {
    const QString name = inside + '/' + entry;
    if (name == kQuickLook)
      all = moveForeignEntries(old, successor, name) && all;
    else if (!isOwnEntry(old, name) && !isUnfinishedCopy(entry))
      all = QFileInfo(successor).isDir() && QDir().mkpath(successor + inside) &&
            QDir().rename(old + name, successor + name) && all;
  }
  return all;
}

bool rescue(const QString& old, const QString& successor) {
  if (moveForeignEntries(old, successor)) return true;
  qWarning("%s stays: not all of its files could be moved", qPrintable(old));
  return false;
}

}  // namespace

QString makeBuildingSite(const QString& folder) {
  const QString site = folder + "/." + QUuid::createUuid().toString(QUuid::Id128) + kEnding;
  return QDir().mkdir(site) ? site : QString();
}

bool replaceDrawing(const QString& path, const QString& built) {
  return replacePackage(app().files, path, built, rescue);
}

void tidyAfterSaves(const QString& folder) {
  restoreReplaced(folder, rescue);
  for (const QString& name : QDir(folder).entryList({QString(".*") + kEnding}, QDir::Dirs | QDir::Hidden)) {
    const QString site = folder + '/' + name;
    bool all = true;
    for (const QString& package : QDir(site).entryList(QDir::Dirs | QDir::NoDotAndDotDot))
      all = rescue(site + '/' + package, folder + '/' + package) && all;
    if (all) app().files.remove(site);
  }
  for (const QFileInfo& copy : unfinishedCopies(folder)) app().files.remove(copy.filePath());
}

void tidySharedDrive(const QString& root) {
  const QDateTime yesterday = QDateTime::currentDateTime().addDays(-1);
  QStringList level{root};
  for (int depth = 0; depth < 3; ++depth) {  // the drive, its folders, their drawings
    QStringList next;
    for (const QString& folder : level) {
      for (const QFileInfo& copy : unfinishedCopies(folder))
        if (copy.lastModified() < yesterday) app().files.remove(copy.filePath());
      for (const QString& name : QDir(folder).entryList(QDir::Dirs | QDir::NoDotAndDotDot | QDir::NoSymLinks))
        next << folder + '/' + name;
    }
    level = next;
  }
  for (const QString& version : level)  // its tools may have outlived it: see versions.h
    if (!holdsFiles(version) && QFileInfo(version).lastModified() < yesterday && app().files.remove(version))
      QDir().rmdir(QFileInfo(version).path());
}
