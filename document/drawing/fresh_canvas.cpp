#include "document/drawing/fresh_canvas.h"

#include "document/drawing_host.h"
#include "document/engine_images.h"
#include "engine/engine.h"

void clearCanvas(QSizeF size, const QString& mask) {
  ShaderProgram_SetFolder("");
  drawingHost().canvas->resetWithDocumentSize(size.isEmpty() ? usualCanvasSize() : size);
  Engine_HoldView();
  runEngineFrame();
  if (!mask.isEmpty()) ShaderProgram_SetFolder("shaders~coloring/");
  drawingHost().layers->setMaskFileName(mask);
}

void showCanvasNow() {
  while (Engine_CompositeNextPart()) continue;
  redrawCanvas();
}

void takeUpLayer(int layer) {
  selectCanvasLayer(layer);
  drawingHost().screen->viewDidChangeIndex(layer);
  redrawCanvas();
}
