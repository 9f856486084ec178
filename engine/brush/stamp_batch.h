#pragma once
// Dabs wait here until a frame has all of its own, or until there are enough for one draw call.

#include <array>
#include <cstdint>

#include "engine/brush/color_map.h"
#include "engine/geometry.h"

namespace engine {

class StampBatch {
 public:
  static constexpr int kCapacity = 64;  // quads; unsigned-byte indices reach 256 vertices

  struct Vertex {
    Vec2 position;
    float textureBlendFactor;  // first of the four numbers of "colorPointer1"; the shaders don't look at the others
    Vec2 dab;                  // texture coordinates in the dab's picture
    Vec2 texture;              // and in the brush's texture
    Color color;
  };

  // Room for another quad: top left, bottom left, top right, bottom right.
  Vertex* Add() { return &vertices_[4 * pending_++]; }
  bool IsFull() const { return pending_ == kCapacity; }
  int pending() const { return pending_; }
  void Clear() { pending_ = 0; }

  const Vertex* vertices() const { return vertices_.data(); }
  static const std::uint8_t* Indices();  // two triangles for each quad

 private:
  std::array<Vertex, 4 * kCapacity> vertices_;
  int pending_ = 0;
};

}  // namespace engine
