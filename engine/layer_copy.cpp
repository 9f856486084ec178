#include "engine/layer_copy.h"

namespace engine {

// GL copies from the framebuffer into the texture bound last, without regard to the scissor.
void CopyBox(const Layer& from, DrawState::Box box, const Layer& to, int x, int y) {
  if (box.width <= 0 || box.height <= 0) return;
  from.BindFramebuffer();
  draw.BindTexture(to.surface().name());
  glCopyTexSubImage2D(GL_TEXTURE_2D, 0, x, y, box.x, box.y, box.width, box.height);
}

void LayerCopy::Fit(const Layer& source) {
  if (copy_ && copy_->width() == source.width() && copy_->height() == source.height() &&
      copy_->depth() == source.depth())
    return;
  copy_ = std::make_unique<Layer>(source.width(), source.height(), Rgba{}, source.depth());
  used_ = {0, 0, source.width(), source.height()};
}

void LayerCopy::Take(const Layer& source) {
  Fit(source);
  Take(source, {0, 0, source.width(), source.height()});
}

void LayerCopy::TakeEmpty(const Layer& source) {
  Fit(source);
  const Scissored scissor(std::exchange(used_, {0, 0, 0, 0}));
  copy_->Clear();
}

void LayerCopy::Take(const Layer& source, DrawState::Box box) {
  if (!copy_) return;
  CopyBox(source, box, *copy_, box.x, box.y);
  used_ = Around(used_, box);
}

void LayerCopy::PutBack(const Layer& target, DrawState::Box box) const {
  if (copy_) CopyBox(*copy_, box, target, box.x, box.y);
}

}  // namespace engine
