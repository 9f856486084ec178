#include "document/store/quillora_file_manager.h"

#include <QDir>
#include <QFileInfo>

#include "document/cloud/any_drive.h"
#include "document/cloud/cloud_drive.h"
#include "document/cloud/cloud_folders.h"
#include "document/drawing/current_paper.h"
#include "document/drawing_host.h"
#include "document/folders/folder_names.h"
#include "document/folders/folder_scan.h"
#include "document/package/desktop_thumbnail.h"
#include "document/store/launch_check.h"
#include "services/app.h"
#include "services/info_settings.h"

namespace {

const char* const kOpenFileKey = "DrawingPimmLoadedFileIndex";
const char* const kOpenFolderKey = "DrawingPimmLoadedFolderIndex";
const char* const kOpenPathKey = "QuilloraDocument.fileURL";

// Kept relative to the documents, which may be moved or restored elsewhere. A drawing in the cloud has its whole path.
QString lastOpenPackage() {
  const QString kept = app().defaults.stringForKey(kOpenPathKey);
  return kept.isEmpty() ? kept : QDir(app().files.documents).filePath(kept);
}

void rememberOpenPackage(const QString& package) {
  const QString documents = app().files.documents + '/';
  app().defaults.set(kOpenPathKey, package.startsWith(documents) ? package.sliced(documents.size()) : package);
}

QString lastPageKey(const ColoringBook& book) { return book.key() + ".lastLoadedIndex"; }

bool showsColoringBooks() { return QuilloraInfoSettings::shared().enableColoringBooks; }

}  // namespace

Ref<QuilloraFileManager> QuilloraFileManager::fileManager() { return make<QuilloraFileManager>(); }

QString QuilloraFileManager::documentsPath() { return app().files.documents; }

QuilloraFileManager::QuilloraFileManager()
    : drawing_(make<OpenDrawing>(operations_, OpenDrawing::Folders{.all = [this] { return allFolders(); },
                                                                   .open = [this] { return newDrawingFolder(); }})) {
  prepareTollenVersion();
  drawingHost().activities->prepare();
  if (app().device.isPhone())
    for (const QString& name : {QString("Trash"), deviceName() + "|Trash", app().device.name + "|Trash"})
      if (!name.contains('/') && !holdsDrawings(documentsPath() + '/' + name))
        app().files.remove(documentsPath() + '/' + name);
  moveOldDescriptionsToCaches();

  restoreDrawings(documentsPath());
  tidyFolderOwners(documentsPath());
  QString open = getMostRecentDirectoryURL();  // makes a folder when there is none
  folders_.scan(true);
  setCurrentFolderIndex(std::max(0, folders_.indexOf(open)));
  app().defaults.set("DrawingPimmFolderVersion", 1);

  migration_ = make<OldDrawingMigration>(operations_, [self = Weak<QuilloraFileManager>(this)](const QString& folder) {
    if (!self) return;
    self->reload();  // another device's folder is listed from its first package on
    self->folderChanged(folder);
  });
  migration_->scan();
  loop().work(Priority::Low, [files = &app().files] { files->tidy(); });

  watcher_ = DirectoryWatcher::watchFolderWithPath(documentsPath(), this);
  app().files.moved.connect(this, "folders", [this](const QString& from, const QString& to) {
    folders_.updateFolderURL(from, to);
    if (folders_.indexOf(to) >= 0) foldersChanged();
    QString open = lastOpenPackage();  // the next launch looks for it there
    if (open == from || open.startsWith(from + '/')) rememberOpenPackage(to + open.mid(from.size()));
  });
  drawing_->saved.connect(this, "saved", [this] {
    auto document = QuilloraDocument::currentDocument();
    if (!document) return;
    if (document->fileURL() != lastOpenPackage()) {
      rememberOpenPackage(document->fileURL());
      app().defaults.synchronize();  // a first save is found again, whatever comes next
    }
    if (!cloudDrive().contains(document->fileURL()))
      loop().work(Priority::Low, [package = document->fileURL()] { publishDesktopThumbnail(package); });
    folderChanged(QFileInfo(document->fileURL()).path());
    app().defaults.set(kOpenFileKey, currentDrawingIndex());
  });
  followCloud();
}

void QuilloraFileManager::whenReady(std::function<void()> call) {
  operations_->take([call](std::function<void()> ended) {
    ended();
    call();
  });
}

