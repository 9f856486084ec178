#include "engine/sticker/marching_ants.h"

#include "engine/gl/shader_program.h"
#include "engine/renderer.h"

namespace engine {

void DrawMarchingAnts(const DrawingRenderer& renderer, const std::vector<Vec2>& viewPoints, float phase) {
  if (viewPoints.size() < 2) return;
  const Vec2 scale = renderer.contentScale;
  const float width = renderer.viewWidth, height = renderer.viewHeight;  // pixels
  draw.projection = Matrix::Points(width / scale.x, height / scale.y);
  draw.modelView = {};
  draw.UseProgram(ShaderProgram::Get("marchingAntShader"));
  draw.BlendFunc(GL_ONE, GL_ZERO);
  draw.Color(width, height, phase, 300 / std::max(scale.x, scale.y));
  glLineWidth(scale.x);
  draw.VertexPointer(viewPoints.data(), sizeof(Vec2));
  draw.DrawArrays(GL_LINE_STRIP, 0, static_cast<int>(viewPoints.size()));
}

}  // namespace engine
