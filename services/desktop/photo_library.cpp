#include "services/desktop/photo_library.h"

#include <QDir>
#include <QFileInfo>

#include "services/app.h"
#include "services/desktop/desktop.h"
#include "services/settings.h"

namespace {

// Makes an empty file under the first free name, so that nobody else can take it. Empty: the folder refuses.
QString reserve(const QString& folder, const QString& fileName) {
  const QFileInfo wish(fileName);
  const QString ending = wish.suffix().isEmpty() ? QString() : "." + wish.suffix();
  for (int number = 1;; ++number) {
    const QString name = number == 1 ? fileName : wish.completeBaseName() + " " + QString::number(number) + ending;
    const QFileInfo place(folder + "/" + name);
    if (QFile(place.filePath()).open(QIODevice::NewOnly)) return place.filePath();
    if (!place.exists() && !place.isSymLink()) return {};
  }
}

QString addPicture(const QString& folder, const QString& fileName, const QByteArray& data) {
  if (fileName.isEmpty() || data.isEmpty() || !QDir().mkpath(folder)) return {};
  const QString path = reserve(folder, fileName);
  if (path.isEmpty() || Files::writeWhole(path, data)) return path;
  QFile::remove(path);
  return {};
}

}  // namespace

QString photoLibraryFolder() {
  return settings().isSet("photos/folder") ? settings().text("photos/folder") : desktop().picturesFolder();
}

void saveToAlbum(const QString& album, const QString& fileName, const QByteArray& data,
                 std::function<void(std::optional<Error>, const QString&)> done) {
  const QString folder = QDir::cleanPath(photoLibraryFolder() + "/" + Files::plainName(album));
  const auto path = std::make_shared<QString>();
  const int task = app().beginBackgroundTask();
  loop().work(
      Priority::Normal, [=, name = Files::plainName(fileName)] { *path = addPicture(folder, name, data); },
      [=, done = std::move(done)] {
        app().endBackgroundTask(task);
        std::optional<Error> error;
        if (path->isEmpty())
          error = Error{"Desktop", 2, tr("The picture can't be saved in %1.").arg(folder).toStdString()};
        if (done) done(error, *path);
      });
}
