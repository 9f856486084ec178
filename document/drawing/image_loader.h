#pragma once
#include <QImage>
#include <vector>

// The drawing on the canvas as pictures, for exporters: complete when the loader is there.
class QuilloraImageLoader {
 public:
  static QuilloraImageLoader imageLoaderWithLayers();
  static QuilloraImageLoader imageLoaderWithPreview();  // all visible layers, turned as the drawing is shown

  int numberOfLayers() const { return int(layers_.size()); }
  QImage layerImageAtIndex(int index) const { return layers_.at(size_t(index)); }  // null: an empty layer
  QImage previewImage() const { return preview_; }

 private:
  std::vector<QImage> layers_;
  QImage preview_;
};
