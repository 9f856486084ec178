#pragma once
// A stroke to look at before one is drawn: see StrokePreview in engine.h.

#include "engine/engine.h"

namespace engine {

class DrawingRenderer;

Bytes DrawPreview(const StrokePreview& preview, const DrawingRenderer& drawing);
int RehearsePreset(const std::string& preset, int programs, const DrawingRenderer& drawing);  // see engine.h

}  // namespace engine
