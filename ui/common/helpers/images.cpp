#include "ui/common/helpers/images.h"

#include <cmath>

namespace {

double longerSide(const Image& image) { return std::max(image.size().width(), image.size().height()); }

}  // namespace

Image imageOfColor(const QColor& color, QSizeF size, double scale) {
  return drawImage(size, scale, [&](QPainter& painter) { painter.fillRect(QRectF({}, size), color); });
}

Image fixOrientation(const Image& image) {
  Image upright = image;
  upright.pixels = image.upright();
  upright.orientation = 0;
  return upright;
}

Image resized(const Image& image, QSizeF size, double scale, Qt::TransformationMode quality) {
  if (image.isNull()) return {};
  if (scale <= 0) scale = image.scale;
  return {image.upright().scaled((size * scale).toSize(), Qt::IgnoreAspectRatio, quality), scale};
}

Image resizedToMatch(const Image& image, const Image& other) { return resized(image, other.size(), other.scale); }

QSizeF fittedSize(const Image& image, double maxDimension) {
  const double longer = longerSide(image);
  if (maxDimension > longer || image.isNull()) return image.size();
  const QSizeF exact = image.size() * maxDimension / longer;
  return {std::trunc(exact.width()), std::trunc(exact.height())};
}

Image downscaled(const Image& image, double maxDimension, double scale, Qt::TransformationMode quality) {
  if (maxDimension >= longerSide(image)) return image;
  return resized(image, fittedSize(image, maxDimension).expandedTo({1, 1}), scale, quality);
}

Image blendedWithMask(const Image& image, const Image& mask) {
  if (mask.isNull()) return {};
  return drawImage(image.size(), image.scale, [&](QPainter& painter) {
    withMask(painter, mask, QRectF({}, mask.size()),
             [&](QPainter& masked) { image.draw(masked, QRectF({}, image.size())); });
  });
}
