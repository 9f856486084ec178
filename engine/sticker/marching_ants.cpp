#include "engine/sticker/marching_ants.h"

#include "engine/gl/shader_program.h"
#include "engine/renderer.h"

namespace engine {
namespace {

constexpr float kPeriod = 8;  // view points from one dash to the next of its colour

// How many dashes lead to each point. A closed path has a whole number of them, so that its ends fit together.
std::vector<Vec2> DashesAlong(const std::vector<Vec2>& path) {
  std::vector<Vec2> dashes(path.size());
  for (std::size_t i = 1; i < path.size(); ++i) dashes[i].x = dashes[i - 1].x + Length(path[i] - path[i - 1]) / kPeriod;
  const float all = dashes.back().x;
  if (path.front() == path.back() && all >= 1)
    for (Vec2& dash : dashes) dash.x *= std::round(all) / all;
  return dashes;
}

}  // namespace

void DrawMarchingAnts(const DrawingRenderer& renderer, const std::vector<Vec2>& viewPoints, float phase) {
  if (viewPoints.size() < 2) return;
  const Vec2 scale = renderer.contentScale;
  draw.projection = Matrix::Points(float(renderer.viewWidth) / scale.x, float(renderer.viewHeight) / scale.y);
  draw.modelView = {};
  draw.UseProgram(ShaderProgram::Get("marchingAntShader"));
  draw.BlendFunc(GL_ONE, GL_ZERO);
  draw.Color(phase, 0, 0, 0);
  glLineWidth(std::max(scale.x * renderer.shownScale, 1.f));
  const std::vector<Vec2> dashes = DashesAlong(viewPoints);
  draw.VertexPointer(viewPoints.data(), sizeof(Vec2));
  draw.TexCoordPointer(dashes.data(), sizeof(Vec2));
  draw.DrawArrays(GL_LINE_STRIP, 0, static_cast<int>(viewPoints.size()));
}

}  // namespace engine
