// The drawing store: between its indexes and the classes of document/cloud, which take paths.

#include <QFileInfo>

#include "document/cloud/any_drive.h"
#include "document/cloud/cloud_drive.h"
#include "document/cloud/cloud_folders.h"
#include "document/folders/folder_names.h"
#include "document/store/quillora_file_manager.h"
#include "services/app.h"

namespace {
constexpr double kLongestFirstLook = 3;  // seconds; then a new drawing starts on this device

QString folderOf(const QString& path) { return QFileInfo(path).path(); }
}  // namespace

void QuilloraFileManager::followCloud() {
  cloud_ = make<CloudFolders>(operations_,
                              CloudFolders::Store{.saveChanges = [this](Done done) { drawing_->saveChanges(done); },
                                                  .reload = [this] { reload(); },
                                                  .keepOpenDrawing = [this] { drawing_->leaveCloud(); },
                                                  .openDrawing =
                                                      [] {
                                                        const auto open = QuilloraDocument::currentDocument();
                                                        return open ? open->fileURL() : QString();
                                                      },
                                                  .drawingMoved = OpenDrawing::follow});
  cloudDrive().looked.connect(this, "cloud", [this](const CloudListing& before) { cloudDidChange(before); });
  if (!isICloudSyncOn()) return;
  // The last drawing may lie there.
  operations_->take([this](std::function<void()> ended) {
    const auto goOn = [ended = std::make_shared<std::function<void()>>(ended)] {
      if (*ended) std::exchange(*ended, {})();
    };
    loop().after(kLongestFirstLook, this, "first look", goOn);
    cloudDrive().look([self = Weak<QuilloraFileManager>(this), goOn] {
      if (!self) return;
      self->cloud_->removeEmptyLocalFolders();
      self->reload();
      goOn();
    });
  });
}

void QuilloraFileManager::cloudDidChange(const CloudListing& before) {
  reload();
  for (const auto& [path, now] : cloudDrive().listing().folders.asKeyValueRange()) {
    if (folders_.indexOf(path) < 0) continue;
    const CloudFolder was = before.folders.value(path);
    if (was.stamp() != now.stamp()) folderChanged(path);
    if (was.coverStamp != now.coverStamp) app().notices.post({kFolderVisualDidChangeNotification, path});
    if (was.isHidden != now.isHidden) app().notices.post({kCloudStateNotification, path});
  }
  loop().after(0, this, "sweep", [this] { cloud_->sweep(); });
}

bool QuilloraFileManager::isICloudSyncOn() const { return cloudDrive().isICloudSyncOn(); }
QString QuilloraFileManager::ubiquitousDocumentsPath() { return cloudDrive().ubiquitousDocumentsPath(); }

QString QuilloraFileManager::documentsPathForFolder(int folder) const {
  return isFolderUbiquitous(folder) ? ubiquitousDocumentsPath() : documentsPath();
}

bool QuilloraFileManager::isFolderUbiquitous(int folder) const {
  return isFolderAtIndexDrawingsFolder(folder) && cloud_->isFolderUbiquitous(folderPath(folder));
}

bool QuilloraFileManager::hasFolderConflicts(int folder) const {
  const CloudFolder* const known = cloudDrive().folder(folderPath(folder));
  return known && known->hasConflict;
}

bool QuilloraFileManager::isDrawingUbiquitous(int index) {
  const CloudDrawing* const drawing = cloudDrive().drawing(packagePath(index));
  return drawing && !drawing->head.isWhole;
}

bool QuilloraFileManager::setFolderUbiquitous(int folder, bool ubiquitous, CloudProgress progress) {
  return folderKind(folder) == FolderKind::User &&
         cloud_->setFolderUbiquitous(folderPath(folder), ubiquitous, std::move(progress));
}

void QuilloraFileManager::inFolder(const QString& folder, std::function<bool()> job, Done then) {
  if (!cloudDrive().contains(folder)) return then(job());
  const int task = app().beginBackgroundTask();
  cloudDrive().change(std::move(job), [self = shared_from_this(), task, then](bool worked) {
    app().endBackgroundTask(task);
    then(worked);
  });
}

// In an operation that has its turn. A drawing keeps its name if that is free.
void QuilloraFileManager::transferPackages(const QStringList& packages, const QString& target, bool keepOriginals,
                                           Done then) {
  QList<CloudTransfer> transfers;
  qint64 number = nextDrawingNumber(allFolders());
  for (const QString& package : packages) {
    QString place = target + '/' + QFileInfo(package).fileName();
    if (existsOnAnyDrive(place)) place = target + '/' + drawingName(number++);
    transfers << CloudTransfer{package, place, cloudDrive().contains(target), keepOriginals};
  }
  drawing_->saveChanges([=, this](bool saved) {
    if (!saved) return then(false);
    const auto job = [transfers] {
      QList<Transferred> done;
      for (const CloudTransfer& transfer : transfers)
        if (const auto drawing = transferDrawing(transfer)) done << *drawing;
      return done;
    };
    cloudDrive().change(job, [=, self = shared_from_this()](const QList<Transferred>& done) {
      if (!keepOriginals) std::ranges::for_each(done, OpenDrawing::follow);
      then(done.size() == transfers.size());
    });
  });
}

// For good, where there is no Trash.
void QuilloraFileManager::deleteInCloud(const QStringList& packages, Done then) {
  const auto job = [packages] {
    return std::ranges::count_if(packages, [](const QString& package) {
             const PackageVersions versions = readVersions(package);
             return !versions.whole() || !retireVersion(package, versions.whole()->lineage);
           }) == 0;
  };
  inFolder(folderOf(packages[0]), job, std::move(then));
}

void QuilloraFileManager::turnInCloud(const QString& package, const QVariantMap& properties, Done then) {
  cloudDrive().change([=] { return changeInCloud(package, properties); },
                      [then, self = shared_from_this()](const std::optional<Transferred>& turned) {
                        if (turned) OpenDrawing::follow(*turned);
                        then(turned.has_value());
                      });
}

void QuilloraFileManager::movePath(const QString& from, const QString& to, PathDone done) {
  const Error failure{"URL", -3005, "Cannot move file"};
  if (from.isEmpty() || to.isEmpty()) return done(failure);
  operations_->take([=, this](std::function<void()> ended) {
    const auto finish = [=, this](bool moved) {
      for (const QString& path : {from, to}) folderChanged(folderOf(path));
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
        [finish, self = shared_from_this()](const std::optional<Transferred>& moved) {
          if (moved) OpenDrawing::follow(*moved);
          finish(moved.has_value());
        });
  });
}

void QuilloraFileManager::deletePath(const QString& package, PathDone done) {
  const Error failure{"URL", -3004, "Cannot remove file"};
  if (package.isEmpty()) return done(failure);
  deletePackages({package}, false, [=](bool deleted) { done(deleted ? std::nullopt : std::optional(failure)); });
}
