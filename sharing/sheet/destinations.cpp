#include "sharing/sheet/destinations.h"

#include <QDir>
#include <QFileInfo>

#include "document/formats/file_errors.h"
#include "document/package/watchdog.h"
#include "kit/controls/alert.h"
#include "services/app.h"
#include "services/desktop/desktop.h"
#include "services/desktop/photo_library.h"
#include "services/settings.h"
#include "sharing/sheet/copying.h"

namespace {

using Finish = QuilloraActivity::Finish;

struct Photos {
  QStringList left, saved;
  bool isCancelled = false;
};

void discardSaved(const Photos& photos) {
  loop().work(Priority::Low, [saved = photos.saved, files = &app().files] {
    for (const QString& picture : saved) files->remove(picture);
  });
}

void saveNextPhoto(const std::shared_ptr<Photos>& photos, const Finish& done) {
  if (photos->isCancelled) discardSaved(*photos);
  if (photos->isCancelled || photos->left.isEmpty()) return done(!photos->isCancelled);
  const QString path = photos->left.takeFirst();
  QFile file(path);
  const QByteArray png = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
  saveToAlbum("Quillora", QFileInfo(path).fileName(), png, [=](std::optional<Error> error, const QString& saved) {
    if (!error) photos->saved << saved;
    if (!error || photos->isCancelled) return saveNextPhoto(photos, done);
    tellError(tr("Photo Library"),
              tr("Error while exporting your drawing to the camera roll.\n\nQuit this app, then go "
                 "to Settings -> Privacy -> Photos to obtain permission.") +
                  "\n\n" + QString::fromStdString(error->text));
    done(false);
  });
}

Finish discarding(const Exported& exported, Finish finish) {
  return [=](bool completed) {
    exported.discard();
    finish(completed);
  };
}

void showSaved(const QString& path) {
  QString shown = path;
  if (const QString home = QDir::homePath() + '/'; path.startsWith(home)) shown = "~/" + path.sliced(home.size());
  showDone("Images", tr("Saved"), shown);
}

void copyTo(const QString& place, const Exported& exported, const Finish& finish) {
  const auto saved = std::make_shared<QString>();
  const auto watchdog = std::make_shared<Watchdog>();
  const auto copy = [=, from = exported.path, files = &app().files]() -> std::optional<Error> {
    watchdog->watch([&] { *saved = copyToPlace(from, place, *files); });
    if (!saved->isEmpty()) return {};
    return watchdog->hasGivenUp() ? cancelledError() : notWrittenError();
  };
  const Waiting waiting;
  waiting.offerCancel([watchdog] { watchdog->giveUp(); });
  workBehind(waiting, copy, [=](bool worked) {
    if (worked) showSaved(*saved);
    finish(worked);
  });
}

}  // namespace

void shareFileAtURL(const Exported& exported, Finish finish) {
  desktop().choosePlaceToSave(QFileInfo(exported.path).fileName(), [=](const QString& place) {
    const Finish end = discarding(exported, finish);
    if (place.isEmpty()) return end(false);
    if (!isPackageName(exported.path) || !QFileInfo(place).isDir()) return copyTo(place, exported, end);
    const auto question =
        make<QuilloraAlertView>(tr("Replace “%1”?").arg(QFileInfo(place).fileName()),
                                tr("There is a drawing with this name in “%1”.").arg(QFileInfo(place).dir().dirName()));
    question->button(tr("Cancel"), QuilloraAlertView::CancelButton, [end] { end(false); });
    question->button(tr("Replace"), QuilloraAlertView::Destructive, [=] { copyTo(place, exported, end); });
    question->show();
  });
}

void openInOtherProgram(const Exported& exported, Finish finish) {
  exported.lend();
  // Who works on one there is asked for another place to save it in.
  for (const QString& file : exported.files) QFile::setPermissions(file, QFile::ReadOwner);
  const bool opened = desktop().openFile(exported.path);
  if (!opened) tellError(tr("Open in..."), tr("No program on this computer opens this kind of file."));
  finish(opened);
}

void attachToMail(const Exported& exported, Finish finish) {
  exported.lend();
  const QString body = QString(tr("Made with Quillora.") + '\n' + settings().text("sharing/product_page")).trimmed();
  desktop().composeMail({.subject = "Quillora", .body = body, .attachments = exported.files},
                        [finish](std::optional<Error> error) {
                          if (error) tellError(tr("Email"), QString::fromStdString(error->text));
                          finish(!error);
                        });
}

QString savingToPhotosTitle(qsizetype pictures) {
  return pictures < 2 ? tr("Save image to Photos") : tr("Save %1 images to Photos").arg(pictures);
}

void writeToPhotos(const Exported& exported, Finish finish) {
  const Waiting waiting(savingToPhotosTitle(exported.files.size()), tr("Please wait until export is done."));
  const auto photos = std::make_shared<Photos>(exported.files);
  waiting.offerCancel([photos] { photos->isCancelled = true; });
  saveNextPhoto(photos, [=, end = discarding(exported, std::move(finish))](bool completed) {
    waiting.end();
    if (completed) showSaved(photos->saved.size() == 1 ? photos->saved[0] : QFileInfo(photos->saved[0]).path());
    end(completed);
  });
}
