#include "ui/gallery/transfer/gallery_import.h"

#include <QFileInfo>

#include "document/store/quillora_file_manager.h"
#include "services/app.h"
#include "sharing/sheet/waiting.h"

namespace {

constexpr int kMostErrorsTold = 4;  // more wouldn't fit on the screen
constexpr int kLongestName = 60;

struct Batch {
  Ref<QuilloraFileManager> store;
  QStringList left;
  ImportDone done;
  Waiting waiting{};
  QStringList errors;
  bool anyImported = false;
};

void finish(const Batch& batch) {
  batch.waiting.end();
  batch.done(batch.anyImported);
  QStringList told = batch.errors.mid(0, kMostErrorsTold);
  if (const qsizetype more = batch.errors.size() - told.size(); more > 0)
    told << tr("%1 more couldn't be opened.").arg(more);
  if (!told.isEmpty()) tellError(tr("Error"), told.join("\n\n"));
}

void doImportAssetFromURL(QuilloraFileManager& store, const QString& path, DrawingImporter::Completion done) {
  store.importer().importFile(path, std::move(done),
                              [](double fraction) { qInfo("Import psd progress: %f", fraction); });
}

void importNext(const std::shared_ptr<Batch>& batch) {
  if (batch->left.isEmpty()) return finish(*batch);
  const QString path = batch->left.takeFirst();
  const QString name = QFileInfo(path).fileName().simplified().left(kLongestName);
  doImportAssetFromURL(*batch->store, path, [batch, name](std::optional<Error> error) {
    if (!error) batch->anyImported = true;
    if (error && error->code == ECANCELED) batch->left.clear();
    if (error && error->code != ECANCELED) batch->errors << name + '\n' + tr(QString::fromStdString(error->text));
    importNext(batch);
  });
}

}  // namespace

void importFromURLs(Ref<QuilloraFileManager> store, const QStringList& paths, ImportDone done) {
  importNext(std::make_shared<Batch>(Batch{std::move(store), paths, std::move(done)}));
}

FileQuestion fileToImport() {
  FileType type{tr("Drawings and pictures"), {}};
  for (const QString& extension : importedExtensions()) type.patterns << "*." + extension;
  return {.title = tr("Import"), .type = type, .packageEnding = ".qlk"};
}
