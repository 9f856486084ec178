#include "sharing/community/records/pictures.h"

#include <QBuffer>
#include <QCache>
#include <QDeadlineTimer>
#include <QImageReader>
#include <QMutex>
#include <QPainter>

#include "document/formats/jpeg_scans.h"
#include "document/orientation.h"
#include "services/app.h"

namespace community {
namespace {

// A file that ends when its time is over, which ends its decoder.
class TimedFile : public QIODevice {
 public:
  TimedFile(const QByteArray& file, std::chrono::milliseconds limit) : file_(file), deadline_(limit) {
    open(ReadOnly | Unbuffered);
  }
  qint64 size() const override { return file_.size(); }
  bool wasCut() const { return wasCut_; }

 protected:
  qint64 readData(char* to, qint64 most) override {
    wasCut_ = wasCut_ || deadline_.hasExpired();
    if (wasCut_) return -1;
    const QByteArrayView part = QByteArrayView(file_).sliced(pos()).first(std::min(most, size() - pos()));
    std::ranges::copy(part, to);
    return part.size();
  }
  qint64 writeData(const char*, qint64) override { return -1; }

 private:
  QByteArray file_;
  QDeadlineTimer deadline_;
  bool wasCut_ = false;
};

struct PictureQueue : Queue {
  explicit PictureQueue(App& app) : Queue(1, app.loop) {}
};

}  // namespace

Queue& pictureQueue() { return app().shared<PictureQueue>(); }

QImage decodePicture(const QByteArray& file, PictureSides sides, std::chrono::milliseconds limit) {
  constexpr qint64 kMostPixels = 8192 * 8192;
  bool isJpeg = file.startsWith("\xff\xd8");
  if (!isJpeg && !file.startsWith("\x89PNG")) return {};
  TimedFile timed(file, limit);
  if (isJpeg && hasTooManyScans(timed)) return {};
  QImageReader reader(&timed, isJpeg ? "jpeg" : "png");
  reader.setAutoTransform(true);
  QSize size = reader.size();
  const int side = std::max(size.width(), size.height());
  if (size.isEmpty() || side > sides.refusedAbove || qint64(size.width()) * size.height() > kMostPixels) return {};
  if (side > sides.reducedTo)
    reader.setScaledSize(size.scaled(sides.reducedTo, sides.reducedTo, Qt::KeepAspectRatio).expandedTo({1, 1}));
  const QImage picture = reader.read();
  return timed.wasCut() ? QImage() : picture;  // the rest of a JPEG would be grey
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
  return jpegOf(scaleImage(image, size), quality);
}

QImage rotateImage(const QImage& image, bool clockwise) {
  return turnImage(image, clockwise ? Orientation::Clockwise : Orientation::Anticlockwise);
}

QImage getEmptyImageWithSize(QSize size, const QColor& color) {
  constexpr qint64 kBytesRemembered = 8 << 20;
  static QMutex mutex;
  static QCache<std::pair<QSize, QRgb>, QImage> sheets(kBytesRemembered);
  QMutexLocker lock(&mutex);
  const std::pair key(size, color.rgba());
  if (const QImage* sheet = sheets.object(key)) return *sheet;
  QImage sheet(size, QImage::Format_ARGB32_Premultiplied);
  if (sheet.isNull()) return {};
  sheet.fill(color);
  sheets.insert(key, std::make_unique<QImage>(sheet).release(), sheet.sizeInBytes());
  return sheet;
}

QImage getAdjustedFillerImageForSize(QSize size) {
  return getEmptyImageWithSize(size.scaled(512, 512, Qt::KeepAspectRatio).expandedTo({1, 1}));
}

QSize estimateNewSize(QSize size, const QImage& image) {
  if (image.isNull()) return {};
  const double shape = double(image.width()) / image.height();
  return shape > 1 ? QSize(qRound(size.height() * shape), size.height())
                   : QSize(size.width(), qRound(size.width() / shape));
}

QImage scaleImage(const QImage& image, QSize size) {
  return image.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}

QImage scaleImageProportionallyToSize(const QImage& image, QSize size) {
  return scaleImage(image, estimateNewSize(size, image));
}

QImage scaleImageWithData(const QByteArray& file, QSize size) {
  return scaleImageProportionallyToSize(decodePicture(file), size);
}

}  // namespace community