void QuilloraFileManager::tell(const QString& text) { drawingHost().screen->tell({.text = text}); }

// --- the list of folders

void QuilloraFileManager::setCurrentFolderIndex(int index) {
  currentFolderIndex_ = index;
  app().defaults.set(kOpenFolderKey, index);
}

bool QuilloraFileManager::refreshFolders() {
  if (!watcher_ || !watcher_->isWatching()) watcher_ = DirectoryWatcher::watchFolderWithPath(documentsPath(), this);
  if (isReady()) tidyFolderOwners(documentsPath());
  migration_->scan();
  return reload();
}

// Keeps the same folder open, wherever it is in the list now. True when it is gone. There is always one to draw in.
bool QuilloraFileManager::reload() {
  if (cloud_ && cloud_->isMoving()) return false;
  int count = folders_.count(), open = currentFolderIndex_;
  QString path = folders_.path(open);
  bool changed = folders_.scan();
  if (numberOfUserFolders() == 0 && !getMostRecentDirectoryURL().isEmpty()) changed = folders_.scan();  // made one
  if (open >= 0) open = open < count ? folders_.indexOf(path) : open - count + folders_.count();
  bool gone = currentFolderIndex_ >= 0 && open < 0;
  if (gone) open = 0;
  if (open != currentFolderIndex_) setCurrentFolderIndex(open);
  if (changed) foldersChanged();
  return gone;
}

void QuilloraFileManager::directoryDidChange(DirectoryWatcher*) { reload(); }

void QuilloraFileManager::folderChanged(const QString& path) {
  if (auto folder = folders_.folderAt(path)) folder->forceRefresh();
  app().notices.post({kCommonFileManagerRefreshNotification});
}

void QuilloraFileManager::setFolderRecord(FolderKind kind, Ref<QuilloraFolder> record) {
  if (folderRecord(kind) == record) return;
  const FolderKind open = currentFolderKind();
  const int place = currentFolderIndex_ - indexOfKind(open).value_or(0);  // there are two colouring books
  if (record)
    records_[kind] = std::move(record);
  else
    records_.erase(kind);
  if (open > FolderKind::Activities) currentFolderIndex_ = indexOfKind(open).value_or(0) + place;
  foldersChanged();
}

void QuilloraFileManager::coloringBooksDidChange(FolderKind openBefore) {
  if (openBefore > FolderKind::Activities) selectFolderAtIndex(indexOfKind(openBefore).value_or(0));
  foldersChanged();
}

Ref<QuilloraFolder> QuilloraFileManager::folderRecord(FolderKind kind) const {
  const auto found = records_.find(kind);
  return found == records_.end() ? nullptr : found->second;
}

QList<FolderKind> QuilloraFileManager::kindsAfterDirectories() const {
  QList<FolderKind> kinds;
  for (const auto& [kind, record] : records_) kinds << kind;
  if (showsColoringBooks() && !app().device.isPhone()) kinds << FolderKind::ColoringBook << FolderKind::ColoringBook;
  std::sort(kinds.begin(), kinds.end());
  return kinds;
}

int QuilloraFileManager::numberOfFolders() { return folders_.count() + int(kindsAfterDirectories().size()); }

int QuilloraFileManager::numberOfUserFolders() { return folders_.userCount(); }

FolderKind QuilloraFileManager::folderKind(int index) {
  if (index < 0) return FolderKind::Trash;
  if (isInspiredFolder(index)) return FolderKind::Inspired;
  if (isActivitiesFolder(index)) return FolderKind::Activities;
  if (index < folders_.count()) return FolderKind::User;
  return kindsAfterDirectories().value(index - folders_.count(), FolderKind::None);
}

std::optional<int> QuilloraFileManager::indexOfKind(FolderKind kind) {
  for (int index = -1; index < numberOfFolders(); ++index)
    if (folderKind(index) == kind) return index;
  return {};
}

QString QuilloraFileManager::folderSubType(int index) {
  return isColoringBook(index) ? coloringBook(index).key() : subTypeName(folderKind(index));
}

Ref<QuilloraFolder> QuilloraFileManager::folderAtIndex(int index) { return folderRecord(folderKind(index)); }

bool QuilloraFileManager::isLastDrawingsFolder(int index) { return index >= 0 && index == folders_.userCount() - 1; }

