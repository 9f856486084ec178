#pragma once
// Decides where a stroke is painted, draws it, and shows it with its layer.

#include "engine/geometry.h"

namespace engine {

class DrawingRenderer;
class Layer;

class StrokeRenderer {
 public:
  explicit StrokeRenderer(DrawingRenderer& renderer) : renderer_(renderer) {}

  void BeginStroke(bool tap);  // chooses the target layer
  // Draws what came in since the last frame; the target layer is bound. Gives the canvas points it touched.
  Rect RenderStroke(bool ended);
  Rect RenderTap();
  void EndStroke();  // lays the stroke onto its layer, or keeps it wet

  // Draws the current layer with everything that floats over it (the stroke, wet paint, a sticker) on top of what lies
  // below it, into `destination`.
  void CompositeCurrentLayer(const Layer& current, Layer& destination, const Layer* below);

 private:
  DrawingRenderer& renderer_;
};

}  // namespace engine
