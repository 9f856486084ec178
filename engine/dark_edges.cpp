#include "engine/dark_edges.h"

#include <cmath>
#include <memory>
#include <random>

#include "engine/layer_copy.h"
#include "engine/shader_program.h"

namespace engine {
namespace {

constexpr int kMaxSteps = 64;  // presets come from outside

int Steps(const DarkenEdges& edges) { return std::clamp(int(edges.size), 0, kMaxSteps); }
int Blurs(const DarkenEdges& edges) {
  return edges.blurSize >= 0.5f ? std::clamp(edges.blurMultiplier, 0, kMaxSteps) : 0;
}
float Sigma(const DarkenEdges& edges, float scale) {
  return (edges.blurSize * scale * 1.5f + 1) / std::sqrt(11.082527f);
}

// All layers here have the size of the wet area, so that drying costs by the paint and not by the canvas.
class EdgeWork {
 public:
  EdgeWork(int width, int height, Vec2 contentScale) : width_(width), height_(height), scale_(contentScale) {}

  std::unique_ptr<Layer> New() const { return std::make_unique<Layer>(width_, height_); }

  // Where the shape's alpha changes, `steps` wider on both sides. Looking farther finds the same band as widening it
  // step by step, in one pass.
  std::unique_ptr<Layer> Band(const Layer& shape, int steps) const {
    auto band = New();
    DrawEdges(shape, *band, 1, GL_ZERO);
    if (steps > 0) DrawEdges(shape, *band, float(steps + 1), GL_ONE);
    return band;
  }

  void Blur(Layer& layer, Layer& helper, float sigma) const {
    // The fewer texels, the faster; few steps, so that few programs are built.
    int reach = 2;
    while (float(reach) < 3 * sigma && reach < 16) reach *= 2;
    const std::string variant = ":" + std::to_string(reach), define = "#define reach " + std::to_string(reach) + "\n";
    const auto program = [&](const char* name) { return ShaderProgram::GetVariant(name + variant, define); };
    Begin(program("horizontalGaussianBlurShader"), helper);
    draw.Color(1.f / float(width_), 1, 1, sigma, 1);
    Finish(layer);
    Begin(program("verticalGaussianBlurShader"), layer);
    draw.Color(1.f / float(height_), 1, 1, sigma, 1);
    Finish(helper);
  }

  // `paint` times the other's alpha.
  void Clip(const Layer& paint, const Layer& mask, const Layer& result) const {
    Begin("clipShader", result);
    draw.Color(0, 1, 1, 1);
    Finish(paint, &mask.surface());
  }

  void AddNoise(const Layer& paint, const Layer& result, const DarkenEdges& edges) const {
    static std::mt19937 random;
    const TexturePtr noise = edges.noiseFile.empty() ? nullptr : Texture::Load(edges.noiseFile, Wrap::Repeat);
    Begin("clipShader", result);
    draw.Color(1, noise ? edges.noise : 0, 1, 1);
    if (!noise) return Finish(paint);
    // Pictures have two pixels a point.
    const Vec2 tile{float(noise->width()) / 2 * scale_.x, float(noise->height()) / 2 * scale_.y};
    const Vec2 start{float(random() % 1024) / 1024, float(random() % 1024) / 1024};
    Finish(paint, noise.get(), start, {float(width_) / tile.x, float(height_) / tile.y});
  }

 private:
  void Begin(std::string_view program, const Layer& target, GLenum destinationFactor = GL_ZERO) const {
    Begin(ShaderProgram::Get(program), target, destinationFactor);
  }
  void Begin(const ShaderProgram* program, const Layer& target, GLenum destinationFactor = GL_ZERO) const {
    target.BindFramebuffer();
    draw.UseProgram(program);
    draw.projection = Matrix::Points(float(width_), float(height_));
    draw.modelView = {};
    draw.BlendFunc(GL_ONE, destinationFactor);
  }

  void Finish(const Layer& source, const Texture* second = nullptr, Vec2 start = {}, Vec2 size = {1, 1}) const {
    const float w = float(width_), h = float(height_);
    const Vec2 corners[]{{0, h}, {w, h}, {0, 0}, {w, 0}};
    const Vec2 texture[]{{0, 0}, {1, 0}, {0, 1}, {1, 1}};
    const Vec2 end = start + size;
    const Vec2 texture1[]{start, {end.x, start.y}, {start.x, end.y}, end};
    draw.VertexPointer(corners, sizeof(Vec2));
    draw.TexCoordPointer(texture, sizeof(Vec2));
    draw.BindTexture(source.surface().name());
    draw.SetFilter(GL_NEAREST);  // pixel on pixel: smoothing would take three times as long
    if (second) {
      draw.TexCoordPointer(texture1, sizeof(Vec2), 1);
      draw.BindTexture(second->name(), 1);
    }
    draw.DrawArrays(GL_TRIANGLE_STRIP, 0, 4);
  }

  void DrawEdges(const Layer& source, const Layer& target, float reach, GLenum destinationFactor) const {
    Begin("edgesShader", target, destinationFactor);
    draw.Color(1, 1, 1, 1);
    draw.Color(reach * scale_.x / float(width_), reach * scale_.y / float(height_), 1, 1, 1);
    Finish(source);
  }

  int width_, height_;
  Vec2 scale_;
};

}  // namespace

int ReachOfEdges(const StrokeLook& look, Vec2 contentScale) {
  const float scale = std::max(contentScale.x, contentScale.y);
  float reach = 0;
  for (int i = 0; i < (look.hasSecondBand ? 2 : 1); ++i) {
    const DarkenEdges& edges = look.darkenEdges[i];
    const float blurred = Blurs(edges) ? 3 * Sigma(edges, scale) * std::sqrt(float(Blurs(edges))) : 0;
    reach = std::max(reach, float(Steps(edges) + 2) * scale + blurred);
  }
  return int(std::ceil(std::min(reach, 512.f)));
}

void DarkenPaintEdges(Layer& paint, const Layer& shape, DrawState::Box box, const StrokeLook& look, Vec2 contentScale) {
  if (box.width <= 0 || box.height <= 0) return;
  const EdgeWork work(box.width, box.height, contentScale);
  Layer outline(box.width, box.height, {}, shape.depth());
  CopyBox(shape, box, outline, 0, 0);
  Layer original(box.width, box.height, {}, paint.depth()), result(box.width, box.height, {}, paint.depth());
  CopyBox(paint, box, original, 0, 0);
  CopyBox(paint, box, result, 0, 0);

  for (int i = 0; i < (look.hasSecondBand ? 2 : 1); ++i) {
    const DarkenEdges& edges = look.darkenEdges[i];
    auto band = work.Band(outline, Steps(edges)), other = work.New();
    const float sigma = Sigma(edges, std::max(contentScale.x, contentScale.y));
    for (int n = Blurs(edges); n > 0; --n) work.Blur(*band, *other, sigma);
    work.Clip(*band, outline, *other);
    work.AddNoise(*other, *band, edges);
    work.Clip(original, *band, *other);
    other->SetAuxiliaryLayer(&result);
    other->SetCompositingMode(edges.mode);
    other->SetOpacity(edges.opacity);
    result.BindFramebuffer();
    other->Draw();
  }
  CopyBox(result, {0, 0, box.width, box.height}, paint, box.x, box.y);
}

}  // namespace engine
