#include "sharing/sheet/destinations.h"

#include <QDir>
#include <QFileInfo>
#include <QSaveFile>
#include <QUuid>

#include "document/formats/file_errors.h"
#include "document/formats/pdf.h"
#include "document/package/building_site.h"
#include "kit/controls/alert.h"
#include "services/app.h"
#include "services/desktop/desktop.h"
#include "services/desktop/photo_library.h"
#include "services/settings.h"

namespace {

using Finish = QuilloraActivity::Finish;

bool replaceFile(const QString& from, const QString& to) {
  constexpr qint64 kChunk = 1 << 20;
  QFile source(from);
  QSaveFile target(to);
  if (!source.open(QIODevice::ReadOnly) || !target.open(QIODevice::WriteOnly)) return false;
  while (!source.atEnd())
    if (target.write(source.read(kChunk)) <= 0) return false;
  return target.commit();
}

using Saved = std::function<void(const QString& lastPath)>;  // empty: one couldn't be saved, and the user knows

void saveNextPhoto(QStringList files, const Saved& done, const QString& lastPath = {}) {
  if (files.isEmpty()) return done(lastPath);
  const QString path = files.takeFirst();
  QFile file(path);
  const QByteArray png = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
  saveToAlbum("Quillora", QFileInfo(path).fileName(), png, [=](std::optional<Error> error, const QString& saved) {
    if (!error) return saveNextPhoto(files, done, saved);
    tellError(tr("Photo Library"),
              tr("Error while exporting your drawing to the camera roll.\n\nQuit this app, then go "
                 "to Settings -> Privacy -> Photos to obtain permission.") +
                  "\n\n" + QString::fromStdString(error->text));
    done({});
  });
}

Finish discarding(const Exported& exported, Finish finish) {
  return [=](bool completed) {
    exported.discard();
    finish(completed);
  };
}

// Built beside, so that the old one goes only when the new one is whole.
bool replacePackage(const QString& from, const QString& to, const Files& files) {
  const QString built = QFileInfo(to).path() + "/." + QUuid::createUuid().toString(QUuid::Id128) + ".part";
  const bool replaced = files.copyForOthers(from, built) && replaceDrawing(to, built);
  if (!replaced) files.remove(built);
  return replaced;
}

// Answers where it lies. Empty: it couldn't be written.
QString copyToPlace(const QString& from, const QString& to, const Files& files) {
  if (from.endsWith(".png") && to.endsWith(".pdf", Qt::CaseInsensitive)) return writePdf({from}, to) ? QString() : to;
  if (!QFileInfo(from).isDir()) return replaceFile(from, to) ? to : QString();
  if (isPackageName(from) && QFileInfo(to).isDir()) return replacePackage(from, to, files) ? to : QString();
  const QString free = freePlace(to);
  return files.copyForOthers(from, free) ? free : QString();
}

void showSaved(const QString& path) {
  QString shown = path;
  if (const QString home = QDir::homePath() + '/'; path.startsWith(home)) shown = "~/" + path.sliced(home.size());
  showDone("Images", tr("Saved"), shown);
}

void copyTo(const QString& place, const Exported& exported, const Finish& finish) {
  const auto saved = std::make_shared<QString>();
  const auto copy = [=, from = exported.path, files = &app().files] {
    *saved = copyToPlace(from, place, *files);
    return saved->isEmpty() ? std::optional(notWrittenError()) : std::nullopt;
  };
  workBehind(Waiting(), copy, [=](bool worked) {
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
  // They go after a day. Who works on one there is asked for another place to save it in.
  for (const QString& file : exported.files) QFile::setPermissions(file, QFile::ReadOwner);
  const bool opened = desktop().openFile(exported.path);
  if (!opened) tellError(tr("Open in..."), tr("No program on this computer opens this kind of file."));
  finish(opened);
}

void attachToMail(const Exported& exported, Finish finish) {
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
  saveNextPhoto(exported.files, [=, end = discarding(exported, std::move(finish))](const QString& lastPath) {
    waiting.end();
    if (!lastPath.isEmpty()) showSaved(exported.files.size() == 1 ? lastPath : QFileInfo(lastPath).path());
    end(!lastPath.isEmpty());
  });
}
