#include "engine/layers/merging.h"

#include <memory>
#include <utility>

#include "engine/gl/shader_program.h"
#include "engine/layers/layer_stack.h"

namespace engine {
namespace {

// A picture of layers laid over each other, of the merged layer's size.
class Pile {
 public:
  explicit Pile(const Layer& size)
      : picture_(std::make_unique<Layer>(size.width(), size.height())),
        next_(std::make_unique<Layer>(size.width(), size.height())) {
    picture_->Clear();
  }
  void Lay(const Layer& layer) {
    layer.DrawInto(*next_, layer.LookOver(picture_.get()));
    std::swap(picture_, next_);
  }
  const Layer& Picture() const { return *picture_; }

 private:
  std::unique_ptr<Layer> picture_, next_;
};

}  // namespace

void DrawMerged(const LayerStack& layers, int upper, int lower, const Layer& merged) {
  const Layer &a = *layers.GetLayer(upper), &b = *layers.GetLayer(lower);
  const BlendMode modeOfA = BlendMode(a.GetCompositingMode()), modeOfB = BlendMode(b.GetCompositingMode());
  const BlendMode mode = MergedMode(modeOfA, modeOfB);
  Pile alone(merged);
  alone.Lay(b);
  alone.Lay(a);
  if (mode == modeOfA && mode == modeOfB) return alone.Picture().DrawInto(merged, {});

  Pile all(merged);
  for (int i = 0; i < lower; ++i)
    if (const Layer& layer = *layers.GetLayer(i); &layer != &a && !layer.IsHidden()) all.Lay(layer);
  Layer below(merged.width(), merged.height());
  all.Picture().DrawInto(below, {});
  all.Lay(b);
  all.Lay(a);

  merged.BindFramebuffer();
  draw.UseProgram(ShaderProgram::Get("mergedShader"));
  draw.SetPixels(merged.rect());
  draw.BlendFunc(GL_ONE, GL_ZERO);
  int unit = 0;
  for (const Layer* picture : {&all.Picture(), static_cast<const Layer*>(&below), &alone.Picture()}) {
    draw.BindTexture(picture->surface().name(), unit++);
    draw.SetFilter(GL_NEAREST);
  }
  draw.DrawQuad(merged.rect());
}

}  // namespace engine
