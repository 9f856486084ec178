#include "ui/canvas/import/picture.h"

#include <cmath>
#include <span>

#include "document/formats/foreign_file.h"
#include "document/formats/import.h"
#include "document/formats/photograph.h"
#include "kit/paint/image.h"

namespace {
constexpr int kSmallestCopy = 256;
constexpr int kLongestSide = 32'000;  // the painter counts in 16 bits
constexpr int kPaperWhite = 200, kModelGrey = 180;
constexpr int kCompressionNoise = 8;  // of 255, beside the edges of a JPEG mask

QRgb withoutWhite(QRgb pixel) {
  if (qAlpha(pixel) != 255) return 0;
  const int red = qRed(pixel), green = qGreen(pixel), blue = qBlue(pixel);
  if (std::min({red, green, blue}) <= kPaperWhite) return pixel;
  const double whiteness =
      std::hypot(red - kPaperWhite, green - kPaperWhite, blue - kPaperWhite) / ((255 - kPaperWhite) * std::sqrt(3.0));
  const double kept = std::pow(std::clamp(1 - whiteness, 0.0, 1.0), 2);
  return qRgba(int(kept * red), int(kept * green), int(kept * blue), int(kept * 255));
}

QRgb asModel(QRgb pixel) {
  const auto [least, most] = std::minmax({qRed(pixel), qGreen(pixel), qBlue(pixel)});
  const int grey = (kModelGrey + (255 - kModelGrey) * ((least + most) / 2) / 255) * qAlpha(pixel) / 255;
  return qRgba(grey, grey, grey, qAlpha(pixel));
}

template <class Change>
void changeEachPixel(QImage& image, Change change) {
  for (int y = 0; y < image.height(); ++y)
    for (QRgb& pixel : std::span(reinterpret_cast<QRgb*>(image.scanLine(y)), size_t(image.width())))
      pixel = change(pixel);
}
}  // namespace

ScalablePicture::ScalablePicture(const QImage& pixels) {
  if (pixels.isNull()) return;
  sizes_ << pixels.convertToFormat(pixels.hasAlphaChannel() ? QImage::Format_ARGB32_Premultiplied
                                                            : QImage::Format_RGB32);
  while (std::max(sizes_.last().width(), sizes_.last().height()) > 2 * kSmallestCopy)
    sizes_ << sizes_.last().scaled((sizes_.last().size() / 2).expandedTo({1, 1}), Qt::IgnoreAspectRatio,
                                   Qt::SmoothTransformation);
}

QImage ScalablePicture::atLeast(double width) const {
  qsizetype index = 0;
  while (index + 1 < sizes_.size() && sizes_[index + 1].width() >= width) ++index;
  return sizes_.value(index);
}

PictureFile readPicture(const QString& path) {
  const auto file = openForeignFile(path);
  if (!file) return {.problem = isTooLongToImport(path) ? PictureFile::TooLarge : PictureFile::Unreadable};
  QImageReader reader(file.get());
  reader.setDecideFormatFromContent(true);
  const auto read = readPhotograph(reader, kLongestSide);
  if (const auto* fault = std::get_if<PhotographFault>(&read))
    return {.problem = *fault == PhotographFault::TooLarge ? PictureFile::TooLarge : PictureFile::Unreadable};
  return {ScalablePicture(std::get<QImage>(read)), PictureFile::None};
}

QImage cleanWhiteOnImage(const QImage& image, bool forModel) {
  QImage clean = image.convertToFormat(QImage::Format_ARGB32_Premultiplied);
  changeEachPixel(clean,
                  [forModel](QRgb pixel) { return forModel ? asModel(withoutWhite(pixel)) : withoutWhite(pixel); });
  return clean;
}

QImage maskFilledWithColor(const QImage& mask, const QColor& color) {
  QImage filled = maskOf(mask).convertToFormat(QImage::Format_ARGB32_Premultiplied);
  changeEachPixel(filled, [paint = color.rgba()](QRgb pixel) {
    const int cover = qAlpha(pixel) < kCompressionNoise         ? 0
                      : qAlpha(pixel) > 255 - kCompressionNoise ? 255
                                                                : qAlpha(pixel);
    return qPremultiply(qRgba(qRed(paint), qGreen(paint), qBlue(paint), qAlpha(paint) * cover / 255));
  });
  return filled;
}
