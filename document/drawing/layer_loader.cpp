#include "document/drawing/layer_loader.h"

#include "services/loop.h"

namespace {
constexpr int kPixelsInTurn = 1 << 21;  // some milliseconds
}

LayerLoader::LayerLoader(std::vector<Picture> pictures, QSize canvas)
    : pictures_(std::move(pictures)), canvas_(canvas) {}

void LayerLoader::load(std::function<void(double)> progress, std::function<void(Layers)> done) {
  progress_ = std::move(progress);
  done_ = std::move(done);
  next();
}

void LayerLoader::next() {
  if (row_ == 0) {
    while (layers_.size() < pictures_.size() && pictures_[layers_.size()].size != canvas_) layers_.emplace_back();
    if (layers_.size() == pictures_.size()) return std::exchange(done_, {})(std::move(layers_));
    layers_.push_back(Engine_NewLayerPicture(canvas_.width(), canvas_.height()));
  }
  Picture& picture = pictures_[layers_.size() - 1];
  const int rows = std::min(std::max(1, kPixelsInTurn / canvas_.width()), canvas_.height() - row_);
  Engine_WritePictureRows(layers_.back(), picture.pixels, row_, rows);
  row_ += rows;
  if (row_ == canvas_.height()) {
    picture = {}, row_ = 0;
    progress_(double(layers_.size()) / double(pictures_.size()));
  }
  loop().after(0, this, "next", [this, self = shared_from_this()] { next(); });
}
