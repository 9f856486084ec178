#pragma once
// Strokes on a small sheet that belongs to no drawing: to look at, see StrokePreview in engine.h, or so that the driver
// has built all programs before the first stroke of a tool.

#include "engine/engine.h"

namespace engine {

class DrawingRenderer;

Bytes DrawPreview(const StrokePreview& preview, const DrawingRenderer& drawing);
// See engine.h.
int RehearseTool(int next, const DrawingRenderer& drawing);
int RehearsePreset(const std::string& preset, int next, const DrawingRenderer& drawing);

}  // namespace engine
