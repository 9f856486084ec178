#include "ui/canvas/layer_mirror.h"

namespace {

// Writes a setting's value before or after the record, which stands in field 1 or 2.
void applySetting(LayerInfo& layer, const UndoRecord& record, int field) {
  if (record.kind == UndoRecord::HideLayer)
    layer.hidden = record.Number(field) != 0;
  else if (record.kind == UndoRecord::SetLayerCompositingMode)
    layer.blendMode = BlendMode(record.Number(field));
  else if (record.kind == UndoRecord::SetLayerOpacity)
    layer.opacity = record.Fraction(field) * 100.0;
}

}  // namespace

void LayerMirror::merge(int first, int second) {
  layers_[second] = {};
  layers_.removeAt(first);
}

QList<int> LayerMirror::touchedBy(const UndoRecord& record) const {
  const int a = record.Layer(), b = record.Layer(1), top = count() - 1;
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

void LayerMirror::undo(const UndoRecord& record) {
  const int a = record.Layer(), b = record.Layer(1);
  if (record.kind == UndoRecord::AddLayer) {
    if (count() > 0) layers_.removeLast();
  } else if (record.kind == UndoRecord::DeleteLayer) {
    if (a >= 0 && a <= count()) insert(a);
  } else if (record.kind == UndoRecord::MergeLayers) {
    const int merged = b > a ? b - 1 : b;
    if (!contains(merged) || a < 0 || a > count()) return;
    layers_[merged] = {};
    insert(a);
  } else if (record.kind == UndoRecord::DuplicateLayer) {
    if (contains(a + 1)) remove(a + 1);
  } else if (record.kind == UndoRecord::MoveLayer) {
    if (contains(a) && contains(b)) move(b, a);
  } else if (contains(a)) {
    applySetting(layers_[a], record, 1);
  }
}

void LayerMirror::redo(const UndoRecord& record) {
  const int a = record.Layer(), b = record.Layer(1);
  if (record.kind == UndoRecord::AddLayer) {
    layers_.append(LayerInfo{});
  } else if (record.kind == UndoRecord::DeleteLayer) {
    if (contains(a)) remove(a);
  } else if (record.kind == UndoRecord::MergeLayers) {
    if (contains(a) && contains(b)) merge(a, b);
  } else if (record.kind == UndoRecord::DuplicateLayer) {
    if (contains(a)) insert(a + 1, LayerInfo(layers_[a]));
  } else if (record.kind == UndoRecord::MoveLayer) {
    if (contains(a) && contains(b)) move(a, b);
  } else if (contains(a)) {
    applySetting(layers_[a], record, 2);
  }
}
