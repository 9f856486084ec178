#pragma once
// A copy of a layer that is kept up to date a rectangle at a time, so that changes can be taken back without reading
// pixels from the GPU.
//
// It consists of strips of rows. Without a GPU, the memory for a whole layer takes longer to get than a frame lasts:
// strips are made when something reaches them, or ahead, one in each frame.

#include <memory>
#include <vector>

#include "engine/layers/layer.h"

namespace engine {

// Copies pixels on the GPU. Both layers have the same depth.
void CopyBox(const Layer& from, DrawState::Box box, const Layer& to, int x, int y);

class LayerCopy {
 public:
  static constexpr int kStripRows = 192;

  bool MakeNextStrip(const Layer& source);             // ahead of the first Take; whether one was missing
  void Take(const Layer& source);                      // all of it
  void TakeEmpty(const Layer& source);                 // the same, much faster, for a layer with nothing on it
  void Take(const Layer& source, DrawState::Box box);  // what has changed since
  bool IsTaken() const { return taken_; }
  void PutBack(const Layer& target, DrawState::Box box) const;
  void ReadStored(DrawState::Box box, std::uint8_t* pixels) const;  // as the layer's own
  void Free() { *this = {}; }

 private:
  void Fit(const Layer& source);
  Layer& MakeStrip(std::size_t index) const;
  // Calls `use(strip, part, y)` for each strip that the box reaches, from the bottom: the part of the box in the
  // strip's own pixels, and the layer's row where that part begins.
  template <class Use>
  void ForEachPart(DrawState::Box box, Use use) const;

  mutable std::vector<std::unique_ptr<Layer>> strips_;  // from the bottom; none where nothing has been yet
  int width_ = 0, height_ = 0;
  Layer::Depth depth_ = Layer::Depth::Bytes;
  bool taken_ = false;
  DrawState::Box used_;  // outside of it the copy is empty
};

}  // namespace engine
