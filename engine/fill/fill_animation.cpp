// A fill that spreads from the point that was tapped: the layer as it was is shown, and a growing circle of the new
// one.
#include "engine/fill/fills.h"
#include "engine/gl/shader_program.h"
#include "engine/renderer.h"

namespace engine {
namespace {

class SpreadingFill : public FillAnimation {
 public:
  explicit SpreadingFill(Vec2 centre) : centre_(centre) {}
  const ShaderProgram* GetProgram() const override { return ShaderProgram::Get("fillAnimationShader"); }
  int SetUniforms(const Layer& layer) override {
    draw.Color(centre_.x, centre_.y, float(step) / stepCount, std::max(layer.width(), layer.height()), 1);
    return 1;
  }

 private:
  Vec2 centre_;  // pixels, y from the bottom
};

}  // namespace

void Fills::StartFillAnimation(float x, float y) {
  const Layer* current = renderer_.layers.GetCurrentLayer();
  if (before_ || !current) return;
  renderer_.UseContext();
  if (current->IsBlank()) {
    before_ = std::make_unique<Layer>(Layer::OnDemand{}, current->width(), current->height());
  } else {
    before_ = std::make_unique<Layer>(current->width(), current->height(), current->GetClearColor());
    before_->CopyPixels(*current);
  }
  before_->SetAuxiliaryLayer(current);
  const Vec2 scale = renderer_.contentScale;
  const Vec2 point = renderer_.ViewToCanvas({x / scale.x, y / scale.y});
  before_->SetFillAnimation(
      std::make_unique<SpreadingFill>(Vec2{point.x * scale.x, current->height() - point.y * scale.y}));
}

void Fills::PlayFillAnimation() {
  if (!before_ || spreading_) return;
  spreading_ = true;
  renderer_.DamageLook();
}

void Fills::StopFillAnimation() {
  if (!spreading_) return;
  renderer_.UseContext();
  spreading_ = false;
  renderer_.Forget(before_.get());
  before_.reset();
  renderer_.DamageLook();
}

void Fills::Forget(const Layer* gone) {
  if (!before_ || before_->GetAuxiliaryLayer() != gone) return;
  before_.reset();
  spreading_ = false;
}

bool Fills::IsFillAnimationRunning() const { return spreading_; }

void Fills::AdvanceFillAnimation() {
  if (!spreading_) return;
  FillAnimation& animation = *before_->GetFillAnimation();
  if (++animation.step > animation.stepCount) StopFillAnimation();
  renderer_.DamageLook();
}

}  // namespace engine
