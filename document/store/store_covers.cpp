#include "document/store/store_covers.h"

#include <QColorSpace>
#include <QLoggingCategory>
#include <algorithm>

#include "document/cloud/cloud_drive.h"
#include "document/drawing_host.h"
#include "document/folders/folder_names.h"
#include "document/folders/folder_scan.h"
#include "document/package/versions.h"
#include "services/app.h"

namespace {

Q_LOGGING_CATEGORY(log, "quillora.store", QtInfoMsg)

template <class Index>
int ask(const Ref<QuilloraDrawingsFolder>& folder, Index index) {
  return folder ? std::invoke(index, *folder) : NotFound;
}

// Since it became the cover it may have been turned.
bool isMadeFrom(const QImage& thumbnail, const QImage& cover) {
  const auto pixels = [](const QImage& image) {
    QImage plain = image.convertToFormat(QImage::Format_ARGB32_Premultiplied);
    plain.setColorSpace({});
    return plain;
  };
  const QImage shown = pixels(cover);
  const auto turns = {Orientation::Upright, Orientation::Clockwise, Orientation::UpsideDown,
                      Orientation::Anticlockwise};
  return !thumbnail.isNull() &&
         std::ranges::any_of(turns, [&](Orientation turn) { return pixels(turnImage(thumbnail, turn)) == shown; });
}

}  // namespace

int StoreCovers::folderModelAtIndex(int index) {
  return folders_.isFolderAtIndexDrawingsFolder(index) ? folders_.drawingsFolderAtIndex(index)->folderModel() : 1;
}

QBrush StoreCovers::folderBackgroundColorAtIndex(int index) {
  if (folders_.isInspiredFolder(index)) return QColor(Qt::transparent);
  if (folders_.isActivitiesFolder(index)) return QColor(Qt::black);
  return folders_.isFolderAtIndexDrawingsFolder(index) ? folders_.drawingsFolderAtIndex(index)->backgroundColor()
                                                       : QBrush();
}

QImage StoreCovers::folderBackgroundImageAtIndex(int index, bool* shouldTile) {
  if (folders_.isInspiredFolder(index)) return QImage(app().bundle.path("Groupe -1.png"));
  if (folders_.isActivitiesFolder(index)) return QImage(app().bundle.path("Activities Cover.png"));
  auto folder = folders_.isFolderAtIndexDrawingsFolder(index) ? folders_.drawingsFolderAtIndex(index) : nullptr;
  return folder ? folder->folderBackgroundImageShouldTile(shouldTile) : QImage();
}

FolderCover StoreCovers::visualForFolderAtIndex(int index) {
  FolderCover cover;
  if (folders_.isInspiredFolder(index)) cover.kind = FolderCover::Inspired;
  if (folders_.isActivitiesFolder(index)) cover.kind = FolderCover::Activities;
  if (auto record = folders_.folderAtIndex(index)) {
    cover.kind = FolderCover::Information;
    cover.view = record->visual();
  }
  if (index == -1 || folders_.isColoringBook(index)) {
    cover.kind = FolderCover::Picture;
    cover.picture = QString("quillora.folders.%1.png").arg(folders_.folderSubType(index));
  }
  if (cover.kind != FolderCover::None) return cover;
  if (!folders_.isFolderAtIndexDrawingsFolder(index)) {
    qInfo("Tries to retrieve visual for an out of bounds folder !");
    return cover;
  }
  cover.kind = FolderCover::Drawings;
  cover.background = folderBackgroundImageAtIndex(index, &cover.tile);
  cover.owner = folders_.folderOwnerAtIndex(index);
  cover.title = folders_.folderTitleAtIndex(index);
  cover.model = folderModelAtIndex(index);
  cover.own = folders_.isFolderProprietaryAtIndex(index);
  if (folders_.isICloudSyncOn()) cover.cloud = FolderCover::Cloud::NotInCloud;
  if (folders_.isFolderUbiquitous(index))
    cover.cloud =
        cover.own && !folders_.isFolderHiddenAtIndex(index) ? FolderCover::Cloud::Shared : FolderCover::Cloud::InCloud;
  return cover;
}

int StoreCovers::currentFolderBackgroundColorIndex() {
  return ask(folders_.currentDrawingsFolder(), &QuilloraDrawingsFolder::backgroundColorIndex);
}
int StoreCovers::currentFolderBackgroundPatternIndex() {
  return ask(folders_.currentDrawingsFolder(), &QuilloraDrawingsFolder::backgroundPatternIndex);
}
int StoreCovers::currentFolderBackgroundDrawingIndex() {
  return ask(folders_.currentDrawingsFolder(), &QuilloraDrawingsFolder::backgroundDrawingIndex);
}

