#include "sharing/community/records/pictures.h"

#include <QBuffer>
#include <QImageReader>
#include <QPainter>

#include "document/orientation.h"

namespace community {

QImage decodePicture(const QByteArray& file) {
  constexpr qint64 kMostPixels = 8192 * 8192;
  bool isJpeg = file.startsWith("\xff\xd8");
  if (!isJpeg && !file.startsWith("\x89PNG")) return {};
  QBuffer buffer;
  buffer.setData(file);
  QImageReader reader(&buffer, isJpeg ? "jpeg" : "png");
  reader.setAutoTransform(true);
  QSize size = reader.size();
  if (size.isEmpty() || qint64(size.width()) * size.height() > kMostPixels) return {};
  return reader.read();
}

QByteArray jpegOf(const QImage& image, int quality) {
  if (image.isNull()) return {};
  QImage opaque(image.size(), QImage::Format_RGB32);
  opaque.fill(Qt::white);
  QPainter(&opaque).drawImage(opaque.rect(), image);
  QBuffer buffer;
  return opaque.save(&buffer, "jpeg", quality) ? buffer.data() : QByteArray();
}

QByteArray createReduceVersionOf(const QImage& image, int longestSide, int quality) {
  if (std::max(image.width(), image.height()) <= longestSide) return jpegOf(image, quality);
  QSize size = image.size().scaled(longestSide, longestSide, Qt::KeepAspectRatio).expandedTo({1, 1});
  return jpegOf(image.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation), quality);
}

QImage rotateImage(const QImage& image, bool clockwise) {
  return turnImage(image, clockwise ? Orientation::Clockwise : Orientation::Anticlockwise);
}

}  // namespace community
