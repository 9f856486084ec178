#include "document/store/store_drawings.h"

#include <QDir>
#include <QFileInfo>
#include <QPainter>
#include <QSvgRenderer>

#include "document/cloud/any_drive.h"
#include "document/cloud/cloud_drive.h"
#include "document/cloud/cloud_folders.h"
#include "document/cloud/cloud_transfer.h"
#include "document/cloud/origins.h"
#include "document/drawing/current_paper.h"
#include "document/drawing_host.h"
#include "document/engine_images.h"
#include "document/folders/folder_names.h"
#include "document/folders/folder_scan.h"
#include "document/package/desktop_thumbnail.h"
#include "document/package/flatten.h"
#include "document/package/package_entries.h"
#include "services/app.h"
#include "services/desktop/photo_library.h"
#include "services/regular_file.h"

namespace {

const char* const kNotCopied = "The drawing couldn't be copied.";

QString folderOf(const QString& package) { return QFileInfo(package).path(); }
QString thumbnailOf(const QString& package) { return package + "/QuickLook/Thumbnail.png"; }

QString ifOnDevice(const QString& path) { return cloudDrive().contains(path) ? QString() : path; }

bool hasThumbnail(const DrawingEntry& entry) {
  return entry.ubiquitousUrl.isEmpty() ? QFileInfo::exists(entry.path) : !entry.isWaiting;
}

bool isOpen(const QStringList& packages) {
  auto document = QuilloraDocument::currentDocument();
  return document && packages.contains(document->fileURL()) && document->isIn(document->fileURL());
}

// Numbers repeat between folders: a drawing that lies in the Trash already stays there, too.
bool moveToTrash(const QString& package, const QString& trash) {
  QString place = trash + '/' + QFileInfo(package).fileName();
  if (QFileInfo::exists(place)) place = trash + '/' + drawingName(nextDrawingNumber({trash}));
  return QDir().mkpath(trash) && app().files.move(package, place);
}

// Whole or not at all: what is in a folder that may not be changed would be left under a hidden name.
bool canBeRemoved(const QFileInfo& file) {
  if (!file.isDir() || file.isSymLink()) return true;
  return file.isReadable() && file.isWritable() && file.isExecutable() &&
         std::ranges::all_of(QDir(file.filePath()).entryInfoList(QDir::Dirs | QDir::Hidden | QDir::NoDotAndDotDot),
                             canBeRemoved);
}

// For good, but only what the user has seen: another device may have painted on since. On the drive's worker.
bool deleteInCloud(const QMap<QString, Version>& seen) {
  bool all = true;
  for (const auto& [package, version] : seen.asKeyValueRange()) {
    const bool isDeleted = version.isWhole && retireVersion(package, version.lineage);
    all = isDeleted && readVersions(package).isEmpty() && all;
  }
  return all;
}

}  // namespace

// --- lists

QString StoreDrawings::URLAtIndex(int index) {
  DrawingEntries entries = folders_.currentFolderDrawings();
  bool known = index >= 0 && index < entries.size();
  return known ? folders_.currentFolderPath() + '/' + entries[index].path : QString();
}

QStringList StoreDrawings::packagePaths(const std::vector<int>& indices, int folder) {
  DrawingEntries entries = folders_.folderDrawings(folder);
  QStringList paths;
  for (int index : indices)
    if (index >= 0 && index < entries.size()) paths.append(folders_.folderPath(folder) + '/' + entries[index].path);
  return paths;
}

int StoreDrawings::numberOfDrawingsInFolder(int index) {
  if (auto folder = folders_.folderAtIndex(index)) return int(folder->folderDescriptor().size());
  if (folders_.isColoringBook(index)) return int(folders_.coloringBook(index).pages().size());
  return int(folders_.folderDrawings(index).size());
}

DrawingEntries StoreDrawings::folderDescriptor() {
  int open = folders_.currentFolderIndex();
  if (auto folder = folders_.folderAtIndex(open)) return folder->folderDescriptor();
  if (folders_.isColoringBook(open)) return folders_.coloringBook(open).entries();
  DrawingEntries entries = folders_.folderDrawings(open);
  for (DrawingEntry& entry : entries) entry.path = thumbnailOf(folders_.folderPath(open) + '/' + entry.path);
  return entries;
}

