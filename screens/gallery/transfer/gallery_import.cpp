#include "screens/gallery/transfer/gallery_import.h"

#include <QFileInfo>
#include <QLoggingCategory>

#include "document/store/quillora_file_manager.h"
#include "kit/controls/alert.h"
#include "services/app.h"
#include "sharing/sheet/waiting.h"

namespace {

Q_LOGGING_CATEGORY(log, "quillora.import", QtInfoMsg)

constexpr int kMostTold = 4;  // more wouldn't fit on the screen
constexpr int kLongestName = 60, kItsEnd = 16;

struct Batch {
  Ref<QuilloraFileManager> store;
  QStringList left;
  ImportDone done;
  Ref<QuilloraAlertView> waiting;
  QStringList errors, notes;
  bool anyImported = false;
};

// The end of a long name tells files apart as often as its beginning does, and has their type.
QString shortNameOf(const QString& path) {
  const QString name = QFileInfo(path).fileName().simplified();
  return name.size() <= kLongestName ? name : name.left(kLongestName - kItsEnd) + "…" + name.right(kItsEnd);
}

void finish(const Batch& batch) {
  batch.waiting->dismiss();
  batch.done(batch.anyImported);
  QStringList errors = batch.errors.mid(0, kMostTold);
  if (const qsizetype more = batch.errors.size() - errors.size(); more > 0)
    errors << tr("%1 more couldn't be opened.").arg(more);
  const auto tellNotes = [notes = batch.notes.mid(0, kMostTold)] {
    if (!notes.isEmpty()) tellError(tr("Import"), notes.join("\n\n"));
  };
  // The drawing may be opening now, and a bar tells how far it is.
  batch.store->whenReady(
      [errors, tellNotes] { errors.isEmpty() ? tellNotes() : tellError(tr("Error"), errors.join("\n\n"), tellNotes); });
}

void doImportAssetFromURL(QuilloraFileManager& store, const QString& path, DrawingImporter::Completion done) {
  store.importer().importFile(path, std::move(done),
                              [](double fraction) { qCDebug(log, "Import psd progress: %f", fraction); });
}

void importNext(const std::shared_ptr<Batch>& batch) {
  if (batch->left.isEmpty()) return finish(*batch);
  const QString path = batch->left.takeFirst();
  const QString name = shortNameOf(path);
  doImportAssetFromURL(*batch->store, path, [batch, name](std::optional<Error> error) {
    const QString note = batch->store->importer().lastNote();
    if (!error) batch->anyImported = true;
    if (!error && !note.isEmpty()) batch->notes << name + '\n' + tr(note);
    if (error && error->code == ECANCELED) batch->left.clear();
    if (error && error->code != ECANCELED) batch->errors << name + '\n' + tr(QString::fromStdString(error->text));
    importNext(batch);
  });
}

}  // namespace

void importFromURLs(Ref<QuilloraFileManager> store, const QStringList& paths, ImportDone done) {
  const auto waiting = make<QuilloraAlertView>(tr("Processing..."));
  waiting->button(tr("Cancel"), QuilloraAlertView::CancelButton, [store] { store->importer().cancel(); });
  waiting->show();
  importNext(std::make_shared<Batch>(Batch{std::move(store), paths, std::move(done), waiting}));
}

FileQuestion fileToImport() {
  FileType type{tr("Drawings and pictures"), {}};
  for (const QString& extension : importedExtensions()) type.patterns << "*." + extension;
  return {.title = tr("Import"), .type = type, .takesPackages = true};
}
