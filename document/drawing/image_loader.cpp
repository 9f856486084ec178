#include "document/drawing/image_loader.h"

#include "document/drawing/quillora_document.h"
#include "document/engine_images.h"
#include "services/app.h"

namespace {

Orientation shownOrientation() {
  const auto document = QuilloraDocument::currentDocument();
  return document && document->isStored() ? document->state.documentOrientation : canvasOrientation();
}

constexpr int kPixelsInTurn = 1 << 21;  // some milliseconds

int strokesSoFar() { return drawingOnCanvas().strockCount + drawingOnCanvas().stackedEvents; }

// The layers of the canvas, in parts between frames. None of them mixes two moments.
class Reading : public Object {
 public:
  using Done = std::function<void(const LayeredDrawing&)>;
  Reading(LayeredDrawing drawing, Done done, std::function<bool()> isWanted)
      : drawing_(std::move(drawing)), done_(std::move(done)), isWanted_(std::move(isWanted)) {}

  void goOn() {
    const LayerList& layers = drawingOnCanvas().layers;
    const int next = int(drawing_.layers.size());
    if (next >= layers.size() || !isWanted_()) return done_(drawing_);
    if (const auto pixels = readPart(next)) drawing_.layers.push_back({.settings = layers[next], .pixels = *pixels});
    loop().post([self = shared_from_this(), this] { goOn(); });
  }

 private:
  std::optional<QImage> readPart(int layer) {  // none: there is more of it
    const QSize size = drawing_.size;
    if (size.isEmpty()) return QImage();
    const std::size_t row = std::size_t(4) * std::size_t(size.width());
    if (rgba_.empty()) {
      rgba_.reserve(row * std::size_t(size.height()));
      strokes_ = strokesSoFar();
    }
    const int there = int(rgba_.size() / row), end = std::min(there + kPixelsInTurn / size.width(), size.height());
    const bool hasCome = strokes_ == strokesSoFar() && Engine_ReadLayerRows(layer, there, end - there, rgba_) &&
                         rgba_.size() == row * std::size_t(end);
    if (hasCome && end < size.height()) return {};
    std::vector<std::uint8_t> rgba = std::exchange(rgba_, {});
    return hasCome ? imageWithPixels(makeBytes(std::move(rgba)), size) : layerImage(layer);
  }

  LayeredDrawing drawing_;
  Done done_;
  std::function<bool()> isWanted_;
  std::vector<std::uint8_t> rgba_;  // the next layer's rows that have come
  int strokes_ = 0;                 // when the first of them came
};

}  // namespace

void QuilloraImageLoader::imageLoaderWithLayers(std::function<void(const LayeredDrawing&)> done,
                                                std::function<bool()> isWanted) {
  dryCanvas();
  const DrawingState& state = drawingOnCanvas();
  QVariantMap properties = state.paper.properties();
  properties["LayerIndex"] = state.currentLayerIndex;
  make<Reading>(LayeredDrawing{.size = canvasSize(), .orientation = shownOrientation(), .properties = properties},
                std::move(done), std::move(isWanted))
      ->goOn();
}

QImage QuilloraImageLoader::imageLoaderWithPreview(QSize size) {
  dryCanvas();
  return turnImage(previewImage(size), shownOrientation());
}
