#include "document/drawing/layer_reader.h"

#include <utility>

namespace {
constexpr int kPixelsInTurn = 1 << 21;  // some milliseconds
constexpr int kPatience = 3;            // with a layer that goes on changing
}  // namespace

bool LayerReader::readNext(const std::set<int>& layers, QSize canvas) {
  int rows = std::max(1, kPixelsInTurn / std::max(1, canvas.width()));
  for (const int layer : layers) {
    Copy& copy = copies_[layer];
    if (copy.whole || copy.later) continue;
    if (rows == 0) return true;
    const std::size_t row = std::size_t(4) * std::size_t(canvas.width());
    const int there = int(copy.rgba.size() / row), count = std::min(rows, canvas.height() - there);
    copy.rgba.reserve(row * std::size_t(canvas.height()));
    copy.later = !Engine_ReadLayerRows(layer, there, count, copy.rgba) ||
                 copy.rgba.size() != row * std::size_t(there + count);  // the drawing is scaled
    if (copy.later) continue;
    rows -= count;
    copy.whole = there + count == canvas.height();
    if (!copy.whole) return true;
  }
  return rows == 0 || Engine_ReadNextPreviewPart();
}

void LayerReader::layerChanged(int layer) {
  Copy& copy = copies_[layer];
  const int changes = copy.changes + 1;
  copy = {.changes = changes, .later = changes > kPatience};
}

Bytes LayerReader::take(int layer) {
  Copy& copy = copies_[layer];
  return copy.whole ? makeBytes(std::exchange(copy, {}).rgba) : Bytes();
}
