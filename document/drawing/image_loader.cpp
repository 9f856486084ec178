#include "document/drawing/image_loader.h"

#include "document/drawing/quillora_document.h"
#include "document/drawing_host.h"
#include "document/engine_images.h"

QuilloraImageLoader QuilloraImageLoader::imageLoaderWithLayers() {
  QuilloraImageLoader loader;
  for (int i = 0; i < drawingHost().layers->numberOfLayers(); ++i) loader.layers_.push_back(::layerImage(i));
  return loader;
}

QuilloraImageLoader QuilloraImageLoader::imageLoaderWithPreview() {
  const auto document = QuilloraDocument::currentDocument();
  const bool stored = document && document->isStored();
  QuilloraImageLoader loader;
  loader.preview_ =
      turnImage(::previewImage(), stored ? document->documentOrientation : drawingHost().canvas->orientation());
  return loader;
}
