#pragma once
// The document's layers, bottom first, and what can be done with them. Operations become undo records whose names the
// host reads, too.

#include <memory>
#include <string>
#include <vector>

#include "engine/layer.h"

namespace engine {

class DrawingRenderer;

class LayerStack {
 public:
  explicit LayerStack(DrawingRenderer& renderer) : renderer_(renderer) {}

  int Count() const { return int(layers_.size()); }
  Layer* At(int index) const { return index >= 0 && index < Count() ? layers_[index].get() : nullptr; }
  Layer* Current() const { return At(CurrentIndex()); }
  int CurrentIndex() const { return std::max(0, std::min(current_, Count() - 1)); }
  void SetCurrentIndex(int index);

  void AppendNewLayer(int width, int height);  // transparent; 0: canvas size
  void FreeAll();

  // Run inside a frame.
  void AddLayer(int width, int height, bool recordUndo);
  void DeleteLayer(int index);
  void EraseLayer(int index, bool recordUndo);
  void MoveLayer(int from, int to);
  void FlipLayer(int index, bool horizontal);
  void DuplicateLayer(int index);
  void MergeLayers(int first, int second);
  void SetHidden(int index, bool hidden);
  void SetOpacity(int index, float opacity);
  void SetCompositingMode(int index, int mode);

  void SetOpacityNow(int index, float opacity);  // without undo
  void SetAlphaLocked(int index, bool locked);

  // Keeps the pixels that are about to change for undo: the renderer's dirty rectangle, or all when it is empty.
  // Also -1 for the alpha layer and -2 for the wet layer. Without redo only undoing puts them back.
  void StackLayer(int index, bool redoable = true);
  void StackColorMap(bool redoable = true);

 private:
  DrawingRenderer& renderer_;
  std::vector<std::unique_ptr<Layer>> layers_;
  int current_ = 0;
};

}  // namespace engine
