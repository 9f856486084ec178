#include "document/package/desktop_thumbnail.h"

#include <QBuffer>
#include <QCryptographicHash>
#include <QDir>
#include <QUrl>

#include "document/engine_images.h"
#include "document/orientation.h"
#include "document/package/package.h"
#include "services/app.h"

namespace {

constexpr int kSide = 256;  // pixels, of the cache's "large" pictures

// File managers must arrive at the same text, to the letter.
QByteArray addressOf(const QString& path) { return "file://" + QUrl::toPercentEncoding(path, "/!$&'()*+,=:@"); }

QString cacheFolder() { return QFileInfo(app().files.caches).path() + "/thumbnails"; }

bool makePrivateFolder(const QString& path) {
  return QFileInfo(path).isDir() || QDir().mkdir(path, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
}

}  // namespace

QImage uprightThumbnail(const QString& package) {
  const QString contents = packageContents(package);
  const auto picture = decodePng(readPackageEntry(contents + "/QuickLook/Thumbnail.png"));
  if (!picture) return {};
  return turnImage(imageWithPixels(picture->pixels, picture->size),
                   orientationFromNumber(readPackageProperties(contents).value("Orientation").toInt()));
}

QImage uprightPreview(const QString& package) {
  const QString contents = packageContents(package);
  return turnImage(QImage::fromData(readPackageEntry(contents + "/QuickLook/Preview.jpg"), "JPG"),
                   orientationFromNumber(readPackageProperties(contents).value("Orientation").toInt()));
}

QString desktopThumbnailPath(const QString& package) {
  return cacheFolder() + "/large/" + QCryptographicHash::hash(addressOf(package), QCryptographicHash::Md5).toHex() +
         ".png";
}

void publishDesktopThumbnail(const QString& package) {
  const QDateTime modified = QFileInfo(package).lastModified();  // first: a later save makes the picture invalid
  QImage image = uprightThumbnail(package);
  if (image.isNull()) return;
  image = image.scaled(kSide, kSide, Qt::KeepAspectRatio, Qt::SmoothTransformation);
  image.setText("Thumb::URI", addressOf(package));
  image.setText("Thumb::MTime", QString::number(modified.toSecsSinceEpoch()));
  QByteArray file;
  QBuffer buffer(&file);
  if (!makePrivateFolder(cacheFolder()) || !makePrivateFolder(cacheFolder() + "/large") ||
      !image.save(&buffer, "png") || !Files::writeWhole(desktopThumbnailPath(package), file))
    qInfo("The desktop got no thumbnail of %s", qPrintable(package));
}