ColoringBook QuilloraFileManager::coloringBook(int index) const {
  return ColoringBook(index == getColoringBookIndex() ? ColoringBook::Fenwyn : ColoringBook::Pimm);
}

int QuilloraFileManager::lastLoadedIndex() {
  if (!isColoringBook(currentFolderIndex_)) return 0;
  return int(app().defaults.integerForKey(lastPageKey(coloringBook(currentFolderIndex_))));
}

int QuilloraFileManager::getCommunityInspiredFolderIndex(bool openFolder) const {
  if (!openFolder) return folders_.communityInspiredFolderIndex();
  return isFolderAtIndexDrawingsFolder(currentFolderIndex_) ? currentFolderIndex_ : 0;
}

void QuilloraFileManager::createActivitiesFolderIfNeeded() {
  if (folders_.activitiesFolderIndex() < 0 && QDir().mkpath(documentsPath() + "/activities")) reload();
}

int QuilloraFileManager::getActivitiesFolderIndex() {
  createActivitiesFolderIfNeeded();
  return folders_.activitiesFolderIndex();
}

void QuilloraFileManager::selectFolderAtIndex(int index) {
  if (index < -1 || index >= numberOfFolders() || index == currentFolderIndex_) return;
  currentFolderIndex_ = index;
  if (folderKind(index) > FolderKind::Tutorial) return;  // isn't remembered for the next launch
  setCurrentFolderIndex(index);
  app().defaults.set(kOpenFileKey, currentDrawingIndex());
}

void QuilloraFileManager::refreshFolderContentWithCompletion(Done done) {
  auto folder = isReady() ? drawingsFolderAtIndex(currentFolderIndex_) : nullptr;
  if (!folder) return refuse(done);
  folder->refreshContentWithCompletion(done);
}

void QuilloraFileManager::refreshCurrentFolderWithCompletion(Done done) { refreshFolderContentWithCompletion(done); }

QString QuilloraFileManager::pathForTrashDirectory() const {
  return app().device.isPhone() ? QString() : documentsPath() + '/' + deviceName() + "|Trash";
}

// Drawings of one number would replace each other in the Trash, so a new one is new in all folders.
QStringList QuilloraFileManager::allFolders() const {
  QStringList folders{pathForTrashDirectory()};
  for (int i = 0; i < folders_.count(); ++i) folders.append(folders_.path(i));
  return folders;
}

QString QuilloraFileManager::folderName(int index) const {
  if (index == -1) return "Trash";
  return isFolderAtIndexDrawingsFolder(index) ? QFileInfo(folders_.path(index)).fileName() : "community";
}

QString QuilloraFileManager::folderPath(int index) const {
  return index == -1 ? pathForTrashDirectory() : index >= 0 ? folders_.path(index) : QString();
}

Ref<QuilloraDrawingsFolder> QuilloraFileManager::drawingsFolderAtIndex(int index) {
  return folders_.folderAt(folderPath(index));
}

DrawingEntries QuilloraFileManager::folderDrawings(int index) {
  auto folder = drawingsFolderAtIndex(index);
  return folder ? folder->getFolderDescriptor() : DrawingEntries();
}

int QuilloraFileManager::getFolderSortingValue(int index) {
  return isFolderAtIndexDrawingsFolder(index) ? drawingsFolderAtIndex(index)->sortingValue() : 2;
}

bool QuilloraFileManager::setFolderSortingValue(int index, int value) {
  if (value < 0 || value > 1 || !isFolderAtIndexDrawingsFolder(index)) return false;
  drawingsFolderAtIndex(index)->setSortingValue(value);
  return true;
}

// --- the drawing on the canvas

QString QuilloraFileManager::newDrawingFolder() {
  int index = currentFolderIndex_;
  bool fits = isFolderAtIndexDrawingsFolder(index) && !isActivitiesFolder(index);
  return folderPath(fits ? index : 0);
}

DrawingImporter::Store QuilloraFileManager::storeForImporter() {
  return {.openFolderForNewDrawings =
              [this] {
                if (newDrawingFolder() != currentFolderPath()) selectFolderAtIndex(0);
                return currentFolderPath();
              },
          .openFolder =
              [this](const QString& path) {
                const int index = folders_.indexOf(path);
                if (index >= 0) selectFolderAtIndex(index);
                return index >= 0;
              },
          .folderChanged = [this](const QString& path) { folderChanged(path); }};
}

