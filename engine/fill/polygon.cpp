#include "engine/fill/polygon.h"

#include <GL/glu.h>

#include <array>
#include <cmath>
#include <deque>
#include <memory>

#include "engine/host.h"

namespace engine::polygon {
namespace {

constexpr float kFarthest = 1e6f;  // no canvas reaches that far; what isn't a number doesn't either

using Vertex = std::array<GLdouble, 3>;

struct Outcome {
  std::deque<Vertex> crossings;  // the library keeps pointers to them
  std::vector<Vec2> triangles;
  bool failed = false;
};

void AddCorner(void* vertex, void* outcome) {
  const auto& [x, y, z] = *static_cast<const Vertex*>(vertex);
  static_cast<Outcome*>(outcome)->triangles.push_back({float(x), float(y)});
}

void AddCrossing(GLdouble at[3], void* [4], GLfloat[4], void** vertex, void* outcome) {
  *vertex = &static_cast<Outcome*>(outcome)->crossings.emplace_back(Vertex{at[0], at[1], 0});
}

void Fail(GLenum error, void* outcome) {
  Log("Tesselator", "Not filled: error %u\n", error);
  static_cast<Outcome*>(outcome)->failed = true;
}

// With a callback for edges there are single triangles only. Without one a shortcut would also cover twice what a path
// winds around twice.
void MarkEdge(GLboolean, void*) {}

template <class Function>
void SetCallback(GLUtesselator* tesselator, GLenum which, Function* function) {
  gluTessCallback(tesselator, which, reinterpret_cast<_GLUfuncptr>(function));
}

}  // namespace

std::vector<Vec2> Triangles(std::span<const std::vector<Vec2>> paths) {
  const std::unique_ptr<GLUtesselator, void (*)(GLUtesselator*)> owner(gluNewTess(), gluDeleteTess);
  GLUtesselator* const tesselator = owner.get();
  if (!tesselator) return {};
  SetCallback(tesselator, GLU_TESS_VERTEX_DATA, AddCorner);
  SetCallback(tesselator, GLU_TESS_COMBINE_DATA, AddCrossing);
  SetCallback(tesselator, GLU_TESS_ERROR_DATA, Fail);
  SetCallback(tesselator, GLU_TESS_EDGE_FLAG_DATA, MarkEdge);
  gluTessProperty(tesselator, GLU_TESS_WINDING_RULE, GLU_TESS_WINDING_NONZERO);
  gluTessNormal(tesselator, 0, 0, 1);

  std::deque<Vertex> vertices;
  Outcome outcome;
  gluTessBeginPolygon(tesselator, &outcome);
  for (const auto& path : paths) {
    gluTessBeginContour(tesselator);
    for (const Vec2& point : path) {
      if (!(std::abs(point.x) < kFarthest && std::abs(point.y) < kFarthest)) continue;
      Vertex& vertex = vertices.emplace_back(Vertex{point.x, point.y, 0});
      gluTessVertex(tesselator, vertex.data(), &vertex);
    }
    gluTessEndContour(tesselator);
  }
  gluTessEndPolygon(tesselator);
  Trace("Tesselator_Render", "vertexCount = %zu, elementCount = %zu\n", vertices.size() + outcome.crossings.size(),
        outcome.triangles.size() / 3);
  return outcome.failed ? std::vector<Vec2>() : std::move(outcome.triangles);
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
