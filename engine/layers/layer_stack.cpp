#include "engine/layers/layer_stack.h"

#include <utility>

#include "engine/layers/merging.h"
#include "engine/renderer.h"

namespace engine {
namespace {

// What it takes to make a layer again whose pixels are kept elsewhere.
struct Plan {
  int width, height;
  Rgba clearColor;
  std::string paper;

  explicit Plan(const Layer& layer)
      : width(layer.width()),
        height(layer.height()),
        clearColor(layer.GetClearColor()),
        paper(layer.GetPaperTextureName()) {}
  std::unique_ptr<Layer> Make() const {
    auto layer = std::make_unique<Layer>(width, height, clearColor);
    layer->SetPaperTexture(paper);
    layer->Clear();
    return layer;
  }
};

std::unique_ptr<Layer> CopyOf(const Layer& source) {
  auto copy = Plan(source).Make();
  copy->CopyPixels(source);
  copy->SetEmpty(source.IsEmpty());
  copy->SetCompositingMode(source.GetCompositingMode());
  copy->SetOpacity(source.GetOpacity());
  copy->SetHidden(source.IsHidden());
  return copy;
}

}  // namespace

void LayerStack::Settle() {
  renderer_.sticker.CommitPending();
  renderer_.wetPaint.DryPendingStroke();
}

// What isn't drawn may come, go and move without a new picture of all layers.
void LayerStack::DamageBy(const Layer& layer, bool isBottom) {
  const bool floats = renderer_.HasSurface() && renderer_.stroke.HasFloating();
  if (isBottom || floats || !(layer.IsHidden() || layer.IsBlank())) renderer_.DamageLook();
}

void LayerStack::Insert(int index, LayerPtr layer) {
  index = std::clamp(index, 0, GetLayerCount());
  DamageBy(*layer, index == 0);
  layers_.insert(layers_.begin() + index, std::move(layer));
}

LayerStack::LayerPtr LayerStack::Take(int index) {
  if (!GetLayer(index)) return nullptr;
  LayerPtr layer = std::move(layers_[index]);
  layer->SetAlphaLocked(false);  // the lock has no record: whoever follows the history takes a new layer for unlocked
  layers_.erase(layers_.begin() + index);
  renderer_.Forget(layer.get());
  DamageBy(*layer, index == 0);
  return layer;
}

void LayerStack::Push(const UndoRecord& record, UndoActions actions) {
  renderer_.undo.Push(record.Name(), [&] {
    if (actions.redo) actions.redo();  // performing it the first time is the same
    return std::move(actions);
  });
}

void LayerStack::PushPlaces(const UndoRecord& record, int chosen, UndoActions actions) {
  const auto other = std::make_shared<int>(chosen);  // the choice on the other side of the step
  const auto withChoice = [=, this](std::function<void()> move) {
    return [=, this] {
      move();
      SetCurrentLayerIndex(std::exchange(*other, current_));
    };
  };
  renderer_.undo.Push(record.Name(), [&] {
    actions.redo();
    return UndoActions{withChoice(actions.undo), withChoice(actions.redo)};
  });
}

void LayerStack::SetCurrentLayerIndex(int index) {
  current_ = index;
  renderer_.preset.ConfigureDrawingLayer();
  renderer_.ResetColorMap();
  renderer_.composite.ExpectChangesOf(nullptr);
  if (renderer_.HasSurface() && renderer_.stroke.HasFloating()) renderer_.DamageLook();  // it moves along
}

void LayerStack::AppendNewLayer(int width, int height) {
  if (width <= 0) width = renderer_.canvasWidth;
  if (height <= 0) height = renderer_.canvasHeight;
  auto layer = std::make_unique<Layer>(Layer::OnDemand{}, width, height);
  if (!renderer_.HoldsView()) layer->MakeSurface();  // else it may get the picture of a drawing that is opened
  Insert(GetLayerCount(), std::move(layer));
}

void LayerStack::FreeAllLayers() {
  while (GetLayerCount() > 0) Take(GetLayerCount() - 1);
  current_ = 0;
}

void LayerStack::AddLayer(int width, int height, bool recordUndo, int chosen) {
  if (width <= 0) width = renderer_.canvasWidth;
  if (height <= 0) height = renderer_.canvasHeight;
  if (!recordUndo) return AppendNewLayer(width, height);
  // An undone layer waits whole: it may hold a picture that came in without a record.
  auto waiting = std::make_shared<LayerPtr>();
  const auto append = [=, this] {
    if (*waiting) return Insert(GetLayerCount(), std::move(*waiting));
    AppendNewLayer(width, height);
  };
  PushPlaces(UndoRecord(UndoRecord::AddLayer, width, height), chosen,
             {[=, this] { *waiting = Take(GetLayerCount() - 1); }, append});
}

void LayerStack::PushSettings(int index) {
  const Layer& layer = *GetLayer(index);
  SetLayerHidden(index, layer.IsHidden());
  SetLayerCompositingMode(index, layer.GetCompositingMode());
  SetLayerOpacity(index, layer.GetOpacity());
}

void LayerStack::DeleteLayer(int index, int chosen) {
  if (!GetLayer(index) || GetLayerCount() == 1) return;
  Settle();
  UndoGroup group(renderer_.undo);
  renderer_.dirty = renderer_.WholeCanvas();
  StackLayer(index, false);
  PushSettings(index);
  const Plan plan(*GetLayer(index));
  PushPlaces(UndoRecord(UndoRecord::DeleteLayer, index), chosen,
             {[=, this] { Insert(index, plan.Make()); }, [=, this] { Take(index); }});
}

void LayerStack::EraseLayer(int index, bool recordUndo) {
  Layer* layer = GetLayer(index);
  if (!layer) return;
  Settle();
  if (recordUndo) {
    renderer_.dirty = renderer_.WholeCanvas();
    StackLayer(index);
  }
  layer->ClearAll();
  renderer_.ResetColorMap();
  renderer_.DamageEverything(layer);
}

void LayerStack::MoveLayer(int from, int to, int chosen) {
  if (!GetLayer(from) || !GetLayer(to)) return;
  Settle();
  const auto move = [this](int from, int to) {
    const auto first = layers_.begin() + std::min(from, to), last = layers_.begin() + std::max(from, to) + 1;
    std::rotate(first, from < to ? first + 1 : last - 1, last);
    DamageBy(*GetLayer(to), std::min(from, to) == 0);
  };
  PushPlaces(UndoRecord(UndoRecord::MoveLayer, from, to), chosen, {[=] { move(to, from); }, [=] { move(from, to); }});
  renderer_.ResetColorMap();
}

void LayerStack::Mirror(int index, bool horizontal) {
  Layer& layer = *GetLayer(index);
  const Rect rect = layer.rect();
  Layer mirrored(layer.width(), layer.height());
  mirrored.BindFramebuffer();
  layer.Draw(
      LayerLook(), false, rect,
      horizontal ? Rect{rect.width, 0, -rect.width, rect.height} : Rect{0, rect.height, rect.width, -rect.height});
  layer.CopyPixels(mirrored);  // the layer itself stays, and with it its settings and its paper
  renderer_.DamageEverything(&layer);
}

void LayerStack::FlipLayer(int index, bool horizontal) {
  if (!GetLayer(index)) return;
  Settle();
  const auto mirror = [=, this] { Mirror(index, horizontal); };
  Push(UndoRecord(horizontal ? UndoRecord::FlipLayerHorizontally : UndoRecord::FlipLayerVertically, index),
       {mirror, mirror});
  renderer_.ResetColorMap();
}

void LayerStack::DuplicateLayer(int index, int chosen) {
  if (!GetLayer(index)) return;
  Settle();
  auto waiting = std::make_shared<LayerPtr>();
  const auto insertCopy = [=, this] {
    const Layer& source = *GetLayer(index);
    LayerPtr copy = std::move(*waiting);
    if (!copy) copy = CopyOf(source);
    copy->SetAlphaLocked(source.IsAlphaLocked());
    Insert(index + 1, std::move(copy));
  };
  PushPlaces(UndoRecord(UndoRecord::DuplicateLayer, index), chosen,
             {[=, this] { *waiting = Take(index + 1); }, insertCopy});
  renderer_.ResetColorMap();
}

void LayerStack::MergeLayers(int first, int second, int chosen) {
  if (!GetLayer(first) || !GetLayer(second) || first == second) return;
  if (GetLayer(first)->IsHidden() || GetLayer(second)->IsHidden()) return;
  Settle();
  UndoGroup group(renderer_.undo);
  renderer_.dirty = renderer_.WholeCanvas();
  for (const int index : {first, second}) {
    StackLayer(index, false);
    PushSettings(index);
  }
  const int place = second > first ? second - 1 : second;
  const Plan upper(*GetLayer(first)), lower(*GetLayer(second));
  const auto modeOf = [this](int index) { return BlendMode(GetLayer(index)->GetCompositingMode()); };
  const BlendMode mode = MergedMode(modeOf(first), modeOf(second));
  auto waiting = std::make_shared<LayerPtr>();
  const auto merge = [=, this] {
    LayerPtr merged = std::move(*waiting);
    if (!merged) {
      merged = lower.Make();
      DrawMerged(*this, first, second, *merged);
      merged->SetEmpty(false);
    }
    Take(first);
    Take(place);
    Insert(place, std::move(merged));
  };
  const auto part = [=, this] {  // the records before this one bring pixels and settings back
    *waiting = Take(place);
    Insert(place, lower.Make());
    Insert(first, upper.Make());
  };
  PushPlaces(UndoRecord(UndoRecord::MergeLayers, first, second), chosen, {part, merge});
  if (mode != BlendMode::Normal) SetLayerCompositingMode(place, int(mode));
  renderer_.ResetColorMap();
}

void LayerStack::SetLayerHidden(int index, bool hidden) {
  if (!GetLayer(index)) return;
  const bool old = GetLayer(index)->IsHidden();
  const auto set = [=, this](bool value) {
    if (Layer* layer = GetLayer(index)) layer->SetHidden(value);
    renderer_.DamageLook(GetLayer(index));
  };
  Push(UndoRecord(UndoRecord::HideLayer, index, old, hidden), {[=] { set(old); }, [=] { set(hidden); }});
}

void LayerStack::SetLayerOpacity(int index, float opacity) {
  if (!GetLayer(index)) return;
  const float old = GetLayer(index)->GetOpacity();
  const auto set = [=, this](float value) {
    if (Layer* layer = GetLayer(index)) layer->SetOpacity(value);
    renderer_.DamageLook(GetLayer(index));
  };
  Push(UndoRecord(UndoRecord::SetLayerOpacity, index, old, opacity), {[=] { set(old); }, [=] { set(opacity); }});
}

void LayerStack::SetLayerCompositingMode(int index, int mode) {
  if (!GetLayer(index)) return;
  const int old = GetLayer(index)->GetCompositingMode();
  const auto set = [=, this](int value) {
    if (Layer* layer = GetLayer(index)) layer->SetCompositingMode(value);
    renderer_.DamageLook(GetLayer(index));
  };
  Push(UndoRecord(UndoRecord::SetLayerCompositingMode, index, old, mode), {[=] { set(old); }, [=] { set(mode); }});
}

void LayerStack::SetLayerOpacityNow(int index, float opacity) {
  const Range range = renderer_.preset.settings().layerOpacity;
  if (Layer* layer = GetLayer(index)) layer->SetOpacity(std::max(range.min, std::min(opacity, range.max)));
  renderer_.DamageLook(GetLayer(index));
}

void LayerStack::SetLayerAlphaLocked(int index, bool locked) {
  if (Layer* layer = GetLayer(index)) layer->SetAlphaLocked(locked);
  renderer_.preset.ConfigureDrawingLayer();
}

}  // namespace engine
