#include "app/handed_over_files.h"

#include <QDir>
#include <QLoggingCategory>

#include "document/cloud/cloud_drive.h"
#include "document/store/drawing_importer.h"
#include "kit/controls/alert.h"
#include "services/app.h"

namespace {

Q_LOGGING_CATEGORY(log, "quillora.opening", QtInfoMsg)

constexpr double kLookAgain = 0.1, kPatience = 0.3, kUntilNextTry = 1;  // seconds

bool hasArrived(const QString& path) {
  const PackageVersions versions = readVersions(path);
  return versions.isEmpty() || versions.whole();
}

// Each in a folder of its own, so that it keeps its name. What can't be copied is left where it is: the import then
// says what is wrong with it. So is what lies in one of the store's `roots`.
QStringList copyInto(const QString& scratch, const QStringList& paths, const QStringList& roots, const Files& files) {
  QStringList copies;
  for (const QString& path : paths) {
    const QFileInfo file(path);
    const QString folder = scratch + '/' + QString::number(copies.size()), copy = folder + '/' + file.fileName();
    const auto holdsIt = [&](const QString& root) { return pathIsSubfolderOf(path, root); };
    const bool isWanted = isImportedType(path) &&
                          (isPackageType(path) ? file.isDir() : file.isFile() && !isTooLongToImport(path)) &&
                          std::ranges::none_of(roots, holdsIt) && !pathIsSubfolderOf(scratch, path);
    const bool copied =
        isWanted && !scratch.isEmpty() && QDir().mkdir(folder) && files.copy(file.canonicalFilePath(), copy);
    if (isWanted && !copied) qWarning("PSD coordinateReadingItemAtURL %s", qPrintable(path));
    copies << (copied ? copy : path);
  }
  return copies;
}

void discard(const QString& scratch) {
  loop().work(Priority::Low, [scratch, files = &app().files] { files->remove(scratch); });
}

}  // namespace

void HandedOverFiles::open(const QStringList& paths) {
  for (const QString& path : paths) waiting_ << QDir::cleanPath(QFileInfo(path).absoluteFilePath());
  openWaiting();
}

void HandedOverFiles::openWaiting() {
  if (opening_ || waiting_.isEmpty()) return;
  screen_.layDown();
  if (!screen_.isFree()) return loop().after(kLookAgain, this, "open", [this] { openWaiting(); });
  opening_ = true;
  loop().after(kPatience, this, "alert", [this] { showAlertForOpening(); });
  copyWhenArrived(std::exchange(waiting_, {}));
}

void HandedOverFiles::copyWhenArrived(const QStringList& paths) {
  const auto copies = std::make_shared<QStringList>();
  const auto scratch = std::make_shared<QString>();
  loop().work(
      Priority::High,
      [=, files = &app().files, cloud = cloudDrive().listedFolders()] {
        if (!std::ranges::all_of(paths, hasArrived)) return;
        *scratch = files->scratch();
        *copies = copyInto(*scratch, paths, cloud + QStringList{files->documents}, *files);
      },
      [=, this, self = Weak<HandedOverFiles>(this), batch = batch_] {
        if (!self || batch != batch_) return discard(*scratch);
        if (!copies->isEmpty()) return load(*copies, *scratch);
        loop().after(kUntilNextTry, this, "copy", [this, paths] { copyWhenArrived(paths); });
      });
}

void HandedOverFiles::showAlertForOpening() {
  downloading_ = make<QuilloraAlertView>(QString(), tr("Downloading your file"));
  downloading_->button(tr("Cancel"), QuilloraAlertView::CancelButton,
                       [self = Weak<HandedOverFiles>(this), batch = batch_] {
                         if (self && batch == self->batch_ && self->downloading_) self->endBatch();
                       });
  downloading_->show();
}

void HandedOverFiles::load(const QStringList& copies, const QString& scratch) {
  loop().cancel(this, "alert");
  const bool cancelled = downloading_ && !downloading_->isShown();
  if (downloading_) std::exchange(downloading_, nullptr)->dismiss();
  const auto ended = [scratch, self = Weak<HandedOverFiles>(this)] {
    discard(scratch);
    if (self) self->endBatch();
  };
  if (cancelled) return ended();
  qCDebug(log, "Will open an image");
  screen_.loadImages(copies, ended);
}

// A copy that still runs is thrown away when it ends.
void HandedOverFiles::endBatch() {
  loop().cancel(this, "copy");
  downloading_ = nullptr;
  ++batch_;
  opening_ = false;
  openWaiting();
}
