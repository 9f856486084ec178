#include "ui/grid/grid_thumbnail.h"

#include <QFileInfo>

#include "document/package/flatten.h"
#include "services/regular_file.h"

namespace {
constexpr qint64 kMostPixels = 4096 * 4096;  // a file that claims more isn't a thumbnail
constexpr int kLongestSide = 1024;           // of one that is made here

QStringList filesOf(const DrawingEntry& drawing, ThumbnailSize size) {
  if (packageOf(drawing) == drawing.path) return {drawing.path};
  const QString contents = drawing.ubiquitousUrl.isEmpty() ? packageOf(drawing) : drawing.ubiquitousUrl;
  const QString small = contents + "/QuickLook/Thumbnail.png", large = contents + "/QuickLook/Preview.jpg";
  QStringList files = size == ThumbnailSize::Cell ? QStringList{small, large} : QStringList{large, small};
  if (!drawing.isWaiting) files << contents;  // half of its layers would be another picture
  return files;
}

QImage readPicture(const QString& path) {
  const QSize size = imageSizeOfFile(path);
  return size.isEmpty() || qint64(size.width()) * size.height() > kMostPixels ? QImage() : readImageFile(path);
}

QImage pictureOfLayers(const QString& package) {
  const QImage whole = flattenPackage(package);
  if (std::max(whole.width(), whole.height()) <= kLongestSide) return whole;
  return whole.scaled(kLongestSide, kLongestSide, Qt::KeepAspectRatio, Qt::SmoothTransformation);
}

// So that the main thread only has to show it.
QImage prepared(const QImage& picture, Orientation orientation) {
  return turnImage(picture, orientation).convertToFormat(QImage::Format_ARGB32_Premultiplied);
}
}  // namespace

QString packageOf(const DrawingEntry& drawing) {
  const QString inside = "/QuickLook/Thumbnail.png";
  return drawing.path.endsWith(inside) ? drawing.path.chopped(inside.size()) : drawing.path;
}

Thumbnail readThumbnail(const DrawingEntry& drawing, ThumbnailSize size, const QDateTime& known) {
  if (drawing.block) return {prepared(drawing.block(), drawing.orientation)};
  for (const QString& path : filesOf(drawing, size)) {
    const QFileInfo file(path);
    if (!file.isFile() && !file.isDir()) continue;
    if (known.isValid() && file.lastModified() == known) return {.date = known};
    if (const QImage picture = file.isDir() ? pictureOfLayers(path) : readPicture(path); !picture.isNull())
      return {prepared(picture, drawing.orientation), file.lastModified()};
  }
  return {};
}
