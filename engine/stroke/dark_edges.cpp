#include "engine/stroke/dark_edges.h"

#include <array>
#include <cmath>

#include "engine/gl/shader_program.h"
#include "engine/layers/layer_copy.h"
#include "engine/renderer.h"

namespace engine {
namespace {

constexpr int kMaxSteps = 64;  // presets come from outside
constexpr int kFarthestBlur = 16;
constexpr auto kTwoBands = "#define BANDS 2\n";
constexpr int kShrink = 2;  // bands are soft: a quarter of their pixels shows as much

int BandCount(const StrokeLook& look) { return look.hasSecondBand ? 2 : 1; }
int Steps(const DarkenEdges& edges) { return std::clamp(int(edges.size), 0, kMaxSteps); }

// Standard deviation in pixels. Blurring several times is the same as blurring once by more.
float Sigma(const DarkenEdges& edges, Vec2 contentScale) {
  const int times = edges.blurSize >= 0.5f ? std::clamp(edges.blurMultiplier, 0, kMaxSteps) : 0;
  const float scale = std::max(contentScale.x, contentScale.y);
  return (edges.blurSize * scale * 1.5f + 1) / std::sqrt(11.082527f) * std::sqrt(float(times));
}

void Start(const ShaderProgram* program, const Layer& target) {
  target.BindFramebuffer();
  draw.UseProgram(program);
  draw.SetPixels(target.rect());
  draw.BlendFunc(GL_ONE, GL_ZERO);
}

void Bind(const Layer& source, int unit = 0, GLenum filter = GL_NEAREST) {
  draw.BindTexture(source.surface().name(), unit);
  draw.SetFilter(filter);
}

}  // namespace

int DarkEdges::Reach(const StrokeLook& look, Vec2 contentScale) {
  float reach = 0;
  for (int i = 0; i < BandCount(look); ++i)
    reach = std::max(reach, float(Steps(look.darkenEdges[i]) + 1) * std::max(contentScale.x, contentScale.y) +
                                3 * Sigma(look.darkenEdges[i], contentScale));
  return int(std::ceil(std::min(reach, 512.f))) + kShrink;
}

bool DarkEdges::MakeLayersFor(const Layer& paint) {
  const int width = (paint.width() + kShrink - 1) / kShrink, height = (paint.height() + kShrink - 1) / kShrink;
  if (bands_ && bands_->width() == width && bands_->height() == height) return false;
  for (auto* layer : {&bands_, &blurred_}) *layer = std::make_unique<Layer>(width, height);
  return true;
}

void DarkEdges::Draw(const Layer& paint, const Layer& shape, const Layer& result, DrawState::Box box,
                     const StrokeLook& look, Vec2 contentScale) {
  MakeLayersFor(paint);
  shape.MakeSurface();
  const int width = bands_->width(), height = bands_->height();

  const DarkenEdges(&edges)[2] = look.darkenEdges;
  for (int i = 0; i < 2; ++i)  // before anything is bound: a picture that is loaded takes the place of another
    if (noise_[i].name != edges[i].noiseFile)
      noise_[i] = {edges[i].noiseFile, Texture::Load(edges[i].noiseFile, Wrap::Repeat)};
  const float sigma[]{std::max(Sigma(edges[0], contentScale) / float(kShrink), 0.01f),
                      std::max(Sigma(edges[1], contentScale) / float(kShrink), 0.01f)};
  // The fewer texels, the faster; few steps, so that few programs are built.
  int reach = 2;
  while (float(reach) < 2.7f * (look.hasSecondBand ? std::max(sigma[0], sigma[1]) : sigma[0]) && reach < kFarthestBlur)
    reach += reach < 6 ? 1 : 5;
  {
    const int left = box.x / kShrink - reach, bottom = box.y / kShrink - reach;
    const Scissored scissor({left, bottom, box.width / kShrink + 2 * reach + 2, box.height / kShrink + 2 * reach + 2});
    Start(
        look.hasSecondBand ? ShaderProgram::GetVariant("edgesShader:2", kTwoBands) : ShaderProgram::Get("edgesShader"),
        *bands_);
    draw.Color(1, 1, 1, 1);
    draw.Color(contentScale.x / float(paint.width()), contentScale.y / float(paint.height()),
               float(Steps(edges[0]) + 1), float(Steps(edges[1]) + 1), 1);
    Bind(shape);
    draw.DrawQuad(bands_->rect());

    const std::string variant = ":" + std::to_string(reach), define = "#define reach " + std::to_string(reach) + "\n";
    Start(ShaderProgram::GetVariant("horizontalGaussianBlurShader" + variant, define), *blurred_);
    draw.Color(1.f / float(width), sigma[0], sigma[1], 1, 1);
    Bind(*bands_);
    draw.DrawQuad(bands_->rect());
    Start(ShaderProgram::GetVariant("verticalGaussianBlurShader" + variant, define), *bands_);
    draw.Color(1.f / float(height), sigma[0], sigma[1], 1, 1);
    Bind(*blurred_);
    draw.DrawQuad(bands_->rect());
  }

  const auto layOver = [&](const Layer& backdrop, int mode, float first, float second) {
    float strength[2]{};
    std::array<Vec2, 4> noiseAt[2]{};
    std::string defines = first > 0 && second > 0 ? kTwoBands : "";
    if (!edges[0].noiseFile.empty() || !edges[1].noiseFile.empty()) defines += "#define NOISE\n";
    Start(LayerProgram_GetVariant("darkenShader", mode, NoOverlay, NoOverlay, defines), result);
    draw.SetCompositingUniforms({});
    Bind(paint, 0);
    Bind(backdrop, 1);
    Bind(*bands_, 2, GL_LINEAR);
    Bind(shape, 3);
    for (int i = 0; i < 2; ++i) {
      const TexturePtr& noise = noise_[i].picture;
      draw.BindTexture(noise ? noise->name() : 0, 4 + i);
      draw.TexCoordPointer(noiseAt[i].data(), 0, 1 + i);
      if (!noise) continue;
      strength[i] = edges[i].noise;
      // Pictures have two pixels a point.
      const Vec2 tiles{2 * float(paint.width()) / (contentScale.x * float(noise->width())),
                       2 * float(paint.height()) / (contentScale.y * float(noise->height()))};
      for (int corner = 0; corner < 4; ++corner)
        noiseAt[i][corner] = noiseStart_ + Vec2{kUpright[corner].x * tiles.x, kUpright[corner].y * tiles.y};
    }
    draw.Color(first, second, strength[0], strength[1]);
    draw.DrawQuad(result.rect());
  };
  const float second = look.hasSecondBand ? edges[1].opacity : 0;
  const bool together = second <= 0 || edges[0].mode == edges[1].mode;
  layOver(paint, edges[0].mode, edges[0].opacity, together ? second : 0);
  if (together) return;
  const Layer first(result.width(), result.height());
  CopyBox(result, box, first, box.x, box.y);
  layOver(first, edges[1].mode, 0, second);
}

void DarkEdges::MoveNoise(std::uint32_t random) {
  noiseStart_ = {float(random % 1024) / 1024, float(random / 1024 % 1024) / 1024};
}

void DarkEdges::Free() {
  for (auto* layer : {&bands_, &blurred_}) layer->reset();
  for (Noise& noise : noise_) noise = {};
  noiseStart_ = {};
}

}  // namespace engine
