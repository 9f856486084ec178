#include "engine/fill/polygon.h"

#include <tesselator.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>

#include "engine/host.h"

namespace engine::polygon {
namespace {
constexpr float kFarthest = 1e6f;  // no canvas reaches that far; what isn't a number doesn't either
}

std::vector<Vec2> Triangles(std::span<const std::vector<Vec2>> paths) {
  const std::unique_ptr<TESStesselator, void (*)(TESStesselator*)> tesselator(tessNewTess(nullptr), tessDeleteTess);
  if (!tesselator) return {};
  for (const auto& path : paths) {
    std::vector<std::array<TESSreal, 2>> contour;
    for (const Vec2& point : path)
      if (std::abs(point.x) < kFarthest && std::abs(point.y) < kFarthest) contour.push_back({point.x, point.y});
    if (contour.size() < 3) continue;
    tessAddContour(tesselator.get(), 2, contour.data(), sizeof contour[0], static_cast<int>(contour.size()));
  }
  constexpr int kCorners = 3;
  const std::array<TESSreal, 3> normal{0, 0, -1};
  if (!tessTesselate(tesselator.get(), TESS_WINDING_NONZERO, TESS_POLYGONS, kCorners, 2, normal.data())) return {};

  const TESSreal* vertices = tessGetVertices(tesselator.get());
  const TESSindex* elements = tessGetElements(tesselator.get());
  const int count = tessGetElementCount(tesselator.get()) * kCorners;
  Trace("Tesselator_Render", "count = %d, vertexCount = %d, elementCount = %d\n", count,
        tessGetVertexCount(tesselator.get()), tessGetElementCount(tesselator.get()));
  std::vector<Vec2> triangles;
  triangles.reserve(count);
  TESSindex last = 0;
  for (int i = 0; i < count; ++i) {
    if (elements[i] != TESS_UNDEF) last = elements[i];  // else a triangle without area
    triangles.push_back({static_cast<float>(vertices[last * 2]), static_cast<float>(vertices[last * 2 + 1])});
  }
  return triangles;
}

int WindingNumber(std::span<const Vec2> path, Vec2 point) {
  int winding = 0;
  for (std::size_t i = 1; i < path.size(); ++i) {
    const Vec2 from = path[i - 1], to = path[i];
    const float side = (to.x - from.x) * (point.y - from.y) - (to.y - from.y) * (point.x - from.x);
    if (from.y <= point.y && to.y > point.y && side >= 1) ++winding;
    if (from.y > point.y && to.y <= point.y && side <= -1) --winding;
  }
  return winding;
}

}  // namespace engine::polygon
