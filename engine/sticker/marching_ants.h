#pragma once
#include <vector>

#include "engine/geometry.h"

namespace engine {

class DrawingRenderer;

// Draws a path over the view, in black and white so that it shows on every colour. With a phase that
// grows from frame to frame it runs along the path.
void DrawMarchingAnts(const DrawingRenderer& renderer, const std::vector<Vec2>& viewPoints, float phase);

}  // namespace engine
