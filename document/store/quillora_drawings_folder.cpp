#include "document/store/quillora_drawings_folder.h"

#include <QFileInfo>
#include <QLoggingCategory>
#include <algorithm>

#include "document/cloud/cloud_drive.h"
#include "document/cloud/cloud_folders.h"
#include "document/folders/folder_names.h"
#include "document/package/package.h"
#include "document/package/package_entries.h"
#include "document/store/package_orientation.h"
#include "services/app.h"

namespace {

Q_LOGGING_CATEGORY(log, "quillora.folders", QtInfoMsg)

const char* const kSortingKey = "QuilloraDrawingsFolderSortingOrder";
constexpr double kUntilNextLook = 2;   // seconds
constexpr double kUntilNextTry = 0.2;  // for a cover

struct Presenting {
  bool on = true;
  Signal<> changed;
  void set(bool now) {
    if (std::exchange(on, now) != now) changed();
  }
};
Presenting& presenting() { return app().shared<Presenting>(); }

CloudFolder listed(const QString& folder) { return cloudDrive().listing().folders.value(folder); }

QList<Files::Entry> packagesIn(const QString& folder) {
  QList<Files::Entry> packages = app().files.list(folder);
  packages.removeIf(
      [](const Files::Entry& e) { return !e.isDirectory || e.name.startsWith('.') || !isDrawingPackage(e.name); });
  return packages;
}

}  // namespace

QuilloraDrawingsFolder::QuilloraDrawingsFolder(const QVariantMap& dictionary) : QuilloraFolder(dictionary) {
  setFolderPath(dictionary.value("key").toString());
  QVariantMap chosen = app().defaults.value(kSortingKey).toMap();
  sortingValue_ = chosen.value(getFolderKey(), app().device.isPhone() ? 1 : 0).toInt();
  presenting().changed.connect(this, "watch", [this] {
    watch();
    if (presenting().on) directoryDidChange(watcher_.get());
  });
}

void QuilloraDrawingsFolder::stopPresentingFolders() { presenting().set(false); }
void QuilloraDrawingsFolder::startPresentingFolder() { presenting().set(true); }

void QuilloraDrawingsFolder::watch() {
  watcher_ = presenting().on && !isUbiquitous() ? DirectoryWatcher::watchFolderWithPath(folderPath_, this) : nullptr;
}

void QuilloraDrawingsFolder::setFolderPath(const QString& path) {
  if (path == folderPath_) return;
  const bool isRenamed = !std::exchange(folderPath_, path).isEmpty();
  if (isRenamed) storeSortingValue();  // it is kept by the folder's name
  entries_.reset();
  watch();
  if (!isUbiquitous()) coverStamp_ = cover().stamp();
}

QString QuilloraDrawingsFolder::folderTitle() const { return titleOfFolderName(QFileInfo(folderPath_).fileName()); }

QString QuilloraDrawingsFolder::folderPrefix() const {
  QString owner = ownerOfFolderName(QFileInfo(folderPath_).fileName());
  return owner.startsWith('.') ? owner.mid(1) : owner;
}

bool QuilloraDrawingsFolder::isFolderProprietary() const { return cloudDrive().isOwnFolder(folderPath_); }
bool QuilloraDrawingsFolder::isUbiquitous() const { return cloudDrive().contains(folderPath_); }

bool QuilloraDrawingsFolder::isHidden() const {
  return isUbiquitous() ? listed(folderPath_).isHidden : QFileInfo::exists(folderPath_ + "/.hidden");
}

CoverFile QuilloraDrawingsFolder::cover() const {
  return isUbiquitous() ? CoverFile(folderPath_, listed(folderPath_).coverName) : CoverFile(folderPath_);
}

QList<Files::Entry> QuilloraDrawingsFolder::packages() const {
  if (!isUbiquitous()) return packagesIn(folderPath_);
  QList<Files::Entry> packages;
  const CloudFolder folder = listed(folderPath_);
  for (const auto& [name, drawing] : folder.drawings.asKeyValueRange())
    packages << Files::Entry{folderPath_ + '/' + name, name, true, drawing.head.lineage.created, drawing.head.modified};
  return packages;
}

void QuilloraDrawingsFolder::forceRefresh() {
  entries_.reset();
  if (!watcher_ || !watcher_->isWatching()) watch();  // the Trash is made when needed; a backup may have been put back
}

QuilloraDrawingsFolder::Known QuilloraDrawingsFolder::Known::read(const Files::Entry& package, const Known& before) {
  QFileInfo properties(package.path + "/Properties.plist");
  if (!properties.exists()) properties.setFile(packageContents(package.path) + "/Properties.plist");
  const QByteArray stamp = QByteArray::number(package.modified.toMSecsSinceEpoch()) + ' ' +
                           QByteArray::number(properties.lastModified().toMSecsSinceEpoch()) + ' ' +
                           QByteArray::number(properties.size());
  if (!properties.exists() && isLeftover(package.path)) return {};
  return before.stamp == stamp ? before : Known{stamp, readDrawingEntry(package.path)};
}

void QuilloraDrawingsFolder::readAhead() {
  if (entries_ || !known_.isEmpty() || isUbiquitous()) return;
  auto known = std::make_shared<QHash<QString, Known>>();
  loop().work(
      Priority::Low,
      [known, folder = folderPath_] {
        for (const Files::Entry& package : packagesIn(folder)) known->insert(package.name, Known::read(package, {}));
      },
      [self = Weak<QuilloraDrawingsFolder>(this), known] {
        if (self && self->known_.isEmpty()) self->known_ = std::move(*known);
      });
}

