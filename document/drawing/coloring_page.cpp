#include "document/drawing/coloring_page.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QPainter>

#include "document/engine_images.h"
#include "document/package/png.h"
#include "services/files.h"
#include "services/regular_file.h"

namespace {

constexpr auto kLayerFormat = QImage::Format_RGBA8888_Premultiplied;

Bytes stretched(const QImage& image, QSize size) {
  return image.isNull() ? Bytes() : bytesOf(image.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
}

QImage underOutline(const QImage& colouring, const QImage& outline) {
  if (colouring.isNull() || outline.isNull()) return outline;
  QImage result =
      colouring.scaled(outline.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation).convertToFormat(kLayerFormat);
  QPainter(&result).drawImage(result.rect(), outline);
  return result;
}

}  // namespace

bool ColoringPage::setColouringAside(Files& files) const {
  for (const QString& path : {colouring, thumbnail}) {
    if (!QFileInfo::exists(path)) continue;
    files.remove(path + ".damaged");
    if (!files.move(path, path + ".damaged")) return false;
  }
  return true;
}

QImage ColoringPage::picture() const {
  const QImage saved(thumbnail);
  return saved.isNull() ? underOutline(QImage(colouring), QImage(outline + "@2x.png")) : saved;
}

ColoringPage::Layers ColoringPage::read(QSize canvas, double screenScale) const {
  const char* const scale = screenScale > 2.5 ? "@3x" : screenScale > 1.5 ? "@2x" : "";
  Layers layers{.outline = stretched(QImage(outline + scale + ".png"), canvas)};
  if (!QFileInfo::exists(colouring)) return layers;
  const auto saved = decodePng(readRegularFile(colouring));
  if (saved) layers.colouring = stretched(imageWithPixels(saved->pixels, saved->size), canvas);
  layers.damaged = !saved;
  return layers;
}

bool ColoringPage::write(const Files& files, QSize canvas, const Bytes& pixels) const {
  auto remove = [&](const QString& path) { return !QFileInfo::exists(path) || files.remove(path); };
  if (!pixels) return remove(thumbnail) && remove(colouring);
  const QByteArray file = encodePng(canvas, pixels);
  if (file.isEmpty() || !QDir().mkpath(QFileInfo(colouring).path()) || !files.write(colouring, file)) return false;
  const QImage small = underOutline(imageWithPixels(pixels, canvas), QImage(outline + ".png"));
  // Without one, lists draw the page from the colouring.
  if (small.isNull() || !files.write(thumbnail, encodePng(small.size(), stretched(small, small.size()))))
    remove(thumbnail);
  return true;
}
