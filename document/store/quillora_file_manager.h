#pragma once
// The drawing store: folders of packages on disk, the drawing on the canvas, and everything that moves between them.
// One file operation runs at a time, the others wait in line; nobody waits on the main thread.

#include "document/drawing/coloring_book.h"
#include "document/drawing/open_drawing.h"
#include "document/store/common_file_manager.h"
#include "document/store/drawing_importer.h"
#include "document/store/folder_list.h"
#include "document/store/old_drawing_migration.h"
#include "document/store/photo_backup.h"

class CloudFolders;
struct CloudListing;

class QuilloraFileManager : public CommonFileManager, public DirectoryWatcherDelegate {
 public:
  // A new store: reads the folders. The drawing screen makes one and keeps it for the whole run.
  static Ref<QuilloraFileManager> fileManager();
  QuilloraFileManager();

  static QString documentsPath();

  bool isReady() const override { return operations_->isIdle(); }
  bool isThumbReady() const override { return drawing_->isThumbReady(); }
  void whenReady(std::function<void()> call) override;
  int currentFolderIndex() const override { return currentFolderIndex_; }
  bool willUpdate() const override { return true; }
  void update() override { OldDrawingMigration::update(); }

  void loadAtPath(const QString& path, int defaultIndex, Done done = {}) override;
  void newFile(bool keepCanvasSize = false, Done done = {}) override;
  void saveWithSynchronization(bool backup, Done done = {}) override;
  void save() override;
  int currentDrawingIndex() const override;
  // Opens the folder of the drawing that was open when the application ended. Until a drawing is opened,
  // currentDrawingIndex() is that one's.
  void resetCurrentDrawingIndex();

  OldDrawingMigration& migration() { return *migration_; }

  // loadAtPath() without a path and with index −1 opens the last import.
  DrawingImporter& importer() { return *importer_; }
  QString lastImportedPath() const { return importer_->lastImportedPath(); }
  int lastImportedIndex();  // in the open folder, or −1

  int numberOfDrawings() override { return numberOfDrawingsInFolder(currentFolderIndex_); }
  int numberOfDrawingsInFolder(int folder) override;
  DrawingEntries folderDescriptor() override;
  DrawingEntry fileDescriptorAtIndex(int index) override;
  QString fileNameAtIndex(int index) override;
  QString URLAtIndex(int index) override;
  QString imageNameAtIndex(int index) override;
  int numberOfLayersAtIndex(int index) override;
  static int numberOfLayersAtPath(const QString& package);
  static QVariantMap propertiesAtPath(const QString& package);
  QVariantMap filePropertiesAtIndex(int index);
  int numberOfThumbnails() override;
  // These pictures are read at once, so they are null for a drawing in the cloud: that is for workers, by its path.
  QImage thumbnailAtIndex(int index) override;
  QImage imageAtIndex(int index) override;
  QImage imageAtThumbnailIndex(int index) override;
  int convertThumbnailIndex(int index) override;
  QImage attachmentAtIndex(int index) override;
  QImage attachmentAtIndexPath(int folder, int index);
  QImage orientedAttachmentAtIndex(int index) override;
  QImage attachmentAtIndexForLayer(int index, int layer) override;
  QImage madeWithDrawingPimmImage();  // the canvas, with a badge in its corner
  QImage attachmentForFacebook() override { return madeWithDrawingPimmImage(); }
  QByteArray attachmentForEmail() override;
  void exportFromTarget(Done done = {}) override;

  void deleteAtIndex(int index) override { deleteAtIndices({index}); }
  void deleteAtIndices(const std::vector<int>& indices) override { deleteAtIndices(indices, currentFolderIndex_); }
  void deleteAtIndices(const std::vector<int>& indices, int folder, Done done = {});
  void copyAtIndex(int index) override { copyElementAtIndex(index, index + 1); }
  void copyElementAtIndex(int index, int toIndex, Done done = {}) override;
  void rotateElementAtIndex(int index, Orientation orientation) override;
  void moveDrawingAtIndex(int index, int folder) override { moveDrawingsAtIndices({index}, folder); }
  void moveDrawingsAtIndices(const std::vector<int>& indices, int folder) override;
  void moveElementAtIndex(int index, int toIndex) override;
  // One package, on any drive. A move replaces nothing; a deletion is for good.
  using PathDone = std::function<void(std::optional<Error>)>;
  void movePath(const QString& from, const QString& to, PathDone done);
  void deletePath(const QString& package, PathDone done);

