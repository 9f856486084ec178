#include "document/package/layered_drawing.h"

#include <QFile>
#include <QFileInfo>

#include "document/engine_images.h"
#include "document/package/package.h"
#include "services/files.h"

QImage LayeredDrawing::Layer::image() const {
  if (file.isEmpty()) return pixels;
  const auto picture = decodePng(readPackageEntry(file));
  return picture ? imageWithPixels(picture->pixels, picture->size) : QImage();
}

LayeredDrawing LayeredDrawing::ofPackage(const QString& package) {
  const QString path = packageContents(package);
  LayeredDrawing drawing{.properties = readPackageProperties(path)};
  drawing.orientation = orientationFromNumber(drawing.properties.value("Orientation").toInt());
  const QVariantList entries = drawing.properties.value("Layers").toList();
  const LayerList settings = layersOfProperties(drawing.properties);
  for (const QVariant& entry : entries) {
    Layer& layer = drawing.layers.emplace_back(settings[qsizetype(drawing.layers.size())]);
    if (!entry.toMap().contains("File")) continue;
    layer.file = path + '/' + Files::plainName(entry.toMap().value("File").toString());
    const QSize size = drawing.size.isEmpty() && QFileInfo(layer.file).isFile() ? pngSizeOfFile(layer.file) : QSize();
    if (isPictureSizeAllowed(size.width(), size.height())) drawing.size = size;
  }
  return drawing;
}

std::optional<QImage> LayeredDrawing::composite(Paper paper) const {
  if (size.isEmpty()) return {};
  const bool lacksPaper = paper == Paper::With && layers[0].isEmpty() && !layers[0].settings.hidden;
  Composite composite(size, lacksPaper ? Qt::white : Qt::transparent);
  for (size_t i = paper == Paper::With ? 0 : 1; i < layers.size(); ++i) {
    if (layers[i].isEmpty() || layers[i].settings.hidden) continue;
    const QImage image = layers[i].image();
    if (image.isNull()) return {};
    composite.add(image, layers[i].settings);
  }
  return composite.image();
}
