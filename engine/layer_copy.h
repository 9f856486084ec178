#pragma once
// A copy of a layer that is kept up to date a rectangle at a time, so that changes can be taken back without reading
// pixels from the GPU.

#include <memory>

#include "engine/layer.h"

namespace engine {

// Copies pixels on the GPU. Both layers have the same depth.
void CopyBox(const Layer& from, DrawState::Box box, const Layer& to, int x, int y);

class LayerCopy {
 public:
  void Take(const Layer& source);                      // all of it
  void TakeEmpty(const Layer& source);                 // the same, much faster, for a layer with nothing on it
  void Take(const Layer& source, DrawState::Box box);  // what has changed since
  void PutBack(const Layer& target, DrawState::Box box) const;
  void Free() { copy_.reset(); }
  const Layer* get() const { return copy_.get(); }  // null before the first Take

 private:
  void Fit(const Layer& source);

  std::unique_ptr<Layer> copy_;
  DrawState::Box used_;  // outside of it the copy is empty
};

}  // namespace engine
