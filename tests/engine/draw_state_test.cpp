// Shapes land where their matrices put them.

#include <gtest/gtest.h>

#include <numbers>

#include "engine/gl/shader_program.h"
#include "engine/layers/layer.h"
#include "tests/engine/drawing.h"

namespace {

using namespace engine;

TEST(DrawState, ShapesAreScaledThenTurnedThenMoved) {
  Drawing drawing;
  Layer sheet(32, 32);
  sheet.Clear();
  sheet.BindFramebuffer();
  draw.UseProgram(ShaderProgram::Get("colorShader"));
  draw.projection = Matrix::Points(32, 32);
  draw.modelView = {};
  draw.modelView.Translate(16, 16).Rotate(std::numbers::pi_v<float> / 2).Scale(2, 1);
  draw.BlendFunc(GL_ONE, GL_ZERO);
  draw.Color(1, 1, 1, 1);
  constexpr Vec2 corners[] = {{0, 0}, {5, 0}, {0, 3}, {5, 3}};
  constexpr std::uint16_t triangles[] = {0, 1, 2, 1, 3, 2};
  draw.VertexPointer(corners, 0);
  draw.DrawElements(GL_TRIANGLES, 6, triangles);
  // Ten pixels down and three to the left.
  const auto painted = [&](int x, int y) { return sheet.ReadPixels(x, 31 - y, 1, 1)[3] == 255; };
  for (const auto& [x, y] : {std::pair{13, 16}, {15, 25}}) EXPECT_TRUE(painted(x, y)) << x << " " << y;
  for (const auto& [x, y] : {std::pair{12, 16}, {15, 26}, {16, 20}, {14, 15}}) EXPECT_FALSE(painted(x, y)) << x;
}

}  // namespace
