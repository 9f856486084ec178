#include "ui/canvas/layer_mirror.h"

namespace {

// Writes a setting's value before or after the record, which stands in field 1 or 2.
void applySetting(LayerSettings& layer, const UndoRecord& record, int field) {
  if (record.kind == UndoRecord::HideLayer)
    layer.hidden = record.Number(field) != 0;
  else if (record.kind == UndoRecord::SetLayerCompositingMode)
    layer.blendMode = BlendMode(record.Number(field));
  else if (record.kind == UndoRecord::SetLayerOpacity)
    layer.opacity = record.Fraction(field) * 100.0;
}

bool contains(const LayerList& layers, int index) { return index >= 0 && index < layers.size(); }

}  // namespace

void mergeLayers(LayerList& layers, int first, int second) {
  const BlendMode mode = MergedMode(layers[first].blendMode, layers[second].blendMode);
  layers[second] = {};
  layers[second].blendMode = mode;
  layers.removeAt(first);
}

QList<int> layersTouchedBy(const UndoRecord& record, int count) {
  const int a = record.Layer(), b = record.Layer(1), top = count - 1;
  const auto range = [](int from, int to) {
    QList<int> touched;
    for (int i = std::max(from, 0); i <= to; ++i) touched.append(i);
    return touched;
  };
  switch (record.kind) {
    case UndoRecord::Other:
    case UndoRecord::ColorMap:
    case UndoRecord::Paper:
      return {};
    case UndoRecord::AddLayer:
      return range(top, top);
    case UndoRecord::DeleteLayer:
    case UndoRecord::DuplicateLayer:
      return range(a, top);
    case UndoRecord::MergeLayers:
    case UndoRecord::MoveLayer:
      return range(std::min(a, b), top);
    default:
      return range(a, a);
  }
}

bool changesOnlyTheLook(const UndoRecord& record) {
  return record.kind == UndoRecord::HideLayer || record.kind == UndoRecord::SetLayerOpacity ||
         record.kind == UndoRecord::SetLayerCompositingMode;
}

bool changesPlaces(const UndoRecord& record) {
  return record.kind == UndoRecord::AddLayer || record.kind == UndoRecord::DeleteLayer ||
         record.kind == UndoRecord::MoveLayer || record.kind == UndoRecord::MergeLayers ||
         record.kind == UndoRecord::DuplicateLayer;
}

void undoInLayers(LayerList& layers, const UndoRecord& record) {
  const int a = record.Layer(), b = record.Layer(1);
  if (record.kind == UndoRecord::AddLayer) {
    if (!layers.isEmpty()) layers.removeLast();
  } else if (record.kind == UndoRecord::DeleteLayer) {
    if (a >= 0 && a <= layers.size()) layers.insert(a, LayerSettings());
  } else if (record.kind == UndoRecord::MergeLayers) {
    const int merged = b > a ? b - 1 : b;
    if (!contains(layers, merged) || a < 0 || a > layers.size()) return;
    layers[merged] = {};
    layers.insert(a, LayerSettings());
  } else if (record.kind == UndoRecord::DuplicateLayer) {
    if (contains(layers, a + 1)) layers.removeAt(a + 1);
  } else if (record.kind == UndoRecord::MoveLayer) {
    if (contains(layers, a) && contains(layers, b)) layers.move(b, a);
  } else if (contains(layers, a)) {
    applySetting(layers[a], record, 1);
  }
}

void redoInLayers(LayerList& layers, const UndoRecord& record) {
  const int a = record.Layer(), b = record.Layer(1);
  if (record.kind == UndoRecord::AddLayer) {
    layers.append(LayerSettings());
  } else if (record.kind == UndoRecord::DeleteLayer) {
    if (contains(layers, a)) layers.removeAt(a);
  } else if (record.kind == UndoRecord::MergeLayers) {
    if (contains(layers, a) && contains(layers, b)) mergeLayers(layers, a, b);
  } else if (record.kind == UndoRecord::DuplicateLayer) {
    if (contains(layers, a)) layers.insert(a + 1, LayerSettings(layers[a]));
  } else if (record.kind == UndoRecord::MoveLayer) {
    if (contains(layers, a) && contains(layers, b)) layers.move(a, b);
  } else if (contains(layers, a)) {
    applySetting(layers[a], record, 2);
  }
}
