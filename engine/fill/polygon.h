#pragma once
#include <span>
#include <vector>

#include "engine/geometry.h"

namespace engine::polygon {

// Three points a triangle, covering what the paths wind around (non-zero rule), each spot once.
// Empty when there is no area or the paths can't be resolved.
std::vector<Vec2> Triangles(std::span<const std::vector<Vec2>> paths);

// How often the path winds around the point; the edge from its last to its first point doesn't count.
int WindingNumber(std::span<const Vec2> path, Vec2 point);

}  // namespace engine::polygon
