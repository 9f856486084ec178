#include "engine/stroke_render.h"

#include "engine/renderer.h"

namespace engine {

void StrokeRenderer::BeginStroke(bool tap) {}
Rect StrokeRenderer::RenderStroke(bool ended) { return {}; }
Rect StrokeRenderer::RenderTap() { return {}; }
void StrokeRenderer::EndStroke() {}
void StrokeRenderer::CompositeCurrentLayer(const Layer& current, Layer& destination, const Layer* below) {}

}  // namespace engine
