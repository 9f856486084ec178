#pragma once
// Pigment gathers at the rim of a wet stroke: the band along its edges that drying darkens.

#include "engine/stroke_look.h"

namespace engine {

// Changes the finished paint. `shape` tells where strokes end; both are canvas-sized, only the box is touched.
void DarkenPaintEdges(Layer& paint, const Layer& shape, DrawState::Box box, const StrokeLook& look, Vec2 contentScale);

// How far around the paint the work reaches, in pixels.
int ReachOfEdges(const StrokeLook& look, Vec2 contentScale);

}  // namespace engine
