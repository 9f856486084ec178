#include "document/drawing/image_loader.h"

#include "document/drawing/quillora_document.h"
#include "document/drawing_host.h"
#include "document/package/flatten.h"
#include "engine/engine.h"

namespace {

QImage imageOf(const Bytes& rgba, QSize size) {
  if (!rgba || rgba->size() != size_t(size.width()) * size_t(size.height()) * 4) return {};
  return QImage(rgba->data(), size.width(), size.height(), size.width() * 4, QImage::Format_RGBA8888_Premultiplied)
      .copy();
}

void askNow() {
  Engine_RequestFlush();
  drawingHost().canvas->display();
}

}  // namespace

QuilloraImageLoader QuilloraImageLoader::imageLoaderWithLayers() {
  QSize size = drawingHost().canvas->documentSize().toSize();
  auto images = std::make_shared<std::vector<QImage>>(size_t(drawingHost().layers->numberOfLayers()));
  for (int i = 0; i < int(images->size()); ++i)
    Engine_GetLayerCurrentRawData(
        i,
        hostAnswer("onLayerRawDataReady",
                   [images, size](int layer, Bytes rgba) { images->at(size_t(layer)) = imageOf(rgba, size); }),
        size.width(), size.height(), 0);
  askNow();
  QuilloraImageLoader loader;
  loader.layers_ = *images;
  return loader;
}

QuilloraImageLoader QuilloraImageLoader::imageLoaderWithPreview() {
  QSize size = drawingHost().canvas->documentSize().toSize();
  auto image = std::make_shared<QImage>();
  Engine_GetPreviewRawData(
      hostAnswer("onPreviewRawDataReady", [image, size](Bytes rgba) { *image = imageOf(rgba, size); }), size.width(),
      size.height(), 0, 0);
  askNow();
  auto document = QuilloraDocument::currentDocument();
  bool stored = document && document->isStored();
  QuilloraImageLoader loader;
  loader.preview_ = turnImage(*image, stored ? document->documentOrientation : drawingHost().canvas->orientation());
  return loader;
}
