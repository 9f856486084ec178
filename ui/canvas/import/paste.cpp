#include "ui/canvas/import/paste.h"

#include "document/engine_images.h"
#include "ui/canvas/engine_wrapper.h"
#include "ui/canvas/quillora_view.h"

namespace {
Bytes bottomRowFirst(const QImage& image, QSize size) {
  return bytesOf(image.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation).mirrored());
}

bool closeGroupOfCut(QuilloraView& canvas) {
  if (!canvas.isGroupOpen()) return false;
  Engine_CloseUndoGroup();
  canvas.setGroupOpen(false);
  return true;
}
}  // namespace

void pasteImageIntoCurrentLayer(QuilloraView& canvas, const QImage& image,
                                const std::function<void()>& loadBrushAgain) {
  if (!canvas.isInitialized()) canvas.display();  // a drawing that has only just been started
  QuilloraEngineWrapper::sharedInstance().dryIfNeeded();
  const bool cutterInHand = canvas.isCutting();
  if (!cutterInHand) Engine_LoadPreset(PresetName{"cutter"}.path().toStdString(), {});
  Engine_SetRenderLayerWithRawData(bottomRowFirst(image, canvas.documentSize().toSize()), 0, {}, 0, 0);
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
