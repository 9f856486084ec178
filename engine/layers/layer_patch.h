#pragma once
// What lay in some boxes of a layer, so that something can be drawn there for a moment. It stays on the GPU.

#include <memory>
#include <vector>

#include "engine/layers/layer.h"

namespace engine {

class LayerPatch {
 public:
  void Take(const Layer& source, const std::vector<DrawState::Box>& boxes);
  void PutBack(const Layer& target) const;

 private:
  struct Part {
    std::unique_ptr<Layer> pixels;  // in its corner; larger than the box, so that the next one fits, too
    DrawState::Box box;
  };
  std::vector<Part> parts_;
};

}  // namespace engine
