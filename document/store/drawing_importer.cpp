#include "document/store/drawing_importer.h"

#include <QFileInfo>

#include "document/cloud/cloud_drive.h"
#include "document/cloud/cloud_transfer.h"
#include "document/engine_images.h"
#include "document/folders/folder_names.h"
#include "document/formats/file_errors.h"
#include "document/package/package_entries.h"

bool pathIsSubfolderOf(const QString& path, const QString& folder) {
  const QString root = QFileInfo(folder).canonicalFilePath();
  return !root.isEmpty() && QFileInfo(path).canonicalFilePath().startsWith(root + '/');
}

bool isInAppDocumentContainer(const QString& path) { return pathIsSubfolderOf(path, app().files.documents); }

// The path by which the store would know a package; empty: it lies elsewhere.
static QString placeInStore(const QString& path) {
  if (cloudDrive().contains(path)) return cloudDrive().drawing(path) ? path : QString();
  if (!isDrawingPackage(path) || !isInAppDocumentContainer(path) || isLeftover(path)) return {};
  const QFileInfo package(QFileInfo(path).canonicalFilePath());
  return app().files.documents + '/' + QFileInfo(package.path()).fileName() + '/' + package.fileName();
}

static ImportCanvas canvasHere() { return {longestCanvasSide()}; }

DrawingImporter::DrawingImporter(Ref<OperationQueue> operations, Ref<OpenDrawing> drawing, Store store)
    : operations_(std::move(operations)), drawing_(std::move(drawing)), store_(std::move(store)) {
  app().willTerminate.connect(this, "", [this] { cancel(); });  // nothing is lost, and nobody waits for it
}

void DrawingImporter::cancel() {
  if (reading_) reading_->giveUp();
}

void DrawingImporter::importFile(const QString& path, Completion done, ImportProgress progress) {
  if (const QString known = placeInStore(path); !known.isEmpty() && store_.openFolder(QFileInfo(known).path())) {
    lastImported_ = known;
    lastNote_.clear();
    return loop().post([done] { done({}); });
  }
  const auto report = [progress, loop = &loop()](double fraction) {
    if (progress) loop->post([=] { progress(fraction); });
  };
  add([=, canvas = canvasHere()] { return packageFromFile(path, canvas, report); }, std::move(done));
}

void DrawingImporter::saveImage(const QImage& image, Completion done) {
  add([=, canvas = canvasHere()] { return packageFromImage(image, canvas); }, std::move(done));
}

void DrawingImporter::add(std::function<Imported()> read, Completion done) {
  const auto reading = reading_ = std::make_shared<Watchdog>();
  operations_->take([=, this, self = shared_from_this()](std::function<void()> ended) {
    const Completion finish = [=](std::optional<Error> error) {
      ended();
      done(error);
    };
    drawing_->saveChanges([=, this](bool saved) {
      if (!saved) return finish(cancelledError());  // the user has been told why
      const auto result = std::make_shared<Imported>();
      loop().work(
          Priority::Normal, [=] { reading->watch([&] { *result = read(); }); },
          [=, this, self = self] {
            if (reading->hasGivenUp()) return finish(cancelledError());
            if (const auto* error = std::get_if<Error>(result.get())) return finish(*error);
            lastNote_ = QString::fromStdString(std::get<ImportedDrawing>(*result).note);
            write(std::get<ImportedDrawing>(*result).drawing, finish);
          });
    });
  });
}

void DrawingImporter::write(const OpenedPackage& drawing, Completion done) {
  const QString folder = store_.openFolderForNewDrawings(), path = drawing_->freePackage(folder);
  const auto finish = [=, this, self = shared_from_this()](std::optional<Error> error) {
    if (!error) {
      lastImported_ = path;
      drawing_->expectToOpen(drawing);
    }
    store_.folderChanged(folder);
    done(error);
  };
  if (cloudDrive().contains(path))
    return cloudDrive().change(
        [=] { return saveInCloud(path, drawing.package, {}).has_value(); },
        [finish](bool saved) { finish(saved ? std::nullopt : std::optional(notWrittenError())); });
  const auto error = std::make_shared<std::optional<Error>>();
  loop().work(
      Priority::Normal, [=] { *error = writePackage(path, drawing.package, Place::MustBeFree); },
      [=] { finish(*error); });
}
