#include "document/package/composite.h"

#include <algorithm>

#include "services/blend.h"

LayerSettings LayerSettings::fromProperties(const QVariantMap& layer) {
  return {.hidden = layer.value("Hidden").toBool(),
          .opacity = qBound(0.0, layer.value("Opacity").toDouble(), 100.0),
          .blendMode = BlendMode(layer.value("CompositingMode").toInt()),
          .alphaLocked = layer.value("AlphaLocked").toBool()};
}

QVariantMap LayerSettings::properties() const {
  return {{"Hidden", hidden}, {"Opacity", opacity}, {"CompositingMode", int(blendMode)}, {"AlphaLocked", alphaLocked}};
}

LayerList layersOfProperties(const QVariantMap& properties) {
  const QVariantList entries = properties.value("Layers").toList();
  LayerList layers(entries.size());
  if (entries.value(0).toMap().contains("File"))
    std::ranges::transform(entries, layers.begin(),
                           [](const QVariant& entry) { return LayerSettings::fromProperties(entry.toMap()); });
  return layers;
}

Composite::Composite(QSize size, const QColor& ground) : image_(size, QImage::Format_ARGB32_Premultiplied) {
  image_.fill(ground);
}

Composite::Composite(const QImage& ground) : image_(ground.convertToFormat(QImage::Format_ARGB32_Premultiplied)) {}

void Composite::add(const QImage& layer, const LayerSettings& settings) {
  if (settings.hidden || layer.isNull() || image_.isNull()) return;
  blend(image_, layer.scaled(image_.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation), settings.blendMode,
        settings.opacity / 100);
}