  int numberOfFolders() override;
  int numberOfUserFolders() override;
  void selectFolderAtIndex(int index) override;
  bool refreshFolders() override;
  void refreshFolderContentWithCompletion(Done done) override;
  void refreshCurrentFolderWithCompletion(Done done) override;

  FolderKind folderKind(int index) override;
  QString folderSubType(int index) override;        // the colouring books have their keys
  std::optional<int> indexOfKind(FolderKind kind);  // the first folder of that kind
  Ref<QuilloraFolder> folderAtIndex(int index);     // the community and the information folders
  bool isColoringBook(int index) { return folderKind(index) == FolderKind::ColoringBook; }
  bool isCommunityFolder(int index) { return folderKind(index) == FolderKind::Community; }
  bool isTutorialFolder(int index) { return folderKind(index) == FolderKind::Tutorial; }
  bool isFolderEditable(int index) { return isDirectory(folderKind(index)); }
  bool isCommunicationFolder(int index) { return holdsCards(folderKind(index)); }
  bool isInspiredFolder(int index) const { return index >= 0 && index == folders_.communityInspiredFolderIndex(); }
  bool isActivitiesFolder(int index) const { return index >= 0 && index == folders_.activitiesFolderIndex(); }
  bool isLastDrawingsFolder(int index);
  bool isFolderAtIndexDrawingsFolder(int index) const { return index >= 0 && index < folders_.count(); }
  int getColoringBookIndex() const { return folders_.count() + records_.contains(FolderKind::Community); }
  int lastLoadedIndex();
  bool checkForCommunityInspiredFolder() const { return folders_.communityInspiredFolderIndex() >= 0; }
  int getCommunityInspiredFolderIndex(bool openFolder) const;
  // Both make the folder when it is missing.
  bool checkForActivitiesFolder() { return getActivitiesFolderIndex() >= 0; }
  int getActivitiesFolderIndex();
  void createActivitiesFolderIfNeeded();

  QString folderName(int index) const;
  QString folderPath(int index) const;  // empty for a folder that is no directory
  DrawingEntries folderDrawings(int index);
  QString currentFolderName() const { return folderName(currentFolderIndex_); }
  QString currentFolderPath() const { return folderPath(currentFolderIndex_); }
  DrawingEntries currentFolderDrawings() { return folderDrawings(currentFolderIndex_); }
  Ref<QuilloraDrawingsFolder> drawingsFolderAtIndex(int index);
  Ref<QuilloraDrawingsFolder> currentDrawingsFolder() { return drawingsFolderAtIndex(currentFolderIndex_); }
  int getFolderSortingValue(int index);  // 0 by creation date, 1 by modification date, 2 no folder of drawings
  bool setFolderSortingValue(int index, int value);

  FolderCover visualForFolderAtIndex(int index) override;
  QImage folderBackgroundImageAtIndex(int index, bool* shouldTile = nullptr) override;
  bool createFolderWithTitleBackgroundColorIndex(const QString& title, int model, int color) override;
  bool createFolderWithTitleBackgroundColor(const QString& title, int model, QColor color) override;
  bool createFolderWithTitleBackgroundPatternIndex(const QString& title, int model, int pattern) override;
  bool createFolderWithTitleBackgroundImage(const QString& title, const CoverChoice& cover);
  void emptyTrashFolder(Done done = {}) override;
  void deleteFolderAtIndex(int index, Done done = {}) override;

