// The drawing store: making, naming, covering and deleting folders.

#include <QDir>
#include <QFileInfo>
#include <QLoggingCategory>

#include "document/cloud/any_drive.h"
#include "document/cloud/cloud_drive.h"
#include "document/cloud/cloud_transfer.h"
#include "document/folders/folder_names.h"
#include "document/folders/folder_scan.h"
#include "document/package/flatten.h"
#include "document/store/quillora_file_manager.h"
#include "services/app.h"

namespace {

Q_LOGGING_CATEGORY(log, "quillora.store", QtInfoMsg)

template <class Index>
int ask(const Ref<QuilloraDrawingsFolder>& folder, Index index) {
  return folder ? std::invoke(index, *folder) : NotFound;
}

}  // namespace

// --- what a folder is like

QString QuilloraFileManager::folderTitleAtIndex(int index) {
  if (isCommunityFolder(index)) return tr("Community");
  if (isInspiredFolder(index)) return tr("Inspired");
  if (isActivitiesFolder(index)) return tr("Activities");
  auto folder = isFolderAtIndexDrawingsFolder(index) ? drawingsFolderAtIndex(index) : nullptr;
  return folder ? folder->folderTitle() : QString();
}

QString QuilloraFileManager::folderOwnerAtIndex(int index) {
  if (isInspiredFolder(index) || isActivitiesFolder(index)) return {};
  auto folder = isFolderAtIndexDrawingsFolder(index) ? drawingsFolderAtIndex(index) : nullptr;
  return folder ? folder->folderPrefix() : QString();
}

int QuilloraFileManager::folderModelAtIndex(int index) {
  return isFolderAtIndexDrawingsFolder(index) ? drawingsFolderAtIndex(index)->folderModel() : 1;
}

QBrush QuilloraFileManager::folderBackgroundColorAtIndex(int index) {
  if (isInspiredFolder(index)) return QColor(Qt::transparent);
  if (isActivitiesFolder(index)) return QColor(Qt::black);
  return isFolderAtIndexDrawingsFolder(index) ? drawingsFolderAtIndex(index)->backgroundColor() : QBrush();
}

bool QuilloraFileManager::isFolderHiddenAtIndex(int index) {
  return !isFolderAtIndexDrawingsFolder(index) || drawingsFolderAtIndex(index)->isHidden();
}

bool QuilloraFileManager::isFolderProprietaryAtIndex(int index) {
  return !isFolderAtIndexDrawingsFolder(index) || drawingsFolderAtIndex(index)->isFolderProprietary();
}

QImage QuilloraFileManager::folderBackgroundImageAtIndex(int index, bool* shouldTile) {
  if (isInspiredFolder(index)) return QImage(app().bundle.path("Groupe -1.png"));
  if (isActivitiesFolder(index)) return QImage(app().bundle.path("Activities Cover.png"));
  auto folder = isFolderAtIndexDrawingsFolder(index) ? drawingsFolderAtIndex(index) : nullptr;
  return folder ? folder->folderBackgroundImageShouldTile(shouldTile) : QImage();
}

FolderCover QuilloraFileManager::visualForFolderAtIndex(int index) {
  FolderCover cover;
  if (isInspiredFolder(index)) cover.kind = FolderCover::Inspired;
  if (isActivitiesFolder(index)) cover.kind = FolderCover::Activities;
  if (auto record = folderAtIndex(index)) {
    cover.kind = FolderCover::Information;
    cover.view = record->visual();
  }
  if (index == -1 || isColoringBook(index)) {
    cover.kind = FolderCover::Picture;
    cover.picture = QString("quillora.folders.%1.png").arg(folderSubType(index));
  }
  if (cover.kind != FolderCover::None) return cover;
  if (!isFolderAtIndexDrawingsFolder(index)) {
    qInfo("Tries to retrieve visual for an out of bounds folder !");
    return cover;
  }
  cover.kind = FolderCover::Drawings;
  cover.background = folderBackgroundImageAtIndex(index, &cover.tile);
  cover.owner = folderOwnerAtIndex(index);
  cover.title = folderTitleAtIndex(index);
  cover.model = folderModelAtIndex(index);
  cover.own = isFolderProprietaryAtIndex(index);
  if (isICloudSyncOn()) cover.cloud = FolderCover::Cloud::NotInCloud;
  if (isFolderUbiquitous(index))
    cover.cloud = cover.own && !isFolderHiddenAtIndex(index) ? FolderCover::Cloud::Shared : FolderCover::Cloud::InCloud;
  return cover;
}

int QuilloraFileManager::currentFolderBackgroundColorIndex() {
  return ask(currentDrawingsFolder(), &QuilloraDrawingsFolder::backgroundColorIndex);
}
int QuilloraFileManager::currentFolderBackgroundPatternIndex() {
  return ask(currentDrawingsFolder(), &QuilloraDrawingsFolder::backgroundPatternIndex);
}
int QuilloraFileManager::currentFolderBackgroundDrawingIndex() {
  return ask(currentDrawingsFolder(), &QuilloraDrawingsFolder::backgroundDrawingIndex);
}
int QuilloraFileManager::currentFolderBackgroundUserDrawingIndex() {
  return ask(currentDrawingsFolder(), &QuilloraDrawingsFolder::backgroundUserDrawingIndex);
}

// --- changes

bool QuilloraFileManager::createFolderWithTitleBackgroundColorIndex(const QString& title, int, int color) {
  return createFolderWithTitleBackgroundImage(title, createFolderBackgroundImageWithColorIndex(color));
}
bool QuilloraFileManager::createFolderWithTitleBackgroundColor(const QString& title, int, QColor color) {
  return createFolderWithTitleBackgroundImage(title, createFolderBackgroundImageWithColor(color));
}
bool QuilloraFileManager::createFolderWithTitleBackgroundPatternIndex(const QString& title, int, int pattern) {
  return createFolderWithTitleBackgroundImage(title, createFolderBackgroundImageWithPatternIndex(pattern));
}

