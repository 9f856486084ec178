#pragma once
// The pictures of a drawing that was read go to the graphics card in parts, between frames. The canvas goes on showing
// the drawing before it, on which one may paint, and knows nothing of them until all have come.

#include <vector>

#include "document/package/png.h"
#include "services/base.h"

class LayerLoader : public Object {
 public:
  // By layer; none where the layer is empty, or its picture hasn't the canvas's size and must be fitted.
  using Layers = std::vector<LayerPicture>;
  LayerLoader(std::vector<Picture> pictures, QSize canvas);

  // Lets go of each picture when it has come, and tells which part of them has.
  void load(std::function<void(double part)> progress, std::function<void(Layers)> done);

 private:
  void next();

  std::vector<Picture> pictures_;
  const QSize canvas_;
  Layers layers_;
  int row_ = 0;  // of the picture that is coming
  std::function<void(double)> progress_;
  std::function<void(Layers)> done_;
};
