#include "engine/undo/undo_record.h"

#include <algorithm>
#include <charconv>

namespace {

constexpr struct {
  UndoRecord::Kind kind;
  std::string_view word;
  std::size_t fields;
} kNames[] = {
    {UndoRecord::LayerPixels, "layer", 2},
    {UndoRecord::ColorMap, "colormap", 1},
    {UndoRecord::Paper, "paper", 0},
    {UndoRecord::AddLayer, "addLayer", 2},
    {UndoRecord::DeleteLayer, "deleteLayer", 1},
    {UndoRecord::MoveLayer, "move", 2},
    {UndoRecord::MergeLayers, "mergeLayer", 2},
    {UndoRecord::DuplicateLayer, "duplicateLayer", 1},
    {UndoRecord::FlipLayerHorizontally, "flipLayerH", 1},
    {UndoRecord::FlipLayerVertically, "flipLayerV", 1},
    {UndoRecord::HideLayer, "hideLayer", 3},
    {UndoRecord::SetLayerOpacity, "setLayerOpacity", 3},
    {UndoRecord::SetLayerCompositingMode, "setLayerCompositingMode", 3},
};

}  // namespace

std::string UndoRecord::Name() const {
  const auto* const form = std::ranges::find(kNames, kind, [](const auto& form) { return form.kind; });
  if (form == std::end(kNames)) return {};
  std::string name(form->word);
  for (std::size_t i = 0; i < form->fields; ++i) name += '#' + std::to_string(fields_[i]);
  return name;
}

UndoRecord::UndoRecord(std::string_view name) {
  std::size_t end = name.find('#');
  const auto* const form = std::ranges::find(kNames, name.substr(0, end), [](const auto& form) { return form.word; });
  if (form == std::end(kNames)) return;
  kind = form->kind;
  for (std::size_t i = 0; i < form->fields && end != name.npos; ++i) {
    std::from_chars(name.data() + end + 1, name.data() + name.size(), fields_[i]);
    end = name.find('#', end + 1);
  }
}

int UndoRecord::Layer(int field) const {
  const int layer = Number(field);
  return layer < 0 ? -1 : layer;
}
