#include "engine/wet_paint.h"

#include "engine/renderer.h"

namespace engine {

bool WetPaint::IsStrokeWet() const { return false; }
bool WetPaint::NeedsDrying() const { return false; }
bool WetPaint::IsColorMapClean() const { return false; }
bool WetPaint::WillDarkenEdges() const { return false; }
bool WetPaint::Dry() { return false; }
void WetPaint::DryPendingStroke() {}
void WetPaint::ApplyStroke() {}
void WetPaint::DarkenMainLayerEdges() {}

}  // namespace engine
