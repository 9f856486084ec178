#include "document/package/composite.h"

#include "services/blend.h"

LayerSettings LayerSettings::fromProperties(const QVariantMap& layer) {
  return {.hidden = layer.value("Hidden").toBool(),
          .opacity = qBound(0.0, layer.value("Opacity").toDouble() / 100, 1.0),
          .blendMode = BlendMode(layer.value("CompositingMode").toInt()),
          .alphaLocked = layer.value("AlphaLocked").toBool()};
}

QVariantMap LayerSettings::properties() const {
  return {{"Hidden", hidden},
          {"Opacity", opacity * 100},
          {"CompositingMode", int(blendMode)},
          {"AlphaLocked", alphaLocked}};
}

Composite::Composite(QSize size, const QColor& ground) : image_(size, QImage::Format_ARGB32_Premultiplied) {
  image_.fill(ground);
}

Composite::Composite(const QImage& ground) : image_(ground.convertToFormat(QImage::Format_ARGB32_Premultiplied)) {}

void Composite::add(const QImage& layer, const LayerSettings& settings) {
  if (settings.hidden || layer.isNull() || image_.isNull()) return;
  blend(image_, layer.scaled(image_.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation), settings.blendMode,
        settings.opacity);
}
