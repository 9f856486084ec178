#include "document/store/turned_previews.h"

#include <QBuffer>

#include "services/app.h"

namespace {
constexpr int kPreviewQuality = 60;

bool turnFile(const QString& path, const char* format, int quality, Orientation orientation) {
  const QImage picture(path);
  QByteArray file;
  QBuffer buffer(&file);
  return !picture.isNull() && turnImage(picture, orientation).save(&buffer, format, quality) &&
         app().files.write(path, file);
}
}  // namespace

bool turnPreviews(const QString& package, Orientation orientation) {
  return turnFile(package + "/QuickLook/Thumbnail.png", "png", -1, orientation) &&
         turnFile(package + "/QuickLook/Preview.jpg", "jpg", kPreviewQuality, orientation);
}

Orientation simplifyOrientation(Orientation from, Orientation to) {
  constexpr int kTable[4][4] = {{0, 1, 2, 3}, {1, 1, 3, 2}, {3, 2, 2, 1}, {2, 3, 1, 3}};
  return Orientation(kTable[int(from)][int(to)]);
}

Orientation realOrientation(Orientation from, Orientation applied) {
  return applied == Orientation::Upright ? applied : orientationAfter(from, applied);
}