int QuilloraFileManager::lastImportedIndex() {
  const auto folder = drawingsFolderAtIndex(currentFolderIndex_);
  return folder && !lastImportedPath().isEmpty() ? folder->getIndexOfFile(lastImportedPath()) : -1;
}

void QuilloraFileManager::loadAtPath(const QString& path, int defaultIndex, Done done) {
  drawingHost().drawingOpened = true;
  if (isColoringBook(currentFolderIndex_)) return loadColoringPage(defaultIndex, std::move(done));
  // A drawing that couldn't be saved is in no list, but still on the canvas.
  if (auto current = QuilloraDocument::currentDocument();
      current && current->fileURL() == path && !existsOnAnyDrive(path))
    return drawing_->open(path, std::move(done));
  auto folder = drawingsFolderAtIndex(currentFolderIndex_);
  int index = !path.isEmpty() && folder ? folder->getIndexOfFile(path) : -1;
  if (path.isEmpty() && defaultIndex < 0) index = lastImportedIndex();
  QString package = packagePath(index < 0 ? defaultIndex : index);
  if (package.isEmpty()) return refuse(done);
  drawing_->open(package, [this, self = shared_from_this(), package, done](bool opened) {
    if (opened) {
      rememberOpenPackage(package);
      app().defaults.set(kOpenFileKey, currentDrawingIndex());
    }
    if (done) done(opened);
    if (!opened) startNewInsteadOf({});
  });
}

void QuilloraFileManager::loadColoringPage(int index, Done done) {
  const ColoringBook book = coloringBook(currentFolderIndex_);
  const QList<ColoringPage> pages = book.pages();
  if (index < 0 || index >= pages.size()) return refuse(done);
  const int page = int(pages.size()) - 1 - index;  // they are listed last first
  app().defaults.set(lastPageKey(book), page);
  drawing_->open(pages[page], std::move(done));
}

void QuilloraFileManager::newFile(bool keepCanvasSize, Done done) {
  drawingHost().screen->disableHelp("QuilloraFileManagerHelpStackAdd");
  drawingHost().drawingOpened = true;
  if (newDrawingFolder() != currentFolderPath()) selectFolderAtIndex(0);
  drawing_->startNew(newDrawingSize(keepCanvasSize), [done](bool started) {
    if (started) app().defaults.set(kOpenFileKey, -1);
    if (done) done(started);
  });
}

QSizeF QuilloraFileManager::newDrawingSize(bool keepCanvasSize) const {
  if (keepCanvasSize || app().device.isPhone()) return drawingHost().canvas->drawableSize();
  QSizeF size = CurrentPaper::shared().paperSize();
  return size.width() < size.height() ? size.transposed() : size;
}

void QuilloraFileManager::startNewInsteadOf(const Ref<QuilloraDocument>& gone) {
  drawing_->startNewInsteadOf(gone, newDrawingSize(false));
}

void QuilloraFileManager::saveWithSynchronization(bool backup, Done done) {
  if (!backup || !QuilloraInfoSettings::shared().backupToPhotos) return drawing_->save(std::move(done));
  drawing_->save([photos = backup_, done](bool saved) {
    const auto document = QuilloraDocument::currentDocument();
    if (saved && document && !document->coloringPage) photos->backUp(document->fileURL());
    if (done) done(saved);
  });
}

void QuilloraFileManager::save() {
  loop().after(0.1, this, "save", [this] { saveWithSynchronization(false); });
}

int QuilloraFileManager::currentDrawingIndex() const {
  auto document = QuilloraDocument::currentDocument();
  QFileInfo open(document ? document->fileURL() : lastDrawing_);
  QString folder = currentFolderPath();
  if (folder.isEmpty() || open.path() != folder) return -1;
  const DrawingEntries entries = const_cast<QuilloraFileManager*>(this)->currentFolderDrawings();
  for (int i = 0; i < entries.size(); ++i)
    if (entries[i].path == open.fileName()) return i;
  return -1;
}

void QuilloraFileManager::resetCurrentDrawingIndex() {
  QString path = lastOpenPackage();
  int folder = folders_.indexOf(QFileInfo(path).path());
  if (folder < 0 || !existsOnAnyDrive(path)) return;
  if (const CloudDrawing* drawing = cloudDrive().drawing(path); drawing && !drawing->head.isWhole) return;
  lastDrawing_ = path;
  selectFolderAtIndex(folder);
}
