// A fill that spreads from the point that was tapped: the view as it was lies over the new one, and a circle grows in
// it.
#include "engine/fill/fills.h"
#include "engine/gl/shader_program.h"
#include "engine/renderer.h"

namespace engine {

constexpr int kSteps = 40;

void Fills::StartFillAnimation(float x, float y) {
  if (!renderer_.HasSurface()) return;
  renderer_.UseContext();
  spread_ = {.before = renderer_.CopyView(), .frame = renderer_.frame, .centre = {x, float(renderer_.viewHeight) - y}};
}

void Fills::PlayFillAnimation() { spread_.plays = spread_.before != nullptr; }

void Fills::StopFillAnimation() {
  if (spread_.plays) UncoverView();
}

void Fills::UncoverView() {
  renderer_.UseContext();
  renderer_.bucket.FinishPainting();
  spread_ = {};
  renderer_.DamageView();
}

bool Fills::IsFillAnimationRunning() const { return spread_.plays || renderer_.bucket.IsFilling(); }

void Fills::AdvanceFillAnimation() {
  if (!spread_.before) return;
  const bool fits = spread_.before->width() == renderer_.viewWidth && spread_.before->height() == renderer_.viewHeight;
  if (!fits || spread_.frame != renderer_.frame) return UncoverView();
  if (!spread_.plays || renderer_.bucket.IsFilling()) return;
  renderer_.DamageView();
  if (++spread_.step > kSteps) UncoverView();
}

void Fills::DrawFillAnimation() const {
  if (!spread_.before) return;
  const Rect view = spread_.before->rect();
  draw.UseProgram(ShaderProgram::Get("fillAnimationShader"));
  draw.SetPixels(view);
  draw.BlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
  draw.Color(view.width, view.height, 0, 0);
  draw.Color(spread_.centre.x, spread_.centre.y, float(spread_.step) / kSteps,
             std::max(spread_.frame.width, spread_.frame.height), 1);
  draw.BindTexture(spread_.before->surface().name());
  draw.SetFilter(GL_LINEAR);
  draw.DrawQuad(view);
}

}  // namespace engine
