#pragma once
// Layers laid over each other without the engine, so on any thread.

#include <QImage>
#include <QList>
#include <QVariantMap>

#include "engine/blend_mode.h"

struct LayerSettings {
  bool hidden = false;
  double opacity = 100;  // percent
  BlendMode blendMode = BlendMode::Normal;
  bool alphaLocked = false;

  // An entry of a package's "Layers".
  static LayerSettings fromProperties(const QVariantMap& layer);
  QVariantMap properties() const;
  bool operator==(const LayerSettings&) const = default;
};
using LayerList = QList<LayerSettings>;  // the paper first

// Those of a package. As long as its paper has no picture, the settings don't count.
LayerList layersOfProperties(const QVariantMap& properties);

QImage scaledLayer(const QImage& layer, QSize size);

class Composite {
 public:
  Composite(QSize size, const QColor& ground);
  explicit Composite(const QImage& ground);
  void add(const QImage& layer, const LayerSettings& settings);  // stretched to fill; a null picture adds nothing
  const QImage& image() const { return image_; }

 private:
  QImage image_;
};
