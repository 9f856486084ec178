#include "document/formats/package_builder.h"

#include <QPainter>
#include <thread>

#include "document/engine_images.h"
#include "document/orientation.h"
#include "document/package/memory.h"

namespace {

constexpr qint64 kMostPixelsHeld = 150'000'000;      // of pictures that are packed already
constexpr qint64 kMostPixelsTogether = 125'000'000;  // of those under way, which need up to three times their size

qint64 areaOf(QSize size) { return qint64(size.width()) * size.height(); }

// More than there are processors, so that none is idle while the last ones are packed.
size_t layersTogether(QSize canvas) {
  const qint64 fitting = kMostPixelsTogether / std::max(areaOf(canvas), qint64(1));
  return size_t(std::clamp(fitting, qint64(2), qint64(2 * std::max(1u, std::thread::hardware_concurrency()))));
}

QImage filled(QSize size, const QColor& color) {
  QImage image(size, QImage::Format_RGBA8888_Premultiplied);
  image.fill(color);
  return image;
}

QImage fitted(QImage image, QSize canvas) {
  if (qint64(image.width() - image.height()) * (canvas.width() - canvas.height()) < 0)
    image = turnImage(image, Orientation::Clockwise);
  if (image.size() == canvas) return image;
  image = image.scaled(canvas, Qt::KeepAspectRatio, Qt::SmoothTransformation);
  QImage result = filled(canvas, Qt::transparent);
  QPainter(&result).drawImage((canvas.width() - image.width()) / 2, (canvas.height() - image.height()) / 2, image);
  return result;
}

}  // namespace

PSD2QLKDocument::PSD2QLKDocument(QSize size)
    : contents_{.size = size}, preview_((size / 2).expandedTo({1, 1}), Qt::transparent) {
  addLayerWithImage(filled(size, Qt::white), {});
}

void PSD2QLKDocument::addLayerWithImage(const QImage& image, const LayerSettings& settings) {
  addLayer([image] { return image; }, settings);
}

void PSD2QLKDocument::addLayer(Read read, const LayerSettings& settings) {
  finishLayers(layersTogether(contents_.size) - 1);
  settings_.append(settings);
  underWay_.push_back(std::async(std::launch::async,
                                 [read = std::move(read), canvas = contents_.size, preview = preview_.image().size()] {
                                   auto image = read();
                                   return image ? packed(*std::move(image), canvas, preview) : Layer{.isDamaged = true};
                                 }));
}

PSD2QLKDocument::Layer PSD2QLKDocument::packed(QImage image, QSize canvas, QSize preview) {
  if (image.isNull()) return {};
  image = fitted(std::move(image), canvas);
  Layer layer{.picture = {canvas, bytesOf(image)}, .small = scaledLayer(image, preview)};
  image = {};  // before the part that takes longest
  layer.file = encodePng(canvas, layer.picture.pixels);
  return layer;
}

void PSD2QLKDocument::finishLayers(size_t mostLeft) {
  for (; underWay_.size() > mostLeft; underWay_.pop_front()) {
    Layer layer = underWay_.front().get();
    isDamaged_ = isDamaged_ || layer.isDamaged;
    packedBytes_ += layer.file.size();
    preview_.add(layer.small, settings_[qsizetype(contents_.layers.size())]);
    contents_.layers.push_back(layer.file);
    const auto count = qint64(contents_.layers.size());
    const bool mayHold = areaOf(contents_.size) * count <= kMostPixelsHeld && fitsMemoryTwice(contents_.size, count);
    pictures_.push_back(mayHold ? std::move(layer.picture) : Picture());
  }
}

OpenedPackage PSD2QLKDocument::commit() {
  finishLayers(0);
  QVariantList layers;
  for (const LayerSettings& settings : settings_) layers.append(settings.properties());
  contents_.properties = {{"Version", "1.0"},
                          {"Layers", layers},
                          {"LayerIndex", int(settings_.size()) - 1},
                          {"Orientation", int(Orientation::Upright)},
                          {"Paper", "Plain"},
                          {"PaperColor", QVariantList{255, 255, 255, 255}}};
  if (isUsingImportedPhoto) contents_.properties["QuilloraDocumentIsUsingPhotoImport"] = true;
  contents_.preview = {preview_.image().size(), bytesOf(preview_.image())};
  return {.package = encodePackage(std::move(contents_)), .pictures = std::move(pictures_)};
}
