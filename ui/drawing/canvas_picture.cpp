#include "ui/drawing/canvas_picture.h"

#include "ui/canvas/engine_wrapper.h"
#include "ui/canvas/quillora_view.h"

QImage pictureOf(QuilloraView& canvas) {
  const QSize size = (canvas.documentSize() / 2).toSize();
  if (size.isEmpty()) return {};
  QuilloraEngineWrapper::sharedInstance().dryIfNeeded();
  const auto picture = std::make_shared<QImage>();
  const auto keep = [picture, size](Bytes rgba) {
    if (!rgba || rgba->size() < size_t(size.width()) * size.height() * 4) return;
    *picture = QImage(rgba->data(), size.width(), size.height(), QImage::Format_RGBA8888_Premultiplied).copy();
  };
  Engine_GetPreviewRawData(hostAnswer("onPreviewRawDataReady", keep), size.width(), size.height(), 0, 0);
  Engine_RequestFlush();
  canvas.display();
  return *picture;
}
