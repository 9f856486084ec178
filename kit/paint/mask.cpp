#include <algorithm>
#include <cmath>

#include "kit/paint/image.h"

namespace {

constexpr int kTraces = 8;  // JPEG leaves such brightness beside an edge

bool hasTransparentPixels(const QImage& argb) {
  for (int y = 0; y < argb.height(); ++y) {
    auto line = reinterpret_cast<const QRgb*>(argb.constScanLine(y));
    if (std::any_of(line, line + argb.width(), [](QRgb pixel) { return qAlpha(pixel) < 255; })) return true;
  }
  return false;
}

}  // namespace

QImage maskOf(const QImage& picture) {
  if (picture.format() == QImage::Format_Alpha8) return picture;
  QImage argb = picture.convertToFormat(QImage::Format_ARGB32);
  if (picture.hasAlphaChannel() && hasTransparentPixels(argb)) return argb.convertToFormat(QImage::Format_Alpha8);
  QImage mask(picture.size(), QImage::Format_Alpha8);
  for (int y = 0; y < mask.height(); ++y) {
    auto from = reinterpret_cast<const QRgb*>(argb.constScanLine(y));
    std::transform(from, from + mask.width(), mask.scanLine(y), [](QRgb pixel) {
      int brightness = qGray(pixel);
      return uchar(brightness < kTraces ? 0 : brightness);
    });
  }
  return mask;
}

void withMask(QPainter& painter, const Image& mask, const QRectF& into, const std::function<void(QPainter&)>& draw) {
  double scale = std::sqrt(std::abs(painter.deviceTransform().determinant()));
  Image layer = drawImage(into.size(), scale, [&](QPainter& inner) {
    inner.translate(-into.topLeft());
    inner.save();
    draw(inner);
    inner.restore();
    inner.setCompositionMode(QPainter::CompositionMode_DestinationIn);
    inner.drawImage(into, maskOf(mask.upright()));
  });
  layer.draw(painter, into);
}