QString StoreDrawings::fileNameAtIndex(int index) {
  if (index == -1) return drawingName(nextDrawingNumber(folders_.allFolders()));
  return QFileInfo(URLAtIndex(index)).fileName();
}

QString StoreDrawings::imageNameAtIndex(int index) { return QFileInfo(URLAtIndex(index)).fileName(); }

QVariantMap StoreDrawings::propertiesAtPath(const QString& package) {
  if (package.isEmpty()) return {};
  if (!cloudDrive().contains(package)) return readPackageProperties(package);
  const CloudDrawing* const listed = cloudDrive().drawing(package);
  return listed ? listed->properties : QVariantMap();
}

int StoreDrawings::numberOfLayersAtPath(const QString& package) {
  return int(propertiesAtPath(package).value("Layers").toList().size());
}

bool StoreDrawings::isDrawingUbiquitous(int index) {
  const CloudDrawing* const drawing = cloudDrive().drawing(URLAtIndex(index));
  return drawing && !drawing->head.isWhole;
}

// --- pictures

QImage StoreDrawings::thumbnailAtIndex(int index) {
  QString package = ifOnDevice(URLAtIndex(index));
  return package.isEmpty() ? QImage() : readImageFile(thumbnailOf(packageContents(package)));
}

QImage StoreDrawings::imageAtIndex(int index) {
  QString path = ifOnDevice(URLAtIndex(index));  // a package is no picture; an old drawing's file may be one
  return readImageFile(path);
}

int StoreDrawings::numberOfThumbnails() {
  int count = 0;
  for (const DrawingEntry& entry : folderDescriptor()) count += hasThumbnail(entry);
  return count;
}

int StoreDrawings::convertThumbnailIndex(int index) {
  DrawingEntries entries = folderDescriptor();
  for (int i = 0; i < entries.size(); ++i)
    if (hasThumbnail(entries[i]) && index-- == 0) return i;
  return 0;
}

QImage StoreDrawings::imageAtThumbnailIndex(int index) {
  return index >= 0 && index < numberOfThumbnails() ? thumbnailAtIndex(convertThumbnailIndex(index)) : QImage();
}

QImage StoreDrawings::attachmentAtIndex(int index) {
  if (index < 0) return smallCanvasImage();
  QString package = ifOnDevice(URLAtIndex(index));
  return package.isEmpty() ? QImage() : flattenPackage(package);
}

QImage StoreDrawings::attachmentAtIndexPath(int folder, int index) {
  const QString package = ifOnDevice(packagePaths({index}, folder).value(0));
  return package.isEmpty() ? QImage() : flattenPackage(package);
}

QImage StoreDrawings::orientedAttachmentAtIndex(int index) {
  QImage image = attachmentAtIndex(index);
  return index < 0 ? image : turnImage(image, fileDescriptorAtIndex(index).orientation);
}

QImage StoreDrawings::attachmentAtIndexForLayer(int index, int layer) {
  QString package = ifOnDevice(URLAtIndex(index));
  return package.isEmpty() ? QImage() : layerOfPackage(package, layer);
}

QImage StoreDrawings::madeWithDrawingPimmImage() {
  constexpr int kBadgesAcross = 8;
  QImage image = attachmentAtIndex(-1);
  if (image.isNull()) return image;
  const int side = std::min(image.width(), image.height()) / kBadgesAcross;
  QPainter painter(&image);
  QSvgRenderer(app().bundle.path("made-with-drawing-pimm.svg"))
      .render(&painter, QRectF(image.width() - side, image.height() - side, side, side));
  return image;
}

QByteArray StoreDrawings::attachmentForEmail() {
  const QImage image = madeWithDrawingPimmImage();
  return encodePng(image.size(), bytesOf(image));
}

