// The drawing store: listing, picturing, deleting, copying, turning and moving drawings.

#include <QDir>
#include <QFileInfo>
#include <QPainter>
#include <QSvgRenderer>

#include "document/cloud/any_drive.h"
#include "document/cloud/cloud_drive.h"
#include "document/drawing_host.h"
#include "document/engine_images.h"
#include "document/folders/folder_names.h"
#include "document/package/desktop_thumbnail.h"
#include "document/package/flatten.h"
#include "document/store/quillora_file_manager.h"
#include "services/app.h"
#include "services/desktop/photo_library.h"
#include "services/regular_file.h"

namespace {

QString thumbnailOf(const QString& package) { return package + "/QuickLook/Thumbnail.png"; }

QString ifOnDevice(const QString& path) { return cloudDrive().contains(path) ? QString() : path; }

bool hasThumbnail(const DrawingEntry& entry) {
  return entry.ubiquitousUrl.isEmpty() ? QFileInfo::exists(entry.path) : !entry.isWaiting;
}

bool isOpen(const QStringList& packages) {
  auto document = QuilloraDocument::currentDocument();
  return document && packages.contains(document->fileURL());
}

// Numbers repeat between folders: a drawing that lies in the Trash already stays there, too.
bool moveToTrash(const QString& package, const QString& trash) {
  QString place = trash + '/' + QFileInfo(package).fileName();
  if (QFileInfo::exists(place)) place = trash + '/' + drawingName(nextDrawingNumber({trash}));
  return QDir().mkpath(trash) && app().files.move(package, place);
}

}  // namespace

QString QuilloraFileManager::packagePath(int index) {
  DrawingEntries entries = currentFolderDrawings();
  bool known = index >= 0 && index < entries.size();
  return known ? currentFolderPath() + '/' + entries[index].path : QString();
}

QStringList QuilloraFileManager::packagePaths(const std::vector<int>& indices, int folder) {
  DrawingEntries entries = folderDrawings(folder);
  QStringList paths;
  for (int index : indices)
    if (index >= 0 && index < entries.size()) paths.append(folderPath(folder) + '/' + entries[index].path);
  return paths;
}

// --- lists

int QuilloraFileManager::numberOfDrawingsInFolder(int index) {
  if (auto folder = folderAtIndex(index)) return int(folder->folderDescriptor().size());
  if (isColoringBook(index)) return int(coloringBook(index).pages().size());
  return int(folderDrawings(index).size());
}

DrawingEntries QuilloraFileManager::folderDescriptor() {
  int open = currentFolderIndex_;
  if (auto folder = folderAtIndex(open)) return folder->folderDescriptor();
  if (isColoringBook(open)) return coloringBook(open).entries();
  DrawingEntries entries = folderDrawings(open);
  for (DrawingEntry& entry : entries) entry.path = thumbnailOf(folderPath(open) + '/' + entry.path);
  return entries;
}

DrawingEntry QuilloraFileManager::fileDescriptorAtIndex(int index) { return folderDescriptor().value(index); }

QString QuilloraFileManager::fileNameAtIndex(int index) {
  if (index == -1) return drawingName(nextDrawingNumber(allFolders()));
  return QFileInfo(packagePath(index)).fileName();
}

QString QuilloraFileManager::URLAtIndex(int index) { return packagePath(index); }
QString QuilloraFileManager::imageNameAtIndex(int index) { return QFileInfo(packagePath(index)).fileName(); }

QVariantMap QuilloraFileManager::propertiesAtPath(const QString& package) {
  if (package.isEmpty()) return {};
  if (!cloudDrive().contains(package)) return readPackageProperties(package);
  const CloudDrawing* const listed = cloudDrive().drawing(package);
  return listed ? listed->properties : QVariantMap();
}

int QuilloraFileManager::numberOfLayersAtPath(const QString& package) {
  return int(propertiesAtPath(package).value("Layers").toList().size());
}

int QuilloraFileManager::numberOfLayersAtIndex(int index) { return numberOfLayersAtPath(packagePath(index)); }
QVariantMap QuilloraFileManager::filePropertiesAtIndex(int index) { return propertiesAtPath(packagePath(index)); }

// --- pictures

QImage QuilloraFileManager::thumbnailAtIndex(int index) {
  QString package = ifOnDevice(packagePath(index));
  return package.isEmpty() ? QImage() : readImageFile(thumbnailOf(packageContents(package)));
}

