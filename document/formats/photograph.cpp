#include "document/formats/photograph.h"

#include <QColorSpace>

#include "document/formats/color_profile.h"
#include "document/formats/foreign_jpeg.h"
#include "document/formats/foreign_tiff.h"
#include "document/formats/jpeg_scans.h"
#include "document/formats/png_profile.h"
#include "document/formats/psd_file.h"
#include "document/orientation.h"
#include "document/package/memory.h"
#include "document/package/watchdog.h"

namespace {

qint64 areaOf(QSize size) { return qint64(size.width()) * size.height(); }

int bytesOfPixel(QImage::Format format) {
  return std::max<int>(4, QImage::toPixelFormat(format).bitsPerPixel() / 8);  // fewer become four on the canvas
}

// The toolkit allocates 128 MB at most, which keeps every other picture of the program small. So the place for this one
// is there before.
QImage read(QImageReader& reader, QSize size) {
  QImage picture(size, reader.imageFormat());
  return reader.read(&picture) && Watchdog::mayGoOn() ? picture : QImage();
}

void convertPngToSrgb(QImage& picture, QIODevice& file) {
  if (const QByteArray profile = colorProfileOfPng(file); !profile.isEmpty()) return convertToSrgb(picture, profile);
  constexpr int kOfGamma = 12;  // most files that name a gamma alone mean sRGB, which is darker by that in places
  convertToSrgb(picture, picture.colorSpace().iccProfile(), kOfGamma);
}

QImage turned(QImage picture, QImageIOHandler::Transformations how) {
  picture = picture.mirrored(how & QImageIOHandler::TransformationMirror, how & QImageIOHandler::TransformationFlip);
  return how & QImageIOHandler::TransformationRotate90 ? turnImage(picture, Orientation::Clockwise) : picture;
}

std::variant<QImage, PhotographFault> readJpeg(QImageReader& reader, QSize fitting) {
  constexpr int kInks = 4, kCoefficients = 6;  // bytes of a pixel that a progressive one keeps until its last scan
  QIODevice& file = *reader.device();
  const qint64 place = file.pos();
  file.seek(0);
  const JpegOutline outline = outlineOfJpeg(file);
  if (outline.scans > kMostJpegScans) return PhotographFault::Damaged;
  if (!canBeRead(reader.size(), outline.scans > 1 ? kCoefficients : 1)) return PhotographFault::TooLarge;
  if (!outline.isWhole && !hasAllPixels(file)) return PhotographFault::Damaged;
  if (outline.colors == kInks) return readJpegOfInks(file, fitting);
  file.seek(place);
  if (fitting != reader.size()) reader.setScaledSize(fitting);  // its decoder never has the whole of it
  return read(reader, fitting);
}

std::variant<QImage, PhotographFault> readOther(QImageReader& reader) {
  constexpr int kForeign = 8;  // bytes of a pixel
  const bool isForeign = reader.format() == "tiff" && isForeignTiff(*reader.device());
  if (!canBeRead(reader.size(), isForeign ? kForeign : bytesOfPixel(reader.imageFormat())))
    return PhotographFault::TooLarge;
  if (!isForeign) return read(reader, reader.size());
  const QImage picture = readForeignTiff(*reader.device());
  if (picture.isNull()) return PhotographFault::ForeignTiff;
  return picture;
}

}  // namespace

QSize fittingSize(QSize picture, int longestSide) {
  constexpr int kLayers = 2;
  const qint64 most = std::min<qint64>(psd::kMostCanvasPixels, mostCanvasPixels(kLayers));
  while (std::max(picture.width(), picture.height()) > longestSide || areaOf(picture) > most)
    picture = QSize(picture.width() / 2, picture.height() / 2).expandedTo({1, 1});
  return picture;
}

bool canBeRead(QSize picture, int bytesOfPixel) {
  constexpr qint64 kMostPixels = 400'000'000;  // some seconds of unpacking
  return areaOf(picture) <= std::min<qint64>(kMostPixels, memoryOfComputer() / 2 / bytesOfPixel);
}

std::variant<QImage, PhotographFault> readPhotograph(QImageReader& reader, int longestSide) {
  const QSize size = reader.size();
  if (size.isEmpty()) return PhotographFault::Damaged;
  const QByteArray format = reader.format();  // it is forgotten afterwards
  const auto transformation = reader.transformation();
  reader.setAutoTransform(false);  // a picture that the toolkit turns by a quarter loses its profile
  auto read = format == "jpeg" ? readJpeg(reader, fittingSize(size, longestSide)) : readOther(reader);
  auto* const picture = std::get_if<QImage>(&read);
  if (!picture) return read;
  if (picture->isNull()) return PhotographFault::Damaged;
  if (const QSize fitting = fittingSize(picture->size(), longestSide); fitting != picture->size())
    *picture = picture->scaled(fitting, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
  if (format == "png")
    convertPngToSrgb(*picture, *reader.device());
  else
    convertToSrgb(*picture, picture->colorSpace().iccProfile());
  return turned(std::move(*picture), transformation);
}