void StoreDrawings::exportFromTarget(Done done) {
  const QByteArray png = attachmentForEmail();
  if (png.isEmpty()) return refuse(done);
  saveToAlbum("Quillora", "Quillora.png", png, [done](std::optional<Error> error, const QString&) {
    if (done) done(!error);
  });
}

// --- changes. Indexes become paths before anything waits.

void StoreDrawings::deleteAtIndices(const std::vector<int>& indices, int folder, Done done) {
  deletePackages(packagePaths(indices, folder), folder != -1, std::move(done));
}

void StoreDrawings::deletePackages(const QStringList& packages, bool toTrash, Done done) {
  if (packages.isEmpty()) {
    if (done) done(true);
    return;
  }
  const auto cloud = CloudFolders::current();
  const bool movesFirst = cloud && cloud->isOnItsWay(folderOf(packages[0]));
  const auto isGone = [movesFirst](const QString& package) {  // another program may have been quicker
    return !movesFirst && !QFileInfo::exists(package);
  };
  operations_.take([=, this](std::function<void()> ended) {
    auto open = isOpen(packages) ? QuilloraDocument::currentDocument() : nullptr;
    const QString trash = toTrash ? folders_.folderPath(-1) : QString();
    auto finish = [=, this](bool all) {
      if (open && (folderOf(open->fileURL()) == trash || !existsOnAnyDrive(open->fileURL())))
        startNewInsteadOf(open);
      else if (open)
        QuilloraDocument::setCurrentDocument(open);  // it couldn't be deleted, and stays on the canvas
      folders_.folderChanged(folderOf(packages[0]));
      if (toTrash) folders_.folderChanged(trash);
      ended();
      if (!all) tell({.text = "Some drawings couldn't be deleted. They are still in their folder."});
      if (done) done(all);
    };
    const bool inCloud = cloudDrive().contains(packages[0]);
    if (!trash.isEmpty()) {
      // The Trash is this device's: what was deleted here can be got back here, also without the cloud.
      if (inCloud && !QDir().mkpath(trash)) return finish(false);
      if (inCloud) return transferPackages(packages, trash, false, finish);
      auto move = [=](bool) {
        bool all = true;
        for (const QString& package : packages) all = (isGone(package) || moveToTrash(package, trash)) && all;
        finish(all);
      };
      return open ? operations_.drawing->saveChanges(move) : move(true);  // the Trash gets the last strokes, too
    }
    if (open) QuilloraDocument::setCurrentDocument({});  // or a later save would bring it back
    if (inCloud) {
      QMap<QString, Version> seen;
      for (const QString& package : packages) {
        const CloudDrawing* const drawing = cloudDrive().drawing(package);
        seen.insert(package, drawing ? drawing->head : Version());
      }
      return operations_.inFolder(
          folderOf(packages[0]), [seen] { return deleteInCloud(seen); }, finish);
    }
    auto all = std::make_shared<bool>(true);
    loop().work(
        Priority::Normal,
        [packages, isGone, all] {
          for (const QString& package : packages)
            *all = (isGone(package) || (canBeRemoved(QFileInfo(package)) && app().files.remove(package))) && *all;
        },
        [finish, all] { finish(*all); });
  });
}

void StoreDrawings::emptyTrashFolder(Done done) {
  std::vector<int> all(size_t(numberOfDrawingsInFolder(-1)));
  for (size_t i = 0; i < all.size(); ++i) all[i] = int(i);
  deleteAtIndices(all, -1, std::move(done));
}

void StoreDrawings::deleteFolderAtIndex(int index, Done done) {
  bool mayGo = folders_.isFolderAtIndexDrawingsFolder(index) && !folders_.isActivitiesFolder(index);
  if (!mayGo) return refuse(done);
  QString path = folders_.folderPath(index);
  QStringList packages;
  for (const QString& name : namesOnAnyDrive(path))
    if (isDrawingPackage(name) && (cloudDrive().contains(path) || !isLeftover(path + '/' + name)))
      packages.append(path + '/' + name);
  deletePackages(packages, true, [this, path, done](bool) {
    operations_.take([this, path, done](std::function<void()> ended) {
      const auto remove = [path, inCloud = cloudDrive().contains(path)] {
        return inCloud ? removeEmptyCloudFolder(path) : !holdsDrawings(path) && removeEmptyFolder(path);
      };
      operations_.inFolder(path, remove, [this, ended, done](bool removed) {
        folders_.reload();
        ended();
        if (!removed) tell({.text = "The folder wasn't deleted, because there are still drawings in it."});
        if (done) done(removed);
      });
    });
  });
}

