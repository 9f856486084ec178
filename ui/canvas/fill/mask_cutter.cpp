#include "ui/canvas/fill/mask_cutter.h"

#include "document/engine_images.h"
#include "ui/canvas/engine_wrapper.h"
#include "ui/canvas/fill/lasso_reply.h"
#include "ui/canvas/fill/path_tools.h"
#include "ui/canvas/quillora_view.h"

namespace {

QPainterPath bent(const QPainterPath& path) {
  auto* guide = QuilloraTouch::brushHandler();
  return guide ? guide->modifyFillPath(path) : path;
}

void cutOut(QuilloraView& view, int layer, QImage picture, const QPainterPath& path) {
  const double scale = view.contentScaleFactor();
  QImage mask(picture.size(), QImage::Format_RGBA8888_Premultiplied);
  mask.fill(Qt::transparent);
  QPainter painter(&mask);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.scale(scale, scale);
  painter.fillPath(path, Qt::white);
  painter.end();
  painter.begin(&picture);
  painter.setCompositionMode(QPainter::CompositionMode_DestinationIn);
  painter.drawImage(0, 0, mask);
  painter.end();
  if (autocroppedImage(picture).box.isEmpty()) return;  // it would leave a step that undoes nothing

  view.quilloraDelegate->viewWillEraseWithMask(view);
  view.setGroupOpen(true);
  Engine_OpenUndoGroup();
  Engine_EraseLayerWithMask(layer, makeBytes(mask.constBits(), mask.sizeInBytes()));
  const QSizeF margin = (view.drawableSize() - QSizeF(picture.size())) / (2 * scale);
  if (!view.quilloraDelegate->viewDidCutImage(view, picture, path.translated(margin.width(), margin.height()))) {
    view.setGroupOpen(false);
    Engine_CloseUndoGroup();
  }
  view.setNeedsDisplay();
}

// With the current layer as it is when everything asked for before has been done. An empty layer has no picture.
void withLayer(QuilloraView& view, std::function<void(QuilloraView&, int layer, const QImage&)> use) {
  const int layer = QuilloraEngineWrapper::sharedInstance().currentLayerIndex();
  requestLayerImage(layer, view.documentSize().toSize(), WetPaint::Without,
                    [view = Weak<QuilloraView>(&view), layer, use](const QImage& picture) {
                      if (view && !picture.isNull()) use(*view, layer, picture);
                    });
  view.setNeedsDisplay();
}

}  // namespace

void legacyMaskCutterWithPath(QuilloraView& view, const QPainterPath& path) {
  if (!view.isCutting() || path.isEmpty()) return;
  withLayer(view, [area = bent(path)](QuilloraView& view, int layer, const QImage& picture) {
    cutOut(view, layer, picture, area);
  });
}

void answerFilling(QuilloraView& view, QPolygonF points) {
  const bool everything = points.isEmpty();
  const QPainterPath path = pathWithPoints(view, points);
  const double scale = view.contentScaleFactor();
  TesselationResult result = fillingReply(view);
  for (int i = 0; i < path.elementCount(); ++i)
    result.points.insert(result.points.end(), {float(path.elementAt(i).x * scale), float(path.elementAt(i).y * scale)});
  sendReply(Engine_SetFillingResult, std::move(result));
  if (!view.isCutting()) return;
  if (!everything) return legacyMaskCutterWithPath(view, path);
  withLayer(view, [scale](QuilloraView& view, int layer, const QImage& picture) {
    const QRectF box = autocroppedImage(picture).box;
    if (box.isEmpty()) return;
    QPainterPath around;
    around.addRect(QRectF(box.topLeft() / scale, box.size() / scale).adjusted(-1, -1, 1, 1));
    cutOut(view, layer, picture, bent(around));
  });
}
