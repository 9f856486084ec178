#pragma once
// A picture at half its size, at a quarter and so on, for whoever shows it that small: shown directly, most of its
// pixels would be left out, and thin lines with them. Only what has changed is halved again.

#include <memory>
#include <vector>

#include "engine/layers/layer.h"

namespace engine {

class HalvedPictures {
 public:
  // The one that is shown at more than half its size: the picture itself when `scale` is.
  const Layer& At(float scale, const Layer& picture);
  const Layer& LastAt(float scale, const Layer& picture) const;  // as At() left it, which isn't called for this
  void Changed(DrawState::Box box);                              // pixels of the picture
  void Free() { halves_.clear(); }

 private:
  struct Half {
    std::unique_ptr<Layer> picture;
    DrawState::Box changed;  // where the larger picture has changed since
  };
  std::vector<Half> halves_;
};

}  // namespace engine
