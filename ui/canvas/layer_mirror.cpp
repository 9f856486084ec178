#include "ui/canvas/layer_mirror.h"

#include <array>
#include <bit>
#include <charconv>
#include <cstdint>

namespace {

// "move#4#1": what happened, and to which layers. Work layers of the engine have huge numbers.
struct Record {
  std::string_view kind;
  std::array<std::uint64_t, 3> fields{};

  explicit Record(std::string_view name) {
    std::size_t end = name.find('#');
    kind = name.substr(0, end);
    for (auto& field : fields) {
      if (end == name.npos) break;
      std::from_chars(name.data() + end + 1, name.data() + name.size(), field);
      end = name.find('#', end + 1);
    }
  }
  int layer(int field) const { return fields[field] < 0x7fffffff ? int(fields[field]) : -1; }
  // Opacities are written as the bits of a float between 0 and 1.
  double percent(int field) const { return std::bit_cast<float>(std::uint32_t(fields[field])) * 100.0; }
};

// Writes a setting's value before or after the record, which stands in field 1 or 2.
bool applySetting(LayerInfo& layer, const Record& record, int field) {
  if (record.kind == "hideLayer")
    layer.hidden = record.fields[field] != 0;
  else if (record.kind == "setLayerCompositingMode")
    layer.blendMode = BlendMode(std::int32_t(record.fields[field]));
  else if (record.kind == "setLayerOpacity")
    layer.opacity = record.percent(field);
  else
    return false;
  return true;
}

}  // namespace

void LayerMirror::merge(int first, int second) {
  layers_[second] = {};
  layers_.removeAt(first);
}

QList<int> LayerMirror::touchedBy(std::string_view name) const {
  const Record record(name);
  const auto& kind = record.kind;
  const int a = record.layer(0), b = record.layer(1);
  int from = a, to = a;
  if (kind == "addLayer")
    from = to = count() - 1;
  else if (kind == "deleteLayer" || kind == "duplicateLayer")
    to = count() - 1;
  else if (kind == "mergeLayer" || kind == "move")
    from = std::min(a, b), to = count() - 1;
  else if (kind != "layer" && kind != "flipLayerH" && kind != "flipLayerV" && kind != "hideLayer" &&
           kind != "setLayerCompositingMode" && kind != "setLayerOpacity")
    return {};
  QList<int> touched;
  for (int i = std::max(from, 0); i <= to; ++i) touched.append(i);
  return touched;
}

void LayerMirror::undo(std::string_view name) {
  const Record record(name);
  const auto& kind = record.kind;
  const int a = record.layer(0), b = record.layer(1);
  if (kind == "addLayer") {
    if (count() > 0) layers_.removeLast();
  } else if (kind == "deleteLayer") {
    if (a >= 0 && a <= count()) insert(a);
  } else if (kind == "mergeLayer") {
    const int merged = b > a ? b - 1 : b;
    if (!contains(merged) || a < 0 || a > count()) return;
    layers_[merged] = {};
    insert(a);
  } else if (kind == "duplicateLayer") {
    if (contains(a + 1)) remove(a + 1);
  } else if (kind == "move") {
    if (contains(a) && contains(b)) move(b, a);
  } else if (contains(a)) {
    applySetting(layers_[a], record, 1);
  }
}

void LayerMirror::redo(std::string_view name) {
  const Record record(name);
  const auto& kind = record.kind;
  const int a = record.layer(0), b = record.layer(1);
  if (kind == "addLayer") {
    layers_.append(LayerInfo{});
  } else if (kind == "deleteLayer") {
    if (contains(a)) remove(a);
  } else if (kind == "mergeLayer") {
    if (contains(a) && contains(b)) merge(a, b);
  } else if (kind == "duplicateLayer") {
    if (contains(a)) insert(a + 1, LayerInfo(layers_[a]));
  } else if (kind == "move") {
    if (contains(a) && contains(b)) move(a, b);
  } else if (contains(a)) {
    applySetting(layers_[a], record, 2);
  }
}
