#pragma once
// Where a ruler wants what the finger does at one point: symmetry repeats it elsewhere, turned or mirrored.

#include <vector>

#include "engine/geometry.h"

namespace engine {

struct StrokeContext;

struct Placement {
  Vec2 center;            // canvas points
  Vec2 x{1, 0}, y{0, 1};  // where the mark's own axes lead
  bool IsUpright() const { return x.x > 0.999f && y.y > 0.999f; }
};

std::vector<Placement> PlacementsOf(const StrokeContext&, Vec2 point);  // at least one

}  // namespace engine
