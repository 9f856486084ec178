#include "document/formats/package_builder.h"

#include <QPainter>

#include "document/engine_images.h"
#include "document/orientation.h"

namespace {

constexpr size_t kPackedTogether = 4;  // layers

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
  settings_.append(settings.properties());
  if (image.isNull()) return contents_.layers.push_back(QByteArray());
  const QImage layer = fitted(image, contents_.size);
  finishPacking(kPackedTogether - 1);
  packing_.push_back(
      {contents_.layers.size(), std::async(std::launch::async, encodePng, contents_.size, bytesOf(layer))});
  contents_.layers.push_back(QByteArray());
  preview_.add(layer, settings);
}

void PSD2QLKDocument::finishPacking(size_t mostLeft) {
  for (; packing_.size() > mostLeft; packing_.pop_front())
    contents_.layers[packing_.front().layer] = packing_.front().file.get();
}

DrawingPackage PSD2QLKDocument::commit() {
  finishPacking(0);
  contents_.properties = {{"Version", "1.0"},
                          {"Layers", settings_},
                          {"LayerIndex", int(settings_.size()) - 1},
                          {"Orientation", int(Orientation::Upright)},
                          {"Paper", "Plain"},
                          {"PaperColor", QVariantList{255, 255, 255, 255}}};
  if (isUsingImportedPhoto) contents_.properties["QuilloraDocumentIsUsingPhotoImport"] = true;
  contents_.preview = {preview_.image().size(), bytesOf(preview_.image())};
  return encodePackage(std::move(contents_));
}
