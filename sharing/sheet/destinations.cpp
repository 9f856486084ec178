#include "sharing/sheet/destinations.h"

#include <QFileInfo>
#include <QSaveFile>

#include "document/formats/file_errors.h"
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

void saveNextPhoto(QStringList files, Finish finish) {
  if (files.isEmpty()) return finish(true);
  const QString path = files.takeFirst();
  QFile file(path);
  const QByteArray png = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
  saveToAlbum("Quillora", QFileInfo(path).fileName(), png, [=](std::optional<Error> error, const QString&) {
    if (!error) return saveNextPhoto(files, finish);
    tellError(tr("Photo Library"),
              tr("Error while exporting your drawing to the camera roll.\n\nQuit this app, then go "
                 "to Settings -> Privacy -> Photos to obtain permission.") +
                  "\n\n" + QString::fromStdString(error->text));
    finish(false);
  });
}

Finish discarding(const Exported& exported, Finish finish) {
  return [=](bool completed) {
    exported.discard();
    finish(completed);
  };
}

}  // namespace

QString freePlace(const QString& wish) {
  const QString ending = wish.endsWith(".qlk") || wish.endsWith(".png") ? wish.right(4) : "";
  QString path = wish;
  for (int number = 2; QFileInfo::exists(path); ++number)
    path = wish.chopped(ending.size()) + ' ' + QString::number(number) + ending;
  return path;
}

void shareFileAtURL(const Exported& exported, Finish finish) {
  desktop().choosePlaceToSave(QFileInfo(exported.path).fileName(), [=](const QString& place) {
    if (place.isEmpty()) return discarding(exported, finish)(false);
    const auto copy = [from = exported.path, place, files = &app().files] {
      const bool copied =
          QFileInfo(from).isDir() ? files->copyForOthers(from, freePlace(place)) : replaceFile(from, place);
      return copied ? std::nullopt : std::optional(notWrittenError());
    };
    workBehind(Waiting(), copy, discarding(exported, finish));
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
  saveNextPhoto(exported.files, discarding(exported, [=](bool completed) {
                  waiting.end();
                  if (completed) showDone("Images", tr("Saved"));
                  finish(completed);
                }));
}
