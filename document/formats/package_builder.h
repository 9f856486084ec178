#pragma once
// Builds a drawing from pictures that come from elsewhere: a white background, and they above it. Needs neither the
// engine nor the main thread. Layers are packed on other threads while the next one is read, and only a few are ever
// held as pixels.

#include <deque>
#include <future>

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
  struct Packing {
    size_t layer;
    std::future<QByteArray> file;
  };
  void finishPacking(size_t mostLeft);

  PackageContents contents_;
  std::deque<Packing> packing_;
  QVariantList settings_;
  Composite preview_;
};
