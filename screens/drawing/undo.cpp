#include "screens/drawing/undo.h"

#include <algorithm>

#include "ui/canvas/engine_wrapper.h"
#include "ui/canvas/quillora_view.h"

namespace {

bool isStrokeUnderWay(const QuilloraView& canvas) {
  const int state = canvas.state();
  return state != QuilloraView::Idle && state != QuilloraView::Pinch;  // a swipe undoes before its fingers lift
}

// Paint is seen to go; these may happen unseen. The first that a step holds is what the user has done.
constexpr struct {
  UndoRecord::Kind kind;
  const char* text;
} kTold[] = {
    {.kind = UndoRecord::Paper, .text = "Undone: choice of paper"},
    {.kind = UndoRecord::DeleteLayer, .text = "Undone: deleting a layer"},
    {.kind = UndoRecord::MergeLayers, .text = "Undone: merging layers"},
    {.kind = UndoRecord::DuplicateLayer, .text = "Undone: copying a layer"},
    {.kind = UndoRecord::AddLayer, .text = "Undone: new layer"},
    {.kind = UndoRecord::MoveLayer, .text = "Undone: moving a layer"},
    {.kind = UndoRecord::FlipLayerHorizontally, .text = "Undone: flipping a layer"},
    {.kind = UndoRecord::FlipLayerVertically, .text = "Undone: flipping a layer"},
    {.kind = UndoRecord::HideLayer, .text = "Undone: showing or hiding a layer"},
    {.kind = UndoRecord::SetLayerOpacity, .text = "Undone: opacity of a layer"},
    {.kind = UndoRecord::SetLayerCompositingMode, .text = "Undone: blending of a layer"},
};

void tellWhatIsUndone(QuilloraView& canvas) {
  const auto undone = QuilloraEngineWrapper::sharedInstance().takeUndone();
  const auto* told = std::ranges::find_if(kTold, [&](auto& one) { return std::ranges::count(undone, one.kind) > 0; });
  if (told != std::end(kTold)) canvas.quilloraDelegate->showFeedback(tr(told->text), {});
}

void showTheChange(QuilloraView& canvas) {
  canvas.display();
  QuilloraEngineWrapper::sharedInstance().scheduleDry();
}

}  // namespace

void undoOn(QuilloraView& canvas) {
  if (!Engine_CanUndo() || isStrokeUnderWay(canvas)) return;
  QuilloraEngineWrapper::sharedInstance().takeUndone();
  Engine_Undo();
  showTheChange(canvas);
  tellWhatIsUndone(canvas);
}

void redoOn(QuilloraView& canvas) {
  if (!Engine_CanRedo() || isStrokeUnderWay(canvas)) return;
  Engine_Redo();
  showTheChange(canvas);
}
