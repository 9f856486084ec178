#pragma once
// Layers laid over each other without the engine, so on any thread.

#include <QImage>
#include <QVariantMap>

#include "engine/blend_mode.h"

struct LayerSettings {
  bool hidden = false;
  double opacity = 1;  // 0 to 1
  BlendMode blendMode = BlendMode::Normal;
  bool alphaLocked = false;

  // An entry of a package's "Layers".
  static LayerSettings fromProperties(const QVariantMap& layer);
  QVariantMap properties() const;
};

class Composite {
 public:
  Composite(QSize size, const QColor& ground);
  explicit Composite(const QImage& ground);
  void add(const QImage& layer, const LayerSettings& settings);  // stretched to fill; a null picture adds nothing
  const QImage& image() const { return image_; }

 private:
  QImage image_;
};