void StoreDrawings::copyElementAtIndex(int index, int, Done done) {
  QString package = URLAtIndex(index);
  if (package.isEmpty()) {
    tell({.text = kNotCopied});
    return refuse(done);
  }
  // The copy has its original's creation date, so it stands right behind it.
  operations_.take([=, this](std::function<void()> ended) {
    auto finish = [=, this](bool copied) {
      folders_.folderChanged(folderOf(package));
      ended();
      if (!copied) tell({.text = kNotCopied});
      if (done) done(copied);
    };
    if (cloudDrive().contains(package)) return transferPackages({package}, folderOf(package), true, finish);
    auto copy = [=, this](bool saved) {
      QString target = operations_.drawing->freePackage(folderOf(package));
      auto copied = std::make_shared<bool>(false);
      loop().work(
          Priority::Normal, [=] { *copied = saved && app().files.copy(package, target); },
          [finish, copied] { finish(*copied); });
    };
    if (isOpen({package}))
      operations_.drawing->saveChanges(copy);
    else
      copy(true);
  });
}

void StoreDrawings::rotateElementAtIndex(int index, Orientation orientation) {
  QString package = URLAtIndex(index);
  if (package.isEmpty()) return;
  operations_.take([=, this](std::function<void()> ended) {
    // A canvas that is behind its package must stay so, or its next save would replace the other's work.
    const bool isShown = isOpen({package}) && !QuilloraDocument::currentDocument()->wasChangedElsewhere();
    auto finish = [=](bool turned) {
      if (turned && !cloudDrive().contains(package))
        loop().work(Priority::Low, [package] { publishDesktopThumbnail(package); });
      if (turned && isShown && isOpen({package})) QuilloraDocument::currentDocument()->wasTurned(orientation);
      ended();
      if (!turned) tell({.text = "Some of your files were not updated"});
    };
    const auto folder = folders_.folderAt(folderOf(package));
    if (!folder) return finish(false);
    if (!cloudDrive().contains(package)) {
      const QByteArray before = keyOfPackage(package);
      const bool turned = folder->rotateDrawing(QFileInfo(package).fileName(), orientation);
      if (turned) keepOrigin(before, package, true);
      return finish(turned);
    }
    cloudDrive().change(
        [=] {
          return changeInCloud(package, {{"Orientation", int(orientation)}});
        },
        [folder, finish](const std::optional<Transferred>& turned) {
          if (turned) OpenDrawing::follow(*turned);
          folder->forceRefresh();
          finish(turned.has_value());
        });
  });
}

void StoreDrawings::moveDrawingsAtIndices(const std::vector<int>& indices, int folder) {
  if (!folders_.isFolderAtIndexDrawingsFolder(folder) || folders_.isActivitiesFolder(folder) ||
      folder == folders_.currentFolderIndex())
    return;
  QStringList packages = packagePaths(indices, folders_.currentFolderIndex());
  QString target = folders_.folderPath(folder);
  if (packages.isEmpty()) return;
  operations_.take([=, this](std::function<void()> ended) {
    auto finish = [=, this](bool all) {
      folders_.folderChanged(folderOf(packages[0]));
      folders_.folderChanged(target);
      ended();
      if (!all) tell({.text = "Some drawings couldn't be moved. They are still in their folder."});
    };
    if (cloudDrive().contains(target) || cloudDrive().contains(packages[0]))
      return transferPackages(packages, target, false, finish);
    bool all = true;
    for (const QString& package : packages) {
      QString place = target + '/' + QFileInfo(package).fileName();
      if (QFileInfo::exists(place)) place = operations_.drawing->freePackage(target);  // numbers repeat between folders
      all = app().files.move(package, place) && all;
    }
    finish(all);
  });
}

