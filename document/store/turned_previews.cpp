#include "document/store/turned_previews.h"

#include <QBuffer>

#include "services/app.h"
#include "services/regular_file.h"

namespace {
constexpr int kPreviewQuality = 60;

// Empty: it can't be read.
QByteArray turnedFile(const QString& path, const char* format, int quality, Orientation orientation) {
  QByteArray file;
  QBuffer buffer(&file);
  return turnImage(readImageFile(path), orientation).save(&buffer, format, quality) ? file : QByteArray();
}
}  // namespace

bool turnPreviews(const QString& package, Orientation orientation) {
  const QString thumbnail = package + "/QuickLook/Thumbnail.png", preview = package + "/QuickLook/Preview.jpg";
  const QByteArray png = turnedFile(thumbnail, "png", -1, orientation);
  const QByteArray jpeg = turnedFile(preview, "jpg", kPreviewQuality, orientation);
  return !png.isEmpty() && !jpeg.isEmpty() && app().files.write(thumbnail, png) && app().files.write(preview, jpeg);
}

Orientation simplifyOrientation(Orientation from, Orientation to) {
  constexpr int kTable[4][4] = {{0, 1, 2, 3}, {1, 1, 3, 2}, {3, 2, 2, 1}, {2, 3, 1, 3}};
  return Orientation(kTable[int(from)][int(to)]);
}

Orientation realOrientation(Orientation from, Orientation applied) {
  return applied == Orientation::Upright ? applied : orientationAfter(from, applied);
}
