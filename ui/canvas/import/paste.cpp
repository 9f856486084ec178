#include "ui/canvas/import/paste.h"

#include "document/engine_images.h"
#include "ui/canvas/engine_wrapper.h"
#include "ui/canvas/quillora_view.h"

namespace {
bool closeGroupOfCut(QuilloraView& canvas) {
  if (!canvas.isGroupOpen()) return false;
  Engine_CloseUndoGroup();
  canvas.setGroupOpen(false);
  return true;
}
}  // namespace

QTransform toDocument(const View& view, const QuilloraView& canvas) {
  const auto inCanvas = [&](QPointF point) { return view.convertPointToView(point, &canvas); };
  const QPointF origin = inCanvas({0, 0}), x = inCanvas({1, 0}) - origin, y = inCanvas({0, 1}) - origin;
  const double pixels = canvas.contentScaleFactor();
  const QRectF frame = canvas.quilloraFrame();
  const QSizeF document = canvas.documentSize();
  return QTransform(x.x(), x.y(), y.x(), y.y(), origin.x(), origin.y()) * QTransform::fromScale(pixels, pixels) *
         QTransform::fromTranslate(-frame.x(), -frame.y()) *
         QTransform::fromScale(document.width() / frame.width(), document.height() / frame.height());
}

QImage clearPicture(QSize size) {
  QImage picture(size, QImage::Format_ARGB32_Premultiplied);
  picture.fill(Qt::transparent);
  return picture;
}

Bytes bottomRowFirst(QImage image) {
  image.mirror();  // both in place
  image.convertTo(QImage::Format_RGBA8888_Premultiplied);
  return bytesOf(image);
}

void pasteImageIntoCurrentLayer(QuilloraView& canvas, const Bytes& pixels,
                                const std::function<void()>& loadBrushAgain) {
  if (!canvas.isInitialized()) canvas.display();  // a drawing that has only just been started
  QuilloraEngineWrapper::sharedInstance().dryIfNeeded();
  const bool cutterInHand = canvas.isCutting();
  if (!cutterInHand) Engine_LoadPreset(PresetName{"cutter"}.path().toStdString(), {});
  Engine_SetRenderLayerWithRawData(pixels, 0, {}, 0, 0);
  Engine_ApplyStrokeToMainLayer();
  closeGroupOfCut(canvas);
  canvas.drawFrame();  // the brush's settings act at once, so they have to wait until the queue has run
  if (!cutterInHand) loadBrushAgain();
  canvas.setNeedsDisplay();
}

void takeBackCut(QuilloraView& canvas) {
  if (!closeGroupOfCut(canvas)) return;
  Engine_Undo();
  canvas.display();
}
