#pragma once
// On a colouring page paint stays in the region where its stroke began. With symmetry it begins in several at once:
// joined they take the place of the page's regions until the stroke ends.

#include <memory>

#include "engine/geometry.h"

namespace engine {

class DrawingRenderer;
class Layer;

class JoinedRegions {
 public:
  explicit JoinedRegions(DrawingRenderer& renderer) : renderer_(renderer) {}

  void Begin(Vec2 startPixel);  // chooses the region, or several
  void End();

 private:
  bool IsInRegion(const Layer& page, Vec2 canvasPoint) const;
  std::shared_ptr<const Layer> Join(const std::shared_ptr<const Layer>& page, Vec2 start) const;
  void Use(const std::shared_ptr<const Layer>& mask) const;

  DrawingRenderer& renderer_;
  std::shared_ptr<const Layer> page_, joined_;  // none: the stroke has one region only
};

}  // namespace engine