DrawingEntries QuilloraDrawingsFolder::getFolderDescriptor() {
  if (entries_) return *entries_;
  QList<Files::Entry> packages = this->packages();
  std::sort(packages.begin(), packages.end(), [this](const Files::Entry& a, const Files::Entry& b) {
    const QDateTime &dateA = sortingValue_ ? a.modified : a.created, &dateB = sortingValue_ ? b.modified : b.created;
    if (dateA != dateB) return dateA < dateB;
    auto numberA = drawingNumber(a.name), numberB = drawingNumber(b.name);  // copies have their original's date
    return numberA != numberB ? numberA < numberB : a.name < b.name;
  });

  QHash<QString, Known> known;
  entries_.emplace();
  bool arriving = false;
  for (const Files::Entry& package : packages) {
    if (const CloudDrawing* inCloud = cloudDrive().drawing(package.path)) {
      entries_->append(inCloud->entry);
      continue;
    }
    arriving = arriving || isBeingCopied(package.path, package.modified);  // nothing tells when its other files follow
    const Known now = Known::read(package, known_.value(package.name));
    known.insert(package.name, now);
    if (!now.entry.path.isEmpty() && (!predicate_ || predicate_(now.entry))) entries_->append(now.entry);
  }
  known_ = std::move(known);
  if (arriving) loop().after(kUntilNextLook, this, "arriving", [this] { directoryDidChange(nullptr); });
  return *entries_;
}

void QuilloraDrawingsFolder::refreshContentWithCompletion(const std::function<void(bool)>& done) {
  forceRefresh();
  if (done) done(true);
}

void QuilloraDrawingsFolder::setPredicate(std::function<bool(const DrawingEntry&)> predicate) {
  predicate_ = std::move(predicate);
  entries_.reset();
}

int QuilloraDrawingsFolder::getIndexOfFile(const QString& path) {
  if (!isFileInFolder(path)) return -1;
  forceRefresh();
  DrawingEntries entries = getFolderDescriptor();
  auto found = std::find_if(entries.begin(), entries.end(),
                            [name = QFileInfo(path).fileName()](const DrawingEntry& e) { return e.path == name; });
  return found == entries.end() ? -1 : int(found - entries.begin());
}

bool QuilloraDrawingsFolder::rotateDrawing(const QString& package, Orientation orientation) {
  const bool rotated = updateImageOrientationAtPath(folderPath_ + '/' + package, orientation);
  forceRefresh();
  if (rotated) qCDebug(log, "rotated image done");
  return rotated;
}

bool QuilloraDrawingsFolder::isFileInFolder(const QString& path) const {
  QString parent = QFileInfo(path).path();
  if (isUbiquitous() || cloudDrive().contains(path)) return parent == folderPath_;
  return parent == folderPath_ || QFileInfo(parent).canonicalFilePath() == QFileInfo(folderPath_).canonicalFilePath();
}

QString QuilloraDrawingsFolder::getFolderKey() const {
  return QFileInfo(folderPath_).fileName() + (isUbiquitous() ? "_icloud" : "_local");
}

void QuilloraDrawingsFolder::setSortingValue(int value) {
  if (value == sortingValue_) return;
  sortingValue_ = value;
  storeSortingValue();
  entries_.reset();
}

void QuilloraDrawingsFolder::storeSortingValue() const {
  QVariantMap chosen = app().defaults.value(kSortingKey).toMap();
  chosen[getFolderKey()] = sortingValue_;
  app().defaults.set(kSortingKey, chosen);
}

int QuilloraDrawingsFolder::backgroundUserDrawingIndex() {
  int count = numberOfDrawings();
  int index = cover().backgroundUserDrawingIndex();
  return index == NotFound ? NotFound : std::min(index, count + 1);
}

QImage QuilloraDrawingsFolder::folderBackgroundImageShouldTile(bool* tile) const {
  CoverFile file = cover();
  if (tile) *tile = file.isTiled();
  QImage image = isUbiquitous() ? listed(folderPath_).cover : file.image();
  image.setDevicePixelRatio(app().device.scale);
  return image;
}

QBrush QuilloraDrawingsFolder::backgroundColor() const {
  if (const QColor plain = cover().backgroundColor(); plain.isValid()) return plain;
  const QImage pattern = folderBackgroundImageShouldTile();
  return pattern.isNull() ? QBrush() : QBrush(pattern);
}

void QuilloraDrawingsFolder::loadBackgroundImage(std::function<void(const QImage&)> done, int tries) {
  const QImage image = folderBackgroundImageShouldTile();
  if (!image.isNull() || tries == 0) return done(image);
  qCDebug(log, "%s", cover().path().isEmpty() ? "No folder visual path found" : "Still downloading folder visual");
  loop().after(kUntilNextTry, nullptr, nullptr,
               [self = shared_from_this(), this, done, tries] { loadBackgroundImage(done, tries - 1); });
}

void QuilloraDrawingsFolder::directoryDidChange(DirectoryWatcher*) {
  if (const auto cloud = CloudFolders::current(); cloud && cloud->isMoving())  // all of it is shown until it is there
    return loop().after(kUntilNextLook, this, "arriving", [this] { directoryDidChange(nullptr); });
  forceRefresh();
  if (isUbiquitous()) return;  // the store follows the drive
  if (QByteArray stamp = cover().stamp(); stamp != std::exchange(coverStamp_, stamp))
    app().notices.post({kFolderVisualDidChangeNotification, folderPath_});
  app().notices.post({kCommonFileManagerRefreshNotification});
}
