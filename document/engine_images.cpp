#include "document/engine_images.h"

#include "document/drawing_host.h"

namespace {

constexpr auto kFormat = QImage::Format_RGBA8888_Premultiplied;

QSize orCanvasSize(QSize size) { return size.isEmpty() ? canvasSize() : size; }

QImage answerNow(const std::function<void(ImageAnswer)>& request) {
  const auto image = std::make_shared<QImage>();  // without a canvas the answer comes after we have returned
  request([image](const QImage& answer) { *image = answer; });
  Engine_RequestFlush();
  runEngineFrame();
  return *image;
}

}  // namespace

void runEngineFrame() { drawingHost().canvas->display(); }

void redrawCanvas() { drawingHost().canvas->setNeedsDisplay(); }

QSizeF usualCanvasSize() { return drawingHost().canvas->drawableSize(); }

QSize canvasSize() { return drawingHost().canvas->documentSize().toSize(); }

int longestCanvasSide() { return drawingHost().canvas->longestSide(); }

Orientation canvasOrientation() { return drawingHost().canvas->orientation(); }

void selectCanvasLayer(int layer) { drawingHost().layers->setCurrentLayerIndex(layer); }

void dryCanvas() { drawingHost().layers->dryIfNeeded(); }

QImage imageWithPixels(const Bytes& rgba, QSize size) {
  if (!rgba || size.isEmpty() || rgba->size() != size_t(size.width()) * size_t(size.height()) * 4) return {};
  const auto release = [](void* owner) { const std::unique_ptr<Bytes> last(static_cast<Bytes*>(owner)); };
  return QImage(rgba->data(), size.width(), size.height(), kFormat, release, std::make_unique<Bytes>(rgba).release());
}

Bytes bytesOf(const QImage& image) {
  if (image.isNull()) return {};
  QImage rgba = image.convertToFormat(kFormat);
  if (rgba.bytesPerLine() != qsizetype(rgba.width()) * 4) rgba = rgba.copy();  // a view into a wider picture
  return makeBytes(rgba.constBits(), size_t(rgba.sizeInBytes()));
}

void requestLayerImage(int layer, QSize size, WetPaint wet, ImageAnswer answer) {
  const auto ready = [size, answer = std::move(answer)](int, Bytes rgba) { answer(imageWithPixels(rgba, size)); };
  Engine_GetLayerCurrentRawData(layer, hostAnswer("onLayerRawDataReady", ready), size.width(), size.height(),
                                wet == WetPaint::With);
}

void requestPreviewImage(QSize size, HiddenPaper paper, ImageAnswer answer) {
  const auto ready = [size, answer = std::move(answer)](Bytes rgba) { answer(imageWithPixels(rgba, size)); };
  Engine_GetPreviewRawData(hostAnswer("onPreviewRawDataReady", ready), size.width(), size.height(), 0,
                           paper == HiddenPaper::Checkered);
}

QImage layerImage(int layer, QSize size) {
  return answerNow(
      [&](ImageAnswer answer) { requestLayerImage(layer, orCanvasSize(size), WetPaint::Without, answer); });
}

QImage previewImage(QSize size) {
  return answerNow([&](ImageAnswer answer) { requestPreviewImage(orCanvasSize(size), HiddenPaper::Clear, answer); });
}

QImage smallCanvasImage() {
  dryCanvas();
  return previewImage(canvasSize() / 2);
}
