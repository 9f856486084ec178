#pragma once
// The drawing on the canvas as pictures, for exporters. Wet paint is dried first.

#include <functional>

#include "document/package/layered_drawing.h"

struct QuilloraImageLoader {
  // In parts between frames, so that the window stays alive. Nobody may paint meanwhile, or the layers differ in time.
  // Once it isn't wanted any more it ends with the layers that it has.
  static void imageLoaderWithLayers(
      std::function<void(const LayeredDrawing&)> done, std::function<bool()> isWanted = [] { return true; });
  // All visible layers, turned as the drawing is shown. An empty size is the drawing's own.
  static QImage imageLoaderWithPreview(QSize size = {});
};