QImage QuilloraFileManager::imageAtIndex(int index) {
  QString path = ifOnDevice(packagePath(index));  // a package is no picture; an old drawing's file may be one
  return readImageFile(path);
}

int QuilloraFileManager::numberOfThumbnails() {
  int count = 0;
  for (const DrawingEntry& entry : folderDescriptor()) count += hasThumbnail(entry);
  return count;
}

int QuilloraFileManager::convertThumbnailIndex(int index) {
  DrawingEntries entries = folderDescriptor();
  for (int i = 0; i < entries.size(); ++i)
    if (hasThumbnail(entries[i]) && index-- == 0) return i;
  return 0;
}

QImage QuilloraFileManager::imageAtThumbnailIndex(int index) {
  return index >= 0 && index < numberOfThumbnails() ? thumbnailAtIndex(convertThumbnailIndex(index)) : QImage();
}

QImage QuilloraFileManager::attachmentAtIndex(int index) {
  if (index < 0) return drawingHost().screen->currentImage();
  QString package = ifOnDevice(packagePath(index));
  return package.isEmpty() ? QImage() : flattenPackage(package);
}

QImage QuilloraFileManager::attachmentAtIndexPath(int folder, int index) {
  const QString package = ifOnDevice(packagePaths({index}, folder).value(0));
  return package.isEmpty() ? QImage() : flattenPackage(package);
}

QImage QuilloraFileManager::orientedAttachmentAtIndex(int index) {
  QImage image = attachmentAtIndex(index);
  return index < 0 ? image : turnImage(image, fileDescriptorAtIndex(index).orientation);
}

QImage QuilloraFileManager::attachmentAtIndexForLayer(int index, int layer) {
  QString package = ifOnDevice(packagePath(index));
  return package.isEmpty() ? QImage() : layerOfPackage(package, layer);
}

QImage QuilloraFileManager::madeWithDrawingPimmImage() {
  constexpr int kBadgesAcross = 8;
  QImage image = attachmentAtIndex(-1);
  if (image.isNull()) return image;
  const int side = std::min(image.width(), image.height()) / kBadgesAcross;
  QPainter painter(&image);
  QSvgRenderer(app().bundle.path("made-with-drawing-pimm.svg"))
      .render(&painter, QRectF(image.width() - side, image.height() - side, side, side));
  return image;
}

QByteArray QuilloraFileManager::attachmentForEmail() {
  const QImage image = madeWithDrawingPimmImage();
  return encodePng(image.size(), bytesOf(image));
}

void QuilloraFileManager::exportFromTarget(Done done) {
  const QByteArray png = attachmentForEmail();
  if (png.isEmpty()) return refuse(done);
  saveToAlbum("Quillora", "Quillora.png", png, [done](std::optional<Error> error, const QString&) {
    if (done) done(!error);
  });
}

// --- changes. Indexes become paths before anything waits.

void QuilloraFileManager::deleteAtIndices(const std::vector<int>& indices, int folder, Done done) {
  deletePackages(packagePaths(indices, folder), folder != -1, std::move(done));
}

void QuilloraFileManager::deletePackages(const QStringList& packages, bool toTrash, Done done) {
  if (packages.isEmpty()) {
    if (done) done(true);
    return;
  }
  operations_->take([=, this](std::function<void()> ended) {
    auto open = isOpen(packages) ? QuilloraDocument::currentDocument() : nullptr;
    auto finish = [=, this, self = shared_from_this()](bool all) {
      folderChanged(QFileInfo(packages[0]).path());
      if (toTrash) folderChanged(pathForTrashDirectory());
      if (open) startNewInsteadOf(open);
      ended();
      if (!all) tell("Some drawings couldn't be deleted. They are still in their folder.");
      if (done) done(all);
    };
    const bool inCloud = cloudDrive().contains(packages[0]);
    if (toTrash && !pathForTrashDirectory().isEmpty()) {
      // The Trash is this device's: what was deleted here can be got back here, also without the cloud.
      if (inCloud && !QDir().mkpath(pathForTrashDirectory())) return finish(false);
      if (inCloud) return transferPackages(packages, pathForTrashDirectory(), false, finish);
      auto move = [=, this](bool) {
        bool all = true;
        for (const QString& package : packages) all = moveToTrash(package, pathForTrashDirectory()) && all;
        finish(all);
      };
      return open ? drawing_->saveChanges(move) : move(true);  // the Trash gets the last strokes, too
    }
    if (open) QuilloraDocument::setCurrentDocument({});  // or a later save would bring it back
    if (inCloud) return deleteInCloud(packages, finish);
    auto all = std::make_shared<bool>(true);
    loop().work(
        Priority::Normal,
        [packages, all] {
          for (const QString& package : packages) *all = app().files.remove(package) && *all;
        },
        [finish, all] { finish(*all); });
  });
}

