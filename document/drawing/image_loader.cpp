#include "document/drawing/image_loader.h"

#include "document/drawing/current_paper.h"
#include "document/drawing/quillora_document.h"
#include "document/drawing_host.h"
#include "document/engine_images.h"
#include "services/app.h"

namespace {

Orientation shownOrientation() {
  const auto document = QuilloraDocument::currentDocument();
  return document && document->isStored() ? document->documentOrientation : drawingHost().canvas->orientation();
}

void loadLayers(LayeredDrawing drawing, std::function<void(const LayeredDrawing&)> done) {
  const auto& mirror = drawingHost().layers;
  const int next = int(drawing.layers.size());
  if (next >= mirror->numberOfLayers()) return done(drawing);
  drawing.layers.push_back({.settings = {.hidden = mirror->isLayerHiddenAtIndex(next),
                                         .opacity = mirror->layerOpacityAtIndex(next) / 100,
                                         .blendMode = mirror->layerBlendModeAtIndex(next),
                                         .alphaLocked = mirror->isLayerAlphaLockedAtIndex(next)},
                            .pixels = layerImage(next)});
  loop().post([drawing, done] { loadLayers(drawing, done); });
}

}  // namespace

void QuilloraImageLoader::imageLoaderWithLayers(std::function<void(const LayeredDrawing&)> done) {
  drawingHost().layers->dryIfNeeded();
  const CurrentPaper& paper = CurrentPaper::shared();
  const QVariantList color{byteOfComponent(paper.paperColor[0]), byteOfComponent(paper.paperColor[1]),
                           byteOfComponent(paper.paperColor[2]), 255};
  loadLayers({.size = drawingHost().canvas->documentSize().toSize(),
              .orientation = shownOrientation(),
              .properties = {{"Paper", paper.paperName().isEmpty() ? "Plain" : paper.paperName()},
                             {"PaperColor", color},
                             {"LayerIndex", drawingHost().layers->currentLayerIndex()}}},
             std::move(done));
}

QImage QuilloraImageLoader::imageLoaderWithPreview(QSize size) {
  drawingHost().layers->dryIfNeeded();
  return turnImage(previewImage(size), shownOrientation());
}
