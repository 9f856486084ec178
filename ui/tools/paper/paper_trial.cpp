#include "ui/tools/paper/paper_trial.h"

#include "engine/engine.h"
#include "ui/canvas/engine_wrapper.h"
#include "ui/canvas/quillora_view.h"
#include "ui/tools/tool_host.h"

void PaperTrial::show(const PaperChoice& choice, bool afresh) {
  CurrentPaper& paper = CurrentPaper::shared();
  const bool same = choice == paper.choice();
  if (same && !afresh) return;
  if (!underWay_) QuilloraEngineWrapper::sharedInstance().dryIfNeeded();
  if (same && Engine_IsLayerEmpty(0)) return;
  const bool first = !underWay_;
  if (first) {
    underWay_.emplace();
    Engine_OpenUndoGroup();  // what is undone inside it can't be redone later
  }
  paper.choose(choice);
  paper.setPaper(first);  // the first one's record keeps the bottom layer as it was
  if (auto* canvas = toolHost()->quilloraView()) canvas->setNeedsDisplay();
}

void PaperTrial::keep() {
  if (const auto below = end()) below->explain(0);
}

void PaperTrial::takeBack() {
  if (underWay_) Engine_Undo();
  end();  // a group that is empty makes no step
}

std::optional<BelowDrawing> PaperTrial::end() {
  if (!underWay_) return {};
  Engine_CloseUndoGroup();
  if (auto* canvas = toolHost()->quilloraView()) canvas->display();  // a save may follow at once
  return std::exchange(underWay_, std::nullopt);
}