void QuilloraFileManager::emptyTrashFolder(Done done) {
  std::vector<int> all(size_t(numberOfDrawingsInFolder(-1)));
  for (size_t i = 0; i < all.size(); ++i) all[i] = int(i);
  deleteAtIndices(all, -1, std::move(done));
}

void QuilloraFileManager::copyElementAtIndex(int index, int, Done done) {
  QString package = packagePath(index);
  if (package.isEmpty()) return refuse(done);
  // The copy has its original's creation date, so it stands right behind it.
  operations_->take([=, this](std::function<void()> ended) {
    auto finish = [=, this, self = shared_from_this()](bool copied) {
      folderChanged(QFileInfo(package).path());
      ended();
      if (!copied) tell("The drawing couldn't be copied.");
      if (done) done(copied);
    };
    if (cloudDrive().contains(package)) return transferPackages({package}, QFileInfo(package).path(), true, finish);
    auto copy = [=, this](bool saved) {
      QString target = drawing_->freePackage(QFileInfo(package).path());
      auto copied = std::make_shared<bool>(false);
      loop().work(
          Priority::Normal, [=] { *copied = saved && app().files.copy(package, target); },
          [finish, copied] { finish(*copied); });
    };
    if (isOpen({package}))
      drawing_->saveChanges(copy);
    else
      copy(true);
  });
}

void QuilloraFileManager::rotateElementAtIndex(int index, Orientation orientation) {
  QString package = packagePath(index);
  if (package.isEmpty()) return;
  operations_->take([=, this](std::function<void()> ended) {
    // A canvas that is behind its package must stay so, or its next save would replace the other's work.
    const bool isShown = isOpen({package}) && !QuilloraDocument::currentDocument()->wasChangedElsewhere();
    auto finish = [=, this](bool turned) {
      if (turned && !cloudDrive().contains(package))
        loop().work(Priority::Low, [package] { publishDesktopThumbnail(package); });
      if (turned && isShown && isOpen({package})) QuilloraDocument::currentDocument()->wasTurned(orientation);
      ended();
      if (!turned) tell("Some of your files were not updated");
    };
    const auto folder = folders_.folderAt(QFileInfo(package).path());
    if (!folder) return finish(false);
    if (!cloudDrive().contains(package))
      return finish(folder->rotateDrawing(QFileInfo(package).fileName(), orientation));
    turnInCloud(package, {{"Orientation", int(orientation)}}, [folder, finish](bool turned) {
      folder->forceRefresh();
      finish(turned);
    });
  });
}

void QuilloraFileManager::moveElementAtIndex(int, int) {}  // a folder's order is its sort order

void QuilloraFileManager::moveDrawingsAtIndices(const std::vector<int>& indices, int folder) {
  if (!isFolderAtIndexDrawingsFolder(folder) || isActivitiesFolder(folder) || folder == currentFolderIndex_) return;
  QStringList packages = packagePaths(indices, currentFolderIndex_);
  QString target = folderPath(folder);
  if (packages.isEmpty()) return;
  operations_->take([=, this](std::function<void()> ended) {
    auto finish = [=, this](bool all) {
      folderChanged(QFileInfo(packages[0]).path());
      folderChanged(target);
      ended();
      if (!all) tell("Some drawings couldn't be moved. They are still in their folder.");
    };
    if (cloudDrive().contains(target) || cloudDrive().contains(packages[0]))
      return transferPackages(packages, target, false, finish);
    bool all = true;
    for (const QString& package : packages) {
      QString place = target + '/' + QFileInfo(package).fileName();
      if (QFileInfo::exists(place)) place = drawing_->freePackage(target);  // numbers repeat between folders
      all = app().files.move(package, place) && all;
    }
    finish(all);
  });
}
