#include "screens/drawing/controls/debug_overlay.h"

#include "engine/engine.h"
#include "kit/layout.h"
#include "kit/overlay.h"
#include "ui/canvas/engine_wrapper.h"
#include "ui/canvas/quillora_view.h"
#include "ui/tools/tool_host.h"

namespace {
QuilloraEngineWrapper& bridge() { return QuilloraEngineWrapper::sharedInstance(); }
}  // namespace

void DebugOverlay::toggle() {
  if (const auto panel = std::exchange(panel_, nullptr)) {
    withdrawOverlay(panel->view());
    return panel->view().removeFromSuperview();
  }
  chosen_ = Layer::Background;
  panel_ = make<QuilloraDebugViewController>();
  panel_->delegate = this;
  panel_->view().setCenter(host_.bounds().center());
  panel_->view().setAutoresizingMask(kStaysCentered);
  host_.addSubview(panel_->viewRef());
  presentOverlay(panel_->view(), {.cancel = [this] { toggle(); }, .modal = false});
}

int DebugOverlay::layer() const { return chosen_ == Layer::Background ? 0 : bridge().numberOfLayers() - 1; }

void DebugOverlay::debugViewWillErase(QuilloraDebugViewController&) {
  bridge().dryIfNeeded();
  Engine_EraseLayer(layer(), 1);
  if (auto* canvas = toolHost()->quilloraView()) canvas->setNeedsDisplay();
}

void DebugOverlay::debugViewWillChangeOpacity(QuilloraDebugViewController&, double opacity) {
  bridge().setLayerOpacity(opacity * 100, layer(), true);
}

void DebugOverlay::debugViewWillChangeBlendMode(QuilloraDebugViewController&, LayerBlend blend) {
  bridge().setLayerBlendMode(BlendMode(int(blend)), layer());
}
