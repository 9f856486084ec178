#pragma once
// The document's layers, bottom first, and what can be done with them. Operations become undo records.

#include <memory>
#include <string>
#include <vector>

#include "engine/layers/layer.h"
#include "engine/undo/undo_record.h"

namespace engine {

class DrawingRenderer;
class LayerCopy;
struct UndoActions;

class LayerStack {
 public:
  explicit LayerStack(DrawingRenderer& renderer) : renderer_(renderer) {}

  int GetLayerCount() const { return int(layers_.size()); }
  Layer* GetLayer(int index) const { return index >= 0 && index < GetLayerCount() ? layers_[index].get() : nullptr; }
  Layer* GetCurrentLayer() const { return GetLayer(GetCurrentLayerIndex()); }
  int GetCurrentLayerIndex() const { return std::max(0, std::min(current_, GetLayerCount() - 1)); }
  void SetCurrentLayerIndex(int index);
  int ChosenIndex() const { return current_; }  // as it was set: that layer may still be waiting for its frame

  void AppendNewLayer(int width, int height);  // transparent; 0: canvas size
  void FreeAllLayers();

  // Run inside a frame. Those that give layers other places are told which one was chosen when they were asked for:
  // undo puts it back, and redo the one that was chosen afterwards.
  void AddLayer(int width, int height, bool recordUndo, int chosen);
  void DeleteLayer(int index, int chosen);
  void MoveLayer(int from, int to, int chosen);
  void DuplicateLayer(int index, int chosen);
  void MergeLayers(int first, int second, int chosen);  // the first onto the second
  void EraseLayer(int index, bool recordUndo);
  void FlipLayer(int index, bool horizontal);
  void SetLayerHidden(int index, bool hidden);
  void SetLayerOpacity(int index, float opacity);
  void SetLayerCompositingMode(int index, int mode);

  // Lays down whatever floats over a layer, a sticker or wet paint. Call it before layers change.
  void Settle();
  void SetLayerOpacityNow(int index, float opacity);  // without undo
  void SetLayerAlphaLocked(int index, bool locked);

  // Keeps the pixels that are about to change for undo: the renderer's dirty rectangle, or all when it is empty.
  // Also -1 for the alpha layer and -2 for the wet layer. Without redo only undoing puts them back.
  // `before` is asked instead of the layer when that has changed already.
  void StackLayer(int index, bool redoable = true, const LayerCopy* before = nullptr);
  // The same for some of its pixels; `before` holds them if they have been read already.
  void StackLayer(int index, DrawState::Box box, std::vector<std::uint8_t> before);
  void StackColorMap(bool redoable = true);

 private:
  using LayerPtr = std::unique_ptr<Layer>;

  void DamageBy(const Layer& layer, bool isBottom);
  void Insert(int index, LayerPtr layer);
  LayerPtr Take(int index);
  Layer* Surface(int index) const;  // a document layer, or one of the two that wet paint needs
  void Mirror(int index, bool horizontal);
  void PushSettings(int index);  // records that put back what a new layer wouldn't have
  void Push(const UndoRecord& record, UndoActions actions);
  void PushPlaces(const UndoRecord& record, int chosen, UndoActions actions);
  using Pixels = std::vector<std::uint8_t>;
  Pixels ReadStored(const Layer& layer, DrawState::Box box, const LayerCopy* before = nullptr) const;
  void StackPixels(int index, bool redoable, DrawState::Box box, const std::function<Pixels()>& read);

  DrawingRenderer& renderer_;
  std::vector<LayerPtr> layers_;
  int current_ = 0;
};

// The part of a layer that belongs to a rectangle of the canvas, with a pixel around it; all of it for an empty one.
DrawState::Box PixelsOf(const Layer& layer, const Rect& canvasPoints, const Rect& wholeCanvas);

}  // namespace engine
