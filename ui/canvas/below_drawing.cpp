#include "ui/canvas/below_drawing.h"

#include "document/engine_images.h"
#include "ui/canvas/engine_wrapper.h"
#include "ui/canvas/quillora_view.h"

namespace {
constexpr double kSheetLeaves = 0.5;  // seconds in which the one where it was chosen would cover the line
constexpr const char* kIcon = "Hidden";

QImage look() { return previewImage(canvasSize() / 4); }
}  // namespace

BelowDrawing::BelowDrawing() : before_(look()) {}

void BelowDrawing::explain(int layer) const {
  auto* canvas = QuilloraView::currentView();
  if (!canvas || look() != before_) return;
  const bool hidden = QuilloraEngineWrapper::sharedInstance().isLayerHiddenAtIndex(layer);
  loop().after(kSheetLeaves, canvas, "belowDrawing", [canvas, hidden] {
    canvas->quilloraDelegate->showFeedback(tr(hidden ? "The lowest layer is hidden" : "It lies below the drawing"),
                                           kIcon);
  });
}
