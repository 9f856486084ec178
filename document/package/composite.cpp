#include "document/package/composite.h"

#include <algorithm>

#include "services/blend.h"

namespace {

// As previews are mostly made, in a tenth of the time that a free size takes: four pixels become one, channel by
// channel.
QImage halved(const QImage& picture) {
  constexpr quint32 kEven = 0x00ff00ff, kHalf = 0x00020002;
  QImage half(picture.size() / 2, picture.format());
  for (int y = 0; y < half.height(); ++y) {
    const auto* const upper = reinterpret_cast<const quint32*>(picture.constScanLine(2 * y));
    const auto* const lower = reinterpret_cast<const quint32*>(picture.constScanLine(2 * y + 1));
    auto* const to = reinterpret_cast<quint32*>(half.scanLine(y));
    for (int x = 0; x < half.width(); ++x) {
      const quint32 a = upper[2 * x], b = upper[2 * x + 1], c = lower[2 * x], d = lower[2 * x + 1];
      const quint32 even = (a & kEven) + (b & kEven) + (c & kEven) + (d & kEven) + kHalf;
      const quint32 odd = (a >> 8 & kEven) + (b >> 8 & kEven) + (c >> 8 & kEven) + (d >> 8 & kEven) + kHalf;
      to[x] = (even >> 2 & kEven) | (odd >> 2 & kEven) << 8;
    }
  }
  return half;
}

}  // namespace

QImage scaledLayer(const QImage& layer, QSize size) {
  const bool isWhole =
      layer.format() == QImage::Format_RGBA8888_Premultiplied || layer.format() == QImage::Format_ARGB32_Premultiplied;
  if (isWhole && layer.size() == size * 2) return halved(layer);
  return layer.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}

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
  blend(image_, scaledLayer(layer, image_.size()), settings.blendMode, settings.opacity / 100);
}
