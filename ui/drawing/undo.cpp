#include "ui/drawing/undo.h"

#include "ui/canvas/engine_wrapper.h"
#include "ui/canvas/quillora_view.h"

namespace {

bool isStrokeUnderWay(const QuilloraView& canvas) {
  const int state = canvas.state();
  return state != QuilloraView::Idle && state != QuilloraView::Pinch;  // a swipe undoes before its fingers lift
}

void showTheChange(QuilloraView& canvas) {
  canvas.display();
  QuilloraEngineWrapper::sharedInstance().scheduleDry();
}

}  // namespace

void undoOn(QuilloraView& canvas) {
  if (!Engine_CanUndo() || isStrokeUnderWay(canvas)) return;
  Engine_Undo();
  showTheChange(canvas);
}

void redoOn(QuilloraView& canvas) {
  if (!Engine_CanRedo() || isStrokeUnderWay(canvas)) return;
  Engine_Redo();
  showTheChange(canvas);
}
