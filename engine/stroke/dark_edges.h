#pragma once
// Pigment gathers at the rim of a wet stroke: a band along its edges is darker than the inside.

#include <cstdint>
#include <memory>

#include "engine/stroke/stroke_look.h"

namespace engine {

class DarkEdges {
 public:
  // Inside the box, `result` becomes the paint with dark edges. `shape` tells where strokes end. All are canvas-sized.
  void Draw(const Layer& paint, const Layer& shape, const Layer& result, DrawState::Box box, const StrokeLook& look,
            Vec2 contentScale);
  bool MakeLayersFor(const Layer& paint);  // ahead of Draw; whether they were missing
  // How far around a change the edges change, too, in pixels.
  static int Reach(const StrokeLook& look, Vec2 contentScale);

  void MoveNoise(std::uint32_t random);
  void Free();

 private:
  std::unique_ptr<Layer> bands_, blurred_;  // the look's two bands are two channels
  struct Noise {
    std::string name;
    TexturePtr picture;
  } noise_[2];
  Vec2 noiseStart_;  // in tiles
};

}  // namespace engine
