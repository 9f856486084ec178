#include "document/formats/photograph.h"

#include "document/formats/color_profile.h"
#include "document/formats/psd_file.h"
#include "document/package/package.h"

namespace {

constexpr qint64 kMostJpegPixels = 400'000'000;  // some seconds of unpacking

qint64 areaOf(QSize size) { return qint64(size.width()) * size.height(); }

// The toolkit allocates no more than this for one picture.
qint64 mostPixelsAtOnce() { return (qint64(QImageReader::allocationLimit()) << 20) / 4; }

}  // namespace

QSize fittingSize(QSize picture, int longestSide) {
  constexpr int kLayers = 2;
  const qint64 most = std::min<qint64>({psd::kMostCanvasPixels, mostCanvasPixels(kLayers), mostPixelsAtOnce()});
  while (std::max(picture.width(), picture.height()) > longestSide || areaOf(picture) > most)
    picture = QSize(picture.width() / 2, picture.height() / 2).expandedTo({1, 1});
  return picture;
}

std::variant<QImage, PhotographFault> readPhotograph(QImageReader& reader, int longestSide) {
  const QSize size = reader.size();
  if (size.isEmpty()) return PhotographFault::Damaged;
  const bool isJpeg = reader.format() == "jpeg";
  if (areaOf(size) > (isJpeg ? kMostJpegPixels : mostPixelsAtOnce())) return PhotographFault::TooLarge;
  const QSize fitting = fittingSize(size, longestSide);
  if (isJpeg && fitting != size) reader.setScaledSize(fitting);  // its decoder never has the whole of it
  reader.setAutoTransform(true);
  QImage picture = reader.read();
  if (picture.isNull()) return PhotographFault::Damaged;
  if (!isJpeg && fitting != size)
    picture = picture.scaled(fittingSize(picture.size(), longestSide), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
  convertToSrgb(picture, picture.colorSpace());
  return picture;
}
