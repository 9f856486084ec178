#pragma once
// A drawing as a stack of pictures, whether it comes from a package or from the canvas. A value, for any thread; the
// layers of a package are read one at a time, when they are asked for.

#include <optional>

#include "document/orientation.h"
#include "document/package/composite.h"

struct LayeredDrawing {
  struct Layer {
    LayerSettings settings;
    QImage pixels;  // from the canvas
    QString file;   // or in a package

    bool isEmpty() const { return pixels.isNull() && file.isEmpty(); }
    QImage image() const;  // null: empty, or its file is damaged
  };
  enum class Paper { With, Without };

  static LayeredDrawing ofPackage(const QString& path);  // without layers when it can't be read

  // The visible layers on top of each other, as stored: not turned. None when one of them can't be read.
  std::optional<QImage> composite(Paper paper = Paper::With) const;

  QSize size;
  Orientation orientation = Orientation::Upright;
  std::vector<Layer> layers;  // the paper first
  QVariantMap properties;     // those of a package; its "Layers" don't count
};
