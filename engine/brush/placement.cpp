#include "engine/brush/placement.h"

#include <cmath>

#include "engine/stroke/stroke_context.h"

namespace engine {
namespace {

bool IsUnit(Vec2 v) { return std::abs(Length(v) - 1) < 0.05f; }

}  // namespace

std::vector<Placement> PlacementsOf(const StrokeContext& context, Vec2 point) {
  if (!context.mapPoint) return {{point}};
  std::vector<Placement> placements;
  for (const Vec2 center : context.mapPoint(point)) placements.push_back({center});
  if (placements.empty()) return {{point}};
  if (placements.size() == 1) return placements;
  // A ruler tells places only. Where it takes two neighbours of the point shows how each copy lies.
  const std::vector<Vec2> right = context.mapPoint(point + Vec2{1, 0}), below = context.mapPoint(point + Vec2{0, 1});
  if (right.size() != placements.size() || below.size() != placements.size()) return placements;
  for (std::size_t i = 0; i < placements.size(); ++i) {
    Placement& p = placements[i];
    const Vec2 x = right[i] - p.center, y = below[i] - p.center;
    if (IsUnit(x) && IsUnit(y)) p.x = x, p.y = y;
  }
  return placements;
}

}  // namespace engine
