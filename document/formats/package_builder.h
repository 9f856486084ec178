#pragma once
// Builds a drawing from pictures that come from elsewhere: a white background, and they above it. Needs neither the
// engine nor the main thread. A layer is packed as it is added, so only one is ever held as pixels.

#include "document/package/composite.h"
#include "document/package/package.h"

class PSD2QLKDocument {
 public:
  explicit PSD2QLKDocument(QSize size);

  // Bottom first; a null picture makes an empty layer. One of another size is fitted and centred, after a quarter
  // turn clockwise if it is upright and the canvas isn't, or the other way round.
  void addLayerWithImage(const QImage& image, const LayerSettings& settings);
  DrawingPackage commit();

  bool isUsingImportedPhoto = false;

 private:
  PackageContents contents_;
  QVariantList settings_;
  Composite preview_;
};
