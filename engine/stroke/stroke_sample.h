#pragma once
// A stroke to look at before one is drawn: see StrokeSample in engine.h.

#include "engine/engine.h"

namespace engine {

class DrawingRenderer;

Bytes DrawSample(const StrokeSample& sample, const DrawingRenderer& drawing);

}  // namespace engine