bool QuilloraFileManager::createFolderWithTitleBackgroundImage(const QString& title, const CoverChoice& choice) {
  if (auto problem = folderTitleProblem(title)) {
    tell(*problem);
    return false;
  }
  QString path = makeFolder(documentsPath(), folderNameFromTitle(title));
  if (path.isEmpty()) {
    tell("The folder couldn't be made.");
    return false;
  }
  CoverFile cover(path);
  if (!choice.image.isNull()) cover.setFolderVisualImage(choice.image, choice.name);
  cover.saveCurrentDeviceUID();
  qCDebug(log, "Just created a folder with name %s", qPrintable(folderNameFromTitle(title)));
  reload();
  if (isICloudSyncOn()) cloudDrive().look();  // it is there at once, and goes to the cloud after the look
  return true;
}

bool QuilloraFileManager::setFolderTitle(const QString& title, int index) {
  if (!isFolderAtIndexDrawingsFolder(index) || index >= numberOfUserFolders()) return false;
  if (auto problem = folderTitleProblem(title)) {
    tell(*problem);
    return false;
  }
  QString path = folderPath(index);
  QString name = folderNameFromTitle(title, ownerOfFolderName(QFileInfo(path).fileName()));
  if (name == QFileInfo(path).fileName()) return true;
  operations_->take([=, this](std::function<void()> ended) {
    const auto rename = [path, name, inCloud = cloudDrive().contains(path)] {
      const QString root = QFileInfo(path).path(), to = root + '/' + freeName(root, name);
      return inCloud ? renameCloudFolder(path, to) : app().files.move(path, to);
    };
    inFolder(path, rename, [this, ended](bool renamed) {
      reload();
      ended();
      if (!renamed) tell("The folder couldn't be renamed.");
    });
  });
  return true;
}

void QuilloraFileManager::setFolderHidden(bool hidden, int index) {
  if (!isFolderAtIndexDrawingsFolder(index)) return;
  const auto mark = [hidden, marker = folderPath(index) + "/.hidden"] {
    return QFileInfo::exists(marker) == hidden || (hidden ? QDir().mkdir(marker) : app().files.remove(marker));
  };
  inFolder(folderPath(index), mark, [this](bool marked) {
    if (!marked) tell("The sharing of this folder couldn't be changed.");
  });
}

void QuilloraFileManager::setCurrentFolderModel(int model) {
  changeCover(currentFolderIndex_, [model](CoverFile& cover) { return cover.setFolderModel(model); });
}

void QuilloraFileManager::setFolderBackgroundColor(QColor color, int index) {
  setFolderBackgroundImage(createFolderBackgroundImageWithColor(color), index);
}
void QuilloraFileManager::setCurrentFolderBackgroundColorIndex(int index) {
  setCurrentFolderBackgroundImage(createFolderBackgroundImageWithColorIndex(index));
}
void QuilloraFileManager::setCurrentFolderBackgroundPatternIndex(int index) {
  setCurrentFolderBackgroundImage(createFolderBackgroundImageWithPatternIndex(index));
}
void QuilloraFileManager::setCurrentFolderBackgroundDrawingIndex(int index) {
  setCurrentFolderBackgroundImage(createFolderBackgroundImageWithDrawingIndex(index));
}
void QuilloraFileManager::setCurrentFolderBackgroundUserDrawingIndex(int index) {
  const QString package = packagePath(index - 1);
  if (package.isEmpty()) return;
  changeCover(
      currentFolderIndex_, [package, index, turn = fileDescriptorAtIndex(index - 1).orientation](CoverFile& cover) {
        const QImage thumbnail(packageContents(package) + "/QuickLook/Thumbnail.png");
        return !thumbnail.isNull() && cover.setFolderVisualImage(turnImage(thumbnail, turn),
                                                                 createFolderBackgroundImageWithUserIndex(index).name);
      });
}

void QuilloraFileManager::setFolderBackgroundImage(const CoverChoice& choice, int index) {
  if (choice.image.isNull()) return;
  changeCover(index, [choice](CoverFile& cover) { return cover.setFolderVisualImage(choice.image, choice.name); });
}

void QuilloraFileManager::changeCover(int index, std::function<bool(CoverFile&)> change) {
  if (!isFolderAtIndexDrawingsFolder(index)) return;
  const auto job = [change, folder = folderPath(index)] {
    CoverFile cover(folder);
    return change(cover);
  };
  inFolder(folderPath(index), job, [this](bool changed) {
    if (!changed) tell("The cover couldn't be changed.");
  });
}

void QuilloraFileManager::deleteFolderAtIndex(int index, Done done) {
  bool mayGo = isFolderAtIndexDrawingsFolder(index) && !isActivitiesFolder(index);
  if (!mayGo) return refuse(done);
  QString path = folderPath(index);
  QStringList packages;
  for (const QString& name : namesOnAnyDrive(path))
    if (isDrawingPackage(name)) packages.append(path + '/' + name);
  deletePackages(packages, true, [this, path, done](bool) {
    operations_->take([this, path, done](std::function<void()> ended) {
      const auto remove = [path, inCloud = cloudDrive().contains(path)] {
        return inCloud ? removeEmptyCloudFolder(path) : !holdsDrawings(path) && app().files.remove(path);
      };
      inFolder(path, remove, [this, ended, done](bool removed) {
        reload();
        ended();
        if (!removed) tell("The folder wasn't deleted, because there are still drawings in it.");
        if (done) done(removed);
      });
    });
  });
}
