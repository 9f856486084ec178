#pragma once
// Brings files from elsewhere into the open folder, each as a new drawing. The file is only read, and the drawing on
// the canvas is saved first and stays there.

#include "document/drawing/open_drawing.h"
#include "document/formats/import.h"
#include "document/package/watchdog.h"

bool pathIsSubfolderOf(const QString& path, const QString& folder);  // at any depth, with links resolved
bool isInAppDocumentContainer(const QString& path);

class DrawingImporter : public Object {
 public:
  using Completion = std::function<void(std::optional<Error>)>;
  struct Store {
    std::function<QString()> openFolderForNewDrawings;
    std::function<bool(const QString& folder)> openFolder;  // false: it is none of the store's
    std::function<void(const QString& folder)> folderChanged;
  };
  DrawingImporter(Ref<OperationQueue> operations, Ref<OpenDrawing> drawing, Store store);

  // A package that is in one of the folders already isn't copied: its folder is opened, and it counts as imported.
  void importFile(const QString& path, Completion done, ImportProgress progress = {});  // all on the main thread
  void saveImage(const QImage& image, Completion done);
  void cancel();  // what is still being read; what is written by then stays
  QString lastImportedPath() const { return lastImported_; }
  QString lastNote() const { return lastNote_; }  // what the user should know of it; empty: it is as it was

 private:
  void add(std::function<Imported()> read, Completion done);
  void write(const OpenedPackage& drawing, Completion done);

  const Ref<OperationQueue> operations_;
  const Ref<OpenDrawing> drawing_;
  const Store store_;
  std::shared_ptr<Watchdog> reading_;
  QString lastImported_, lastNote_;
};
