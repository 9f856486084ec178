#pragma once
// A stroke to look at before one is drawn: see StrokeSample in engine.h.

#include "engine/engine.h"

namespace engine {

class DrawingRenderer;

Bytes DrawSample(const StrokeSample& sample, const DrawingRenderer& drawing);
int RehearsePreset(const std::string& preset, int programs, const DrawingRenderer& drawing);  // see engine.h

}  // namespace engine
