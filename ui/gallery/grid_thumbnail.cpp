#include "ui/gallery/grid_thumbnail.h"

#include <QFileInfo>
#include <QImageReader>

#include "document/flatten.h"

namespace {
constexpr qint64 kMostPixels = 4096 * 4096;  // a file that claims more isn't a thumbnail

QStringList filesOf(const DrawingEntry& drawing, ThumbnailSize size) {
  const QString small = "Thumbnail.png";
  if (!drawing.path.endsWith("/QuickLook/" + small)) return {drawing.path};
  const QString large = drawing.path.chopped(small.size()) + "Preview.jpg";
  return size == ThumbnailSize::Cell ? QStringList{drawing.path, large} : QStringList{large, drawing.path};
}

QImage readPicture(const QString& path) {
  QImageReader reader(path);
  reader.setDecideFormatFromContent(true);  // older previews hold PNG data
  const QSize size = reader.size();
  return size.isEmpty() || qint64(size.width()) * size.height() > kMostPixels ? QImage() : reader.read();
}

// So that the main thread only has to show it.
QImage prepared(const QImage& picture, int orientation) {
  return turnImage(picture, orientation).convertToFormat(QImage::Format_ARGB32_Premultiplied);
}
}  // namespace

Thumbnail readThumbnail(const DrawingEntry& drawing, ThumbnailSize size, const QDateTime& known) {
  if (drawing.block) return {prepared(drawing.block(), drawing.orientation)};
  for (const QString& path : filesOf(drawing, size)) {
    const QFileInfo file(path);
    if (!file.isFile()) continue;
    if (known.isValid() && file.lastModified() == known) return {.date = known};
    if (const QImage picture = readPicture(path); !picture.isNull())
      return {prepared(picture, drawing.orientation), file.lastModified()};
  }
  return {};
}