  QString folderTitleAtIndex(int index) override;
  QString folderOwnerAtIndex(int index) override;
  int folderModelAtIndex(int index) override;
  QBrush folderBackgroundColorAtIndex(int index) override;
  bool isFolderHiddenAtIndex(int index) override;
  bool isFolderProprietaryAtIndex(int index) override;
  bool setFolderTitle(const QString& title, int index) override;
  void setFolderHidden(bool hidden, int index) override;
  void setFolderBackgroundColor(QColor color, int index) override;
  void setFolderBackgroundImage(const CoverChoice& cover, int index);
  void setCurrentFolderBackgroundImage(const CoverChoice& cover) {
    setFolderBackgroundImage(cover, currentFolderIndex_);
  }
  int currentFolderBackgroundColorIndex() override;
  int currentFolderBackgroundPatternIndex() override;
  int currentFolderBackgroundDrawingIndex() override;
  int currentFolderBackgroundUserDrawingIndex() override;
  void setCurrentFolderModel(int model) override;
  void setCurrentFolderBackgroundColorIndex(int index) override;
  void setCurrentFolderBackgroundPatternIndex(int index) override;
  void setCurrentFolderBackgroundDrawingIndex(int index) override;
  void setCurrentFolderBackgroundUserDrawingIndex(int index) override;

  // The cloud: see document/cloud.
  using CloudProgress = std::function<void(bool done, std::optional<Error> error, float progress)>;
  static QString ubiquitousDocumentsPath();  // empty: signed out
  QString documentsPathForFolder(int folder) const;
  bool isICloudSyncOn() const;
  bool isFolderUbiquitous(int folder) const;
  bool hasFolderConflicts(int folder) const;
  bool isDrawingUbiquitous(int index);  // it hasn't arrived yet
  bool setFolderUbiquitous(int folder, bool ubiquitous, CloudProgress progress = {});

  // Folders appeared, went or were renamed, here or by another program: build the folder stack anew.
  Signal<> foldersChanged;

  // The community and the information folders are made by the libraries that draw them. None: it isn't shown.
  void setFolderRecord(FolderKind kind, Ref<QuilloraFolder> record);
  void coloringBooksDidChange(FolderKind openBefore);  // they came or went, and the folders after them moved
  Ref<QuilloraFolder> folderRecord(FolderKind kind) const;

  void directoryDidChange(DirectoryWatcher* watcher) override;

 private:
  QString pathForTrashDirectory() const;
  QStringList allFolders() const;
  DrawingImporter::Store storeForImporter();
  QList<FolderKind> kindsAfterDirectories() const;
  QString newDrawingFolder();  // the open folder, if drawings can be made there
  ColoringBook coloringBook(int index) const;
  void loadColoringPage(int index, Done done);
  QString packagePath(int index);
  QStringList packagePaths(const std::vector<int>& indices, int folder);
  void setCurrentFolderIndex(int index);
  bool reload();
  void folderChanged(const QString& path);
  QSizeF newDrawingSize(bool keepCanvasSize) const;
  void startNewInsteadOf(const Ref<QuilloraDocument>& gone);
  void deletePackages(const QStringList& packages, bool toTrash, Done done);
  void changeCover(int folder, std::function<bool(CoverFile&)> change);
  void tell(const QString& text);

  void followCloud();
  void cloudDidChange(const CloudListing& before);
  // File work in a folder: at once on this device, on the drive's worker in the cloud.
  void inFolder(const QString& folder, std::function<bool()> job, Done then);
  void transferPackages(const QStringList& packages, const QString& target, bool keepOriginals, Done then);
  void deleteInCloud(const QStringList& packages, Done then);
  void turnInCloud(const QString& package, const QVariantMap& properties, Done then);

  Ref<OperationQueue> operations_ = make<OperationQueue>();
  Ref<OpenDrawing> drawing_;
  Ref<DrawingImporter> importer_ = make<DrawingImporter>(operations_, drawing_, storeForImporter());
  Ref<OldDrawingMigration> migration_;
  Ref<PhotoBackup> backup_ = make<PhotoBackup>();
  Ref<CloudFolders> cloud_;
  FolderList folders_{this};
  Ref<DirectoryWatcher> watcher_;
  std::map<FolderKind, Ref<QuilloraFolder>> records_;
  int currentFolderIndex_ = 0;
  QString lastDrawing_;
};