// The cover's name keeps a number, which is another drawing's as soon as an older one has gone.
int StoreCovers::currentFolderBackgroundUserDrawingIndex() {
  const int index = ask(folders_.currentDrawingsFolder(), &QuilloraDrawingsFolder::backgroundUserDrawingIndex);
  if (index == NotFound || isMadeFrom(drawings_.thumbnailAtIndex(index - 1), currentFolderBackgroundImage()))
    return index;
  return drawings_.numberOfDrawings() + 1;
}

// --- changes

bool StoreCovers::createFolderWithTitleBackgroundColorIndex(const QString& title, int, int color) {
  return createFolderWithTitleBackgroundImage(title, createFolderBackgroundImageWithColorIndex(color));
}
bool StoreCovers::createFolderWithTitleBackgroundColor(const QString& title, int, QColor color) {
  return createFolderWithTitleBackgroundImage(title, createFolderBackgroundImageWithColor(color));
}
bool StoreCovers::createFolderWithTitleBackgroundPatternIndex(const QString& title, int, int pattern) {
  return createFolderWithTitleBackgroundImage(title, createFolderBackgroundImageWithPatternIndex(pattern));
}

bool StoreCovers::createFolderWithAnyCover(const QString& title) {
  const int cloth = int(app().random() % (kCoverColors + kCoverPatterns));
  return cloth < kCoverColors ? createFolderWithTitleBackgroundColorIndex(title, 1, cloth + 1)
                              : createFolderWithTitleBackgroundPatternIndex(title, 1, cloth - kCoverColors + 1);
}

bool StoreCovers::createFolderWithTitleBackgroundImage(const QString& title, const CoverChoice& choice) {
  if (auto problem = folderTitleProblem(title)) {
    tell({.text = *problem});
    return false;
  }
  QString path = makeFolder(StoreFolders::documentsPath(), folderNameFromTitle(title));
  if (path.isEmpty()) {
    tell({.text = "The folder couldn't be made."});
    return false;
  }
  CoverFile cover(path);
  if (!choice.image.isNull()) cover.setFolderVisualImage(choice.image, choice.name);
  cover.saveCurrentDeviceUID();
  qCDebug(log, "Just created a folder with name %s", qPrintable(folderNameFromTitle(title)));
  folders_.reload();
  if (folders_.isICloudSyncOn()) cloudDrive().look();  // it is there at once, and goes to the cloud after the look
  return true;
}

void StoreCovers::setCurrentFolderModel(int model) {
  changeCover(open(), [model](CoverFile& cover) { return cover.setFolderModel(model); });
}

void StoreCovers::setFolderBackgroundColor(QColor color, int index) {
  setFolderBackgroundImage(createFolderBackgroundImageWithColor(color), index);
}
void StoreCovers::setCurrentFolderBackgroundColorIndex(int index) {
  setCurrentFolderBackgroundImage(createFolderBackgroundImageWithColorIndex(index));
}
void StoreCovers::setCurrentFolderBackgroundPatternIndex(int index) {
  setCurrentFolderBackgroundImage(createFolderBackgroundImageWithPatternIndex(index));
}
void StoreCovers::setCurrentFolderBackgroundDrawingIndex(int index) {
  setCurrentFolderBackgroundImage(createFolderBackgroundImageWithDrawingIndex(index));
}
void StoreCovers::setCurrentFolderBackgroundUserDrawingIndex(int index) {
  const QString package = drawings_.URLAtIndex(index - 1);
  if (package.isEmpty()) return;
  changeCover(
      open(), [package, index, turn = drawings_.fileDescriptorAtIndex(index - 1).orientation](CoverFile& cover) {
        const QImage thumbnail(packageContents(package) + "/QuickLook/Thumbnail.png");
        return !thumbnail.isNull() && cover.setFolderVisualImage(turnImage(thumbnail, turn),
                                                                 createFolderBackgroundImageWithUserIndex(index).name);
      });
}

void StoreCovers::setCurrentFolderBackgroundUserDrawing(const QString& package, const QImage& picture) {
  const auto folder = folders_.currentDrawingsFolder();
  const int index = folder ? folder->getIndexOfFile(package) : -1;
  setCurrentFolderBackgroundImage(
      {picture, index < 0 ? QString() : createFolderBackgroundImageWithUserIndex(index + 1).name});
}

void StoreCovers::setFolderBackgroundImage(const CoverChoice& choice, int index) {
  if (choice.image.isNull()) return;
  changeCover(index, [choice](CoverFile& cover) { return cover.setFolderVisualImage(choice.image, choice.name); });
}

void StoreCovers::changeCover(int index, std::function<bool(CoverFile&)> change) {
  if (!folders_.isFolderAtIndexDrawingsFolder(index)) return;
  const auto job = [change, folder = folders_.folderPath(index)] {
    CoverFile cover(folder);
    return change(cover);
  };
  operations_.inFolder(folders_.folderPath(index), job, [](bool changed) {
    if (!changed) tell({.text = "The cover couldn't be changed."});
  });
}
