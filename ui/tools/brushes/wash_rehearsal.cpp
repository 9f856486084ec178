#include "ui/tools/brushes/wash_rehearsal.h"

#include "engine/engine.h"
#include "kit/window/window.h"
#include "services/app.h"
#include "services/memory_pages.h"
#include "ui/canvas/quillora_view.h"
#include "ui/common/preset_name.h"

namespace {
constexpr double kRest = 0.6, kBetweenSteps = 0.02;  // seconds; a frame has its turn
}

WashRehearsal::WashRehearsal(Window& window) {
  window.needsDisplay.connect(this, "rest", [this] { goOn(kRest); });
  window.inputArrived.connect(this, "rest", [this] { goOn(kRest); });
}

void WashRehearsal::goOn(double delay) {
  if (!programs_) return;
  loop().after(delay, this, "rehearse", [this] {
    const QuilloraView* canvas = QuilloraView::currentView();
    if (!canvas || !canvas->isInitialized() || app().inBackground()) return;  // until something moves again
    programs_ = Engine_RehearsePreset(PresetName{"watercolor.01"}.path().toStdString(), programs_);
    if (!programs_) returnFreeMemory();  // what all that has left behind, and the start before it
    goOn(kBetweenSteps);
  });
}
