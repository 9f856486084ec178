#pragma once
// The drawing on the canvas as pictures, for exporters. Wet paint is dried first.

#include <functional>

#include "document/package/layered_drawing.h"

struct QuilloraImageLoader {
  // A layer in each turn of the loop, so that the window stays alive. Nobody may paint meanwhile.
  static void imageLoaderWithLayers(std::function<void(const LayeredDrawing&)> done);
  // All visible layers, turned as the drawing is shown. An empty size is the drawing's own.
  static QImage imageLoaderWithPreview(QSize size = {});
};
