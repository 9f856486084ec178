#pragma once
// Builds a drawing from pictures that come from elsewhere: a white background, and they above it. Needs neither the
// engine nor the main thread. Its layers are read and packed side by side.

#include <deque>
#include <functional>
#include <future>

#include "document/package/composite.h"
#include "document/package/package.h"

class PSD2QLKDocument {
 public:
  using Read = std::function<std::optional<QImage>()>;  // on a thread of its own; none: the layer is damaged
  explicit PSD2QLKDocument(QSize size);

  // Bottom first; a null picture makes an empty layer. One of another size is fitted and centred, after a quarter
  // turn clockwise if it is upright and the canvas isn't, or the other way round.
  void addLayerWithImage(const QImage& image, const LayerSettings& settings);
  void addLayer(Read read, const LayerSettings& settings);  // waits while enough of them are under way
  bool isDamaged() const { return isDamaged_; }             // one of those that are done; after commit(), any
  qint64 packedBytes() const { return packedBytes_; }       // so far
  // Whoever opens it next needs no longer unpack its pictures: as many as may be held are there.
  OpenedPackage commit();

  bool isUsingImportedPhoto = false;

 private:
  struct Layer {
    QByteArray file;
    Picture picture;
    QImage small;  // for the preview
    bool isDamaged = false;
  };
  static Layer packed(QImage image, QSize canvas, QSize preview);
  void finishLayers(size_t mostLeft);

  PackageContents contents_;
  std::vector<Picture> pictures_;
  std::deque<std::future<Layer>> underWay_;
  LayerList settings_;
  Composite preview_;
  qint64 packedBytes_ = 0;
  bool isDamaged_ = false;
};
