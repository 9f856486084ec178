#include "document/drawing/image_loader.h"

#include "document/drawing/quillora_document.h"
#include "document/engine_images.h"
#include "services/app.h"

namespace {

Orientation shownOrientation() {
  const auto document = QuilloraDocument::currentDocument();
  return document && document->isStored() ? document->state.documentOrientation : canvasOrientation();
}

void loadLayers(LayeredDrawing drawing, std::function<void(const LayeredDrawing&)> done) {
  const LayerList& layers = drawingOnCanvas().layers;
  const int next = int(drawing.layers.size());
  if (next >= layers.size()) return done(drawing);
  drawing.layers.push_back({.settings = layers[next], .pixels = layerImage(next)});
  loop().post([drawing, done] { loadLayers(drawing, done); });
}

}  // namespace

void QuilloraImageLoader::imageLoaderWithLayers(std::function<void(const LayeredDrawing&)> done) {
  dryCanvas();
  const DrawingState& state = drawingOnCanvas();
  QVariantMap properties = state.paper.properties();
  properties["LayerIndex"] = state.currentLayerIndex;
  loadLayers({.size = canvasSize(), .orientation = shownOrientation(), .properties = properties}, std::move(done));
}

QImage QuilloraImageLoader::imageLoaderWithPreview(QSize size) {
  dryCanvas();
  return turnImage(previewImage(size), shownOrientation());
}
