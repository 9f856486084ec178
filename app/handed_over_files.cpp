#include "app/handed_over_files.h"

#include <QDir>

#include "document/store/drawing_importer.h"
#include "kit/controls/alert.h"
#include "services/app.h"

namespace {

constexpr double kLookAgain = 0.1, kPatience = 0.3;  // seconds

// Each in a folder of its own, so that it keeps its name. What can't be copied is left where it is: the import then
// says what is wrong with it.
QStringList copyInto(const QString& scratch, const QStringList& paths, const Files& files) {
  QStringList copies;
  for (const QString& path : paths) {
    const QFileInfo file(path);
    const QString folder = scratch + '/' + QString::number(copies.size()), copy = folder + '/' + file.fileName();
    const bool isWanted = isImportedType(path) && (isPackageType(path) ? file.isDir() : file.isFile()) &&
                          !pathIsSubfolderOf(path, files.documents) && !pathIsSubfolderOf(scratch, path);
    const bool copied =
        isWanted && !scratch.isEmpty() && QDir().mkdir(folder) && files.copy(file.canonicalFilePath(), copy);
    copies << (copied ? copy : path);
  }
  return copies;
}

}  // namespace

void HandedOverFiles::open(const QStringList& paths) {
  for (const QString& path : paths) waiting_ << QDir::cleanPath(QFileInfo(path).absoluteFilePath());
  openWaiting();
}

void HandedOverFiles::openWaiting() {
  if (opening_ || waiting_.isEmpty()) return;
  if (!screen_.isFree()) return loop().after(kLookAgain, this, "open", [this] { openWaiting(); });
  opening_ = true;
  loop().after(kPatience, this, "alert", [this] { showAlertForOpening(); });
  const QString scratch = app().files.scratch();
  const auto paths = std::make_shared<QStringList>(std::exchange(waiting_, {}));
  loop().work(
      Priority::High, [=, files = &app().files] { *paths = copyInto(scratch, *paths, *files); },
      [=, self = Weak<HandedOverFiles>(this)] {
        if (self) self->load(*paths, scratch);
      });
}

void HandedOverFiles::showAlertForOpening() {
  downloading_ = make<Alert>(QString(), tr("Downloading your file"));
  downloading_->button(tr("Cancel"), Alert::CancelButton);
  downloading_->show();
}

void HandedOverFiles::load(const QStringList& copies, const QString& scratch) {
  loop().cancel(this, "alert");
  const bool cancelled = downloading_ && !downloading_->isShown();
  if (downloading_) std::exchange(downloading_, nullptr)->dismiss();
  const auto ended = [scratch, self = Weak<HandedOverFiles>(this)] {
    loop().work(Priority::Low, [scratch, files = &app().files] { files->remove(scratch); });
    if (!self) return;
    self->opening_ = false;
    self->openWaiting();
  };
  if (cancelled) return ended();
  qInfo("Will open an image");
  screen_.loadImages(copies, ended);
}
