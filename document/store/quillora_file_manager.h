#pragma once
// The drawing store as every screen knows it: its folders, their drawings and covers, each a part of its own, and the
// drawing on the canvas, which comes from there and is saved there.

#include "document/store/drawing_importer.h"
#include "document/store/old_drawing_migration.h"
#include "document/store/photo_backup.h"
#include "document/store/store_covers.h"

struct CloudListing;

class QuilloraFileManager : public Object,
                            public DirectoryWatcherDelegate,
                            private StoreOperations,
                            public StoreFolders,
                            public StoreDrawings,
                            public StoreCovers {
 public:
  // A new store: reads the folders. The drawing screen makes one and keeps it for the whole run.
  static Ref<QuilloraFileManager> fileManager();
  QuilloraFileManager();

  using StoreOperations::isReady;
  using StoreOperations::whenReady;
  bool isThumbReady() const { return drawing->isThumbReady(); }
  bool willUpdate() const { return true; }
  void update() { OldDrawingMigration::update(); }
  OldDrawingMigration& migration() { return *migration_; }
  bool refreshFolders();  // true: the open folder is gone, folder 0 is open
  // Earlier stores had something to do here.
  void showAlertView() {}
  void hideAlertView() {}
  void exportToDocuments() {}

  // --- the drawing on the canvas
  // Without a path the index decides. A changed drawing is saved first; if that fails, or the new one can't be read,
  // the user was told and `done` gets false. After an unreadable one nothing is open: a new drawing starts by itself.
  void loadAtPath(const QString& path, int defaultIndex, Done done = {});
  void letNextBeTooLarge() { drawing->letNextBeTooLarge(); }  // for this computer's memory: the user was asked
  void newFile(bool keepCanvasSize = false, Done done = {});
  void saveWithSynchronization(bool backup, Done done = {});
  void save();  // 0.1 s later
  // Of the open drawing, when another device has saved it and this one hasn't changed it. Tools stay as they are.
  void showNewerVersion(std::function<bool()> isFree) { drawing->showNewerVersion(std::move(isFree)); }
  int currentDrawingIndex();  // in the open folder, or −1
  // Opens the folder of the drawing that was open when the application ended. Until a drawing is opened,
  // currentDrawingIndex() is that one's.
  void resetCurrentDrawingIndex();
  int lastLoadedIndex();  // the page of the open colouring book that was coloured last

  // --- imports. loadAtPath() without a path and with index −1 opens the last one.
  DrawingImporter& importer() { return *importer_; }
  QString lastImportedPath() const { return importer_->lastImportedPath(); }
  int lastImportedIndex();  // in the open folder, or −1

  void directoryDidChange(DirectoryWatcher* watcher) override;

 private:
  void followCloud();
  void cloudDidChange(const CloudListing& before);
  void wasSaved();
  void leaveLastPage();
  void removeLeftPage();
  void removeBlankPage(const QString& package, const QByteArray& stamp, const Lineage& version);
  void loadColoringPage(int index, Done done);
  DrawingImporter::Store storeForImporter();

  Ref<DrawingImporter> importer_ = make<DrawingImporter>(queue, drawing, storeForImporter());
  Ref<OldDrawingMigration> migration_;
  Ref<PhotoBackup> backup_ = make<PhotoBackup>();
  Ref<DirectoryWatcher> watcher_;
  QString lastDrawing_;
  QByteArray blankPage_;  // on which the program was closed, until the first drawing is open
};