// In an operation that has its turn. A drawing keeps its name if that is free.
void StoreDrawings::transferPackages(const QStringList& packages, const QString& target, bool keepOriginals,
                                     Done then) {
  QList<CloudTransfer> transfers;
  qint64 number = nextDrawingNumber(folders_.allFolders());
  for (const QString& package : packages) {
    QString place = target + '/' + QFileInfo(package).fileName();
    if (existsOnAnyDrive(place)) place = target + '/' + drawingName(number++);
    transfers << CloudTransfer{package, place, cloudDrive().contains(target), keepOriginals};
  }
  // The drawing on the canvas goes last: until then it is saved where it was.
  const auto open = isOpen(packages) ? QuilloraDocument::currentDocument() : nullptr;
  if (open) std::ranges::stable_partition(transfers, [&](auto& each) { return each.from != open->fileURL(); });
  operations_.drawing->saveChanges([=, this, count = transfers.size()](bool saved) {
    if (!saved) return then(false);
    transferNext(transfers, open, {}, [=](const QList<Transferred>& done) {
      if (!keepOriginals) std::ranges::for_each(done, OpenDrawing::follow);
      then(done.size() == count);
    });
  });
}

void StoreDrawings::transferNext(QList<CloudTransfer> left, const Ref<QuilloraDocument>& open, QList<Transferred> done,
                                 std::function<void(const QList<Transferred>&)> then) {
  if (left.isEmpty()) return cloudDrive().look([=] { then(done); });
  CloudTransfer next = left.takeFirst();
  if (open && left.isEmpty()) next.from = open->fileURL();  // a save that met another device's lies beside it now
  cloudDrive().changePart([next] { return transferDrawing(next); },
                          [=, this](const std::optional<Transferred>& drawing) {
                            const auto all = drawing ? done + QList{*drawing} : done;
                            const auto goOn = [=, this] { transferNext(left, open, all, then); };
                            left.isEmpty() ? goOn() : operations_.drawing->saveIfAsked(goOn);
                          });
}

void StoreDrawings::movePath(const QString& from, const QString& to, PathDone done) {
  const Error failure{"URL", -3005, "Cannot move file"};
  if (from.isEmpty() || to.isEmpty()) return done(failure);
  operations_.take([=, this](std::function<void()> ended) {
    const auto finish = [=, this](bool moved) {
      for (const QString& path : {from, to}) folders_.folderChanged(folderOf(path));
      ended();
      done(moved ? std::nullopt : std::optional(failure));
    };
    if (existsOnAnyDrive(to)) return finish(false);
    const bool intoCloud = cloudDrive().contains(to);
    if (!intoCloud && !cloudDrive().contains(from)) return finish(app().files.move(from, to));
    cloudDrive().change(
        [=] {
          return transferDrawing({from, to, intoCloud});
        },
        [finish](const std::optional<Transferred>& moved) {
          if (moved) OpenDrawing::follow(*moved);
          finish(moved.has_value());
        });
  });
}

void StoreDrawings::deletePath(const QString& package, PathDone done) {
  const Error failure{"URL", -3004, "Cannot remove file"};
  if (package.isEmpty()) return done(failure);
  deletePackages({package}, false, [=](bool deleted) { done(deleted ? std::nullopt : std::optional(failure)); });
}

// --- the canvas

void StoreDrawings::startNewInsteadOf(const Ref<QuilloraDocument>& gone) {
  operations_.drawing->startNewInsteadOf(gone, newDrawingSize(false));
}

QSizeF StoreDrawings::newDrawingSize(bool keepCanvasSize) {
  if (keepCanvasSize || app().device.isPhone()) return usualCanvasSize();
  QSizeF size = CurrentPaper::shared().paperSize();
  return size.width() < size.height() ? size.transposed() : size;
}
