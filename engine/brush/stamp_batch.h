#pragma once
// Dabs wait here until there are enough of them for one draw call.

#include <array>
#include <cstdint>

#include "engine/brush/color_map.h"
#include "engine/geometry.h"

namespace engine {

class StampBatch {
 public:
  static constexpr int kCapacity = 64;  // unsigned-byte indices reach 256 vertices

  struct Vertex {
    Vec2 position;
    Vec2 dab;      // texture coordinates of the dab
    Vec2 texture;  // texture coordinates of the brush's texture
    Color color;   // straight
    float textureBlendFactor;
  };

  std::array<Vertex, 4 * kCapacity> vertices;
  int pending = 0;  // quads not drawn yet

  bool IsFull() const { return pending == kCapacity; }
  Vertex* Add() { return &vertices[4 * pending++]; }

  // Six for each quad: its corners are top left, bottom left, top right, bottom right.
  static const std::array<std::uint8_t, 6 * kCapacity>& Indices();
};

}  // namespace engine
