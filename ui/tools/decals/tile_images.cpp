#include "ui/tools/decals/tile_images.h"

#include "kit/view.h"
#include "ui/canvas/fill/gradient_tool.h"
#include "ui/canvas/import/picture.h"

namespace {
constexpr int kCheckerCells = 8;

QImage filled(QSize size, const QColor& color) {
  QImage image(size, QImage::Format_ARGB32_Premultiplied);
  image.fill(color);
  return image;
}

QImage checker(QSize size) {
  QImage cells = filled({kCheckerCells, kCheckerCells}, Qt::white);
  for (int y = 0; y < kCheckerCells; ++y)
    for (int x = y % 2; x < kCheckerCells; x += 2) cells.setPixel(x, y, qRgb(230, 230, 230));
  return cells.scaled(size);
}

// Points by which a picture is moved up, so that its best part is seen.
double liftOf(const QString& name) {
  for (const auto& [word, lift] : {std::pair{"Arbres", 30}, {"Nuages", 50}, {"flowers", 70}})
    if (name.contains(word)) return lift;
  return 0;
}
}  // namespace

QImage plainTileImage(QSize size, const QColor& color, double opacity) {
  QColor paint = color;
  paint.setAlphaF(float(opacity));
  return filled(size, paint);
}

QImage maskTileImage(QSize size, const QString& path, const QColor& color) {
  QImage tile = filled(size, Qt::transparent);
  const QImage mask(path);
  if (mask.isNull()) return tile;
  QPainter painter(&tile);
  Image(maskFilledWithColor(mask, color)).draw(painter, fitted(mask.size(), tile.rect(), Fill::AspectFit));
  return tile;
}

QImage gradientTileImage(QSize size, const GradientSettings& gradient, double opacity, double dotWidth) {
  const QPointF middle = QRectF({}, size).center(), left(0, middle.y()), right(size.width(), middle.y());
  QPointF start = left, end = right;  // as a finger would draw it
  if (gradient.index == GradientSettings::RadialFading || gradient.index == GradientSettings::RadialTwoColors)
    start = middle;
  const auto pixels = gradientPixels(gradient, opacity, start, end, size, dotWidth);

  const bool fades = gradient.index <= GradientSettings::RadialFading;
  QImage tile = fades ? checker(size) : filled(size, Qt::transparent);
  QPainter(&tile).drawImage(0, 0,
                            QImage(pixels.data(), size.width(), size.height(), QImage::Format_RGBA8888_Premultiplied));
  return tile;
}

QImage rollerTileImage(QSize size, const QString& name, const Image& picture, const QColor& color,
                       const QColor& harmonic) {
  QImage tile = filled(size, color);
  if (picture.isNull()) return tile;
  const bool motif = name.contains("motif", Qt::CaseInsensitive) && !name.contains("couleur", Qt::CaseInsensitive);
  const QRectF place = fitted(picture.pixels.size(), tile.rect(), Fill::Center);
  QPainter(&tile).drawImage(place.translated(0, -liftOf(name) * picture.scale),
                            motif ? maskFilledWithColor(picture.pixels, harmonic) : picture.pixels);
  return tile;
}
