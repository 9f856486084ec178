#pragma once
// A copy of a layer that is kept up to date a rectangle at a time, so that changes can be taken back without reading
// pixels from the GPU.
//
// It consists of tiles, which are made where something reaches them: the copy of a thin line takes next to no memory.
// Without a GPU, that for a whole layer takes longer to get than a frame lasts.

#include <memory>
#include <vector>

#include "engine/layers/layer.h"

namespace engine {

// Copies pixels on the GPU. Both layers have the same depth.
void CopyBox(const Layer& from, DrawState::Box box, const Layer& to, int x, int y);

class LayerCopy {
 public:
  static constexpr int kTileSide = 256;

  void Take(const Layer& source);                      // all of it
  void TakeEmpty(const Layer& source);                 // the same, much faster, for a layer with nothing on it
  void Take(const Layer& source, DrawState::Box box);  // what has changed since
  // All of it, when somebody can tell what changes before it does.
  void TakeLater(const Layer& source);
  void KeepBeforeChange(DrawState::Box box);
  bool IsTaken() const { return taken_; }
  void PutBack(const Layer& target, DrawState::Box box) const;
  void ReadStored(DrawState::Box box, std::uint8_t* pixels) const;  // as the layer's own
  void Free() { *this = {}; }

 private:
  void Fit(const Layer& source);
  Layer& Tile(int column, int row) const;  // made at its first use, with what the layer has there
  // Calls `use(tile, part, x, y)` for each tile that the box reaches: the part of the box in the tile's own pixels, and
  // the layer's pixel where that part begins.
  template <class Use>
  void ForEachPart(DrawState::Box box, Use use) const;

  mutable std::vector<std::unique_ptr<Layer>>
      tiles_;  // row after row, from the bottom; none where nothing has been yet
  int width_ = 0, height_ = 0, columns_ = 0;
  Layer::Depth depth_ = Layer::Depth::Bytes;
  bool taken_ = false;
  const Layer* later_ = nullptr;  // has what lies in tiles that aren't there
};

}  // namespace engine
