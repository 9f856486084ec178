#include "screens/drawing/placing/loose_stickers.h"

#include "services/app.h"
#include "ui/canvas/engine_wrapper.h"
#include "ui/canvas/import/paste.h"
#include "ui/canvas/quillora_view.h"

Ref<DrawingPimmSticker> LooseStickers::add(DrawingPimmSticker::Kind kind,
                                           const DrawingPimmStickerParameters& parameters, QPointF center) {
  auto sticker = DrawingPimmSticker::generateStickerOfClass(kind, parameters, screen_.color());
  if (!sticker) return {};
  sticker->delegate = this;
  sticker->setCenter(center);
  canvas_.addSubview(sticker);
  return sticker;
}

void LooseStickers::drawingDidChange() { DrawingPimmSticker::eraseAllSticker(canvas_); }

void LooseStickers::stickerWillRemove(DrawingPimmSticker& sticker) {
  if (!sticker.isGlued()) return;
  QImage pixels = clearPicture(canvas_.documentSize().toSize());
  {
    QPainter painter(&pixels);
    const double points = 1 / app().device.scale;  // a sticker renders itself in the screen's pixels
    painter.setTransform(QTransform::fromScale(points, points) * toDocument(canvas_, canvas_));
    sticker.render(painter);
  }
  pasteImageIntoCurrentLayer(canvas_, bottomRowFirst(std::move(pixels)), screen_.loadBrushAgain);
  QuilloraEngineWrapper::sharedInstance().explainHiddenPaint();
}
