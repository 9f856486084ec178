#include "engine/layer_stack.h"

#include "engine/renderer.h"

namespace engine {

void LayerStack::SetCurrentIndex(int index) {}
void LayerStack::AppendNewLayer(int width, int height) {}
void LayerStack::FreeAll() {}
void LayerStack::AddLayer(int width, int height, bool recordUndo) {}
void LayerStack::DeleteLayer(int index) {}
void LayerStack::EraseLayer(int index, bool recordUndo) {}
void LayerStack::MoveLayer(int from, int to) {}
void LayerStack::FlipLayer(int index, bool horizontal) {}
void LayerStack::DuplicateLayer(int index) {}
void LayerStack::MergeLayers(int first, int second) {}
void LayerStack::SetHidden(int index, bool hidden) {}
void LayerStack::SetOpacity(int index, float opacity) {}
void LayerStack::SetCompositingMode(int index, int mode) {}
void LayerStack::SetOpacityNow(int index, float opacity) {}
void LayerStack::SetAlphaLocked(int index, bool locked) {}
void LayerStack::StackLayer(int index, bool redoable) {}
void LayerStack::StackColorMap(bool redoable) {}

}  // namespace engine
