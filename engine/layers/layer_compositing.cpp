// How a layer is laid over what lies below it: with which program, and with which pictures beside its own.

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "engine/brush/preset.h"
#include "engine/gl/shader_program.h"
#include "engine/layers/layer.h"
#include "engine/layers/layer_copy.h"
#include "engine/renderer.h"

namespace engine {

namespace {

constexpr int kRows = 128;  // that are drawn at a time, see DrawOntoBackdrop

// Pictures that repeat have two pixels a point.
Tile TileOf(float width, float height) {
  const Vec2 scale = Renderer().contentScale;
  return {0, 0, scale.x * width / 2, scale.y * height / 2};
}

}  // namespace

void Tile::MoveAnywhere(std::mt19937& random) {
  constexpr float kLargest = 1e6f;
  const auto within = [&](float size) { return size >= 1 && size < kLargest ? float(random() % unsigned(size)) : 0; };
  x = within(width);
  y = within(height);
}

Corners Tile::TextureCoordinates(const Rect& area, float rotation) const {
  const Vec2 offset{x, y}, along = Vec2{std::cos(rotation), std::sin(rotation)} * area.width,
                           up = Vec2{std::sin(rotation), -std::cos(rotation)} * area.height;
  Corners corners{offset, offset + along, offset + up, offset + along + up};
  for (Vec2& corner : corners) corner = {corner.x / width, corner.y / height};
  return corners;
}

void Layer::SetAlphaMode(int mode, Layer* alphaLayer) {
  if (!look_.backdrop) return;
  if (mode <= 1)
    alphaLayer_ = nullptr;
  else if (!alphaLayer_)
    alphaLayer_ = alphaLayer;
  alphaMode_ = mode;
}

void Layer::SetGrainTexture(int slot, const std::string& name) {
  Grain& grain = grains_[slot];
  if (grain.name == name) return;
  grain.name = name;
  grain.texture = nullptr;
  grain.tile = {};
  if (name.empty()) return;
  ImageDescriptor image{name};
  if (name.ends_with("xml"))
    if (const Bytes text = Asset_Open(name))
      image = ParseImageDescriptor({reinterpret_cast<const char*>(text->data()), text->size()}).value_or(image);
  grain.texture = Texture::Load(image.file, Wrap::Repeat);
  if (!grain.texture) return;
  grain.tile = TileOf(image.width > 0 ? image.width : float(grain.texture->width()),
                      image.height > 0 ? image.height : float(grain.texture->height()));
  if (!image.coversSheet) return;
  const float larger = std::max(1.0f, float(std::max(width(), height())) / grain.tile.width);
  grain.tile.width *= larger, grain.tile.height *= larger;
}

bool Layer::HasActiveGrain() const { return std::ranges::any_of(grains_, &Grain::IsActive); }

void Layer::SetPaperTexture(const std::string& name) {
  if (paper_.name == name) return;
  paper_ = {name, Texture::Load(name, Wrap::Repeat), {}};
  if (paper_.texture) paper_.tile = TileOf(float(paper_.texture->width()), float(paper_.texture->height()));
}

void Layer::SetMaskLayer(std::shared_ptr<const Layer> mask) {
  mask_ = std::move(mask);
  ForgetMaskColor();
}

void Layer::SetMaskSampling(bool on) {
  if (maskSampling_ && !on) ForgetMaskColor();
  maskSampling_ = on;
}

void Layer::SampleMaskColor(Vec2 pixel) {
  ForgetMaskColor();
  if (!maskSampling_ || !mask_) return;
  maskColor_ = {};
  const float w = float(width()), h = float(height());
  if (!(pixel.x >= 0 && pixel.y >= 0 && pixel.x < w && pixel.y < h)) return;
  const int x = int(float(mask_->width()) * pixel.x / w);
  const int y = std::max(int(float(mask_->height() - 1) - float(mask_->height()) * std::floor(pixel.y) / h), 0);
  const auto p = mask_->ReadPixels(x, y, 1, 1);
  maskColor_ = {p[0] / 255.f, p[1] / 255.f, p[2] / 255.f, p[3] / 255.f};
}

bool Layer::NeedsCompositing() const { return look_.opacity < 1 || alphaLayer_ || eraser_ || HasActiveGrain(); }

void Layer::Forget(const Layer* gone) {
  if (look_.backdrop == gone) look_.backdrop = nullptr;
  if (alphaLayer_ == gone) alphaLayer_ = nullptr, alphaMode_ = 0;
  if (overlay_ == gone) overlay_ = nullptr;
}

const ShaderProgram* LayerProgram_GetVariant(std::string_view program, int compositingMode, int overlayMode,
                                             int alphaOverlayMode, const std::string& defines) {
  const int mode = compositingMode == Auto ? int(Multiply) : compositingMode;
  std::string prefix = "#define layerBlendMode " + std::to_string(mode) + "\n";
  if (overlayMode != NoOverlay) prefix += "#define auxiliaryLayerBlendMode " + std::to_string(overlayMode) + "\n";
  if (alphaOverlayMode != NoOverlay)
    prefix += "#define auxiliaryAlphaLayerBlendMode " + std::to_string(alphaOverlayMode) + "\n";
  char key[128];
  std::snprintf(key, sizeof key, "%.*s:%d,%d,%d", int(program.size()), program.data(), mode, overlayMode,
                alphaOverlayMode);
  return ShaderProgram::GetVariant(key + defines, prefix + defines);
}

const ShaderProgram* Layer::SelectProgram(const LayerLook& look) const {
  // Everything that makes a program slower is settled when it is built: a driver computes what a condition skips, too.
  std::string defines;
  const auto define = [&](const char* name, int value) {
    defines += std::string("#define ") + name + " " + std::to_string(value) + "\n";
  };
  const bool grains = HasActiveGrain();
  if (grains)
    for (int i = 0; i < 3; ++i)
      if (grains_[i].IsActive()) define(i == 0 ? "GRAIN0" : i == 1 ? "GRAIN1" : "GRAIN2", grains_[i].mode);
  if (!look.backdrop)
    return grains ? ShaderProgram::GetVariant("basicGrainShader:" + defines, defines)
                  : ShaderProgram::Get("basicShader");
  if (eraser_ && !grains && !alphaLayer_) return ShaderProgram::Get("layersEraserShader");
  if (alphaModeLevel_ > 0) define("HAS_LEVEL", 1);
  if (alphaMode_ > 0) define("STROKE_MODE", alphaMode_);
  if (alphaLayer_ && wet_) define("WET", 1);
  return LayerProgram_GetVariant(grains ? (alphaLayer_ ? "layersGrainAlphaShader" : "layersGrainShader")
                                        : (alphaLayer_ ? "layersAlphaShader" : "layersShader"),
                                 eraser_ ? int(Erase) : look.compositingMode, overlay_ ? overlayMode_ : int(NoOverlay),
                                 alphaLayer_ && alphaLayer_->overlay_ ? alphaLayer_->overlayMode_ : int(NoOverlay),
                                 defines);
}

void Layer::SetUniforms(const LayerLook& look) const {
  const float o = look.opacity;
  draw.Color(multiplier_.r * o, multiplier_.g * o, multiplier_.b * o, o);
  int color = 1;
  DrawState::Compositing uniforms{look.compositingMode, alphaMode_, {}, {}, compositeAlphaLocked_, wet_};
  if (HasActiveGrain()) {
    float factors[3], gammas[3];
    for (int i = 0; i < 3; ++i) {
      const Grain& grain = grains_[i];
      factors[i] = grain.texture ? grain.factor : 0;
      gammas[i] = 1 / std::clamp(grain.gamma, 0.1f, 10.f);
      uniforms.grainModes[i] = grain.mode;
      uniforms.grainFormats[i] = grain.texture && !grain.texture->isMask();
    }
    draw.Color(factors[0], factors[1], factors[2], alphaModeWetOpacity_, color++);
    draw.Color(gammas[0], gammas[1], gammas[2], alphaModeLevel_, color++);
  } else {
    draw.Color(0, alphaModeLevel_, 0, alphaModeWetOpacity_, color++);
  }
  draw.Color(maskColor_.r, maskColor_.g, maskColor_.b, maskColor_.a, color);
  draw.SetCompositingUniforms(uniforms);
}

void Layer::BindTextures(const Layer* backdrop, GLenum filter, std::array<Corners, 4>& coordinates) const {
  int unit = 0;
  const auto bind = [&](GLuint texture, GLenum how) {
    draw.BindTexture(texture, unit++);
    draw.SetFilter(how);
  };
  bind(surface_->name(), filter);
  if (backdrop) bind(backdrop->surface().name(), filter);
  if (backdrop && alphaLayer_) bind(alphaLayer_->surface().name(), filter);
  const bool hasGrain = HasActiveGrain();
  if (hasGrain) {
    for (int i = 0; i < 3; ++i, ++unit) {
      const Grain& grain = grains_[i];
      if (!grain.IsActive()) continue;
      coordinates[i] = grain.tile.TextureCoordinates(rect(), grain.rotation);
      draw.BindTexture(grain.texture->name(), unit);
      draw.TexCoordPointer(coordinates[i].data(), 0, 1 + i);
    }
  }
  // The mask's unit counts also without a mask, so that the shaders know where the overlays are.
  if (mask_)
    bind(mask_->surface().name(), GL_NEAREST);
  else if (backdrop)
    draw.BindTexture(0, unit++);
  if (!overlay_) return;
  const Vec2 scale = Renderer().contentScale;
  const float ow = float(overlay_->width()), oh = float(overlay_->height());
  const float left = -scale.x * overlayOffset_.x / ow, right = left + float(width()) / ow;
  const float bottom = 1 - (float(height()) - scale.y * overlayOffset_.y) / oh, top = bottom + float(height()) / oh;
  coordinates[3] = {{{left, bottom}, {right, bottom}, {left, top}, {right, top}}};
  draw.TexCoordPointer(coordinates[3].data(), 0, hasGrain ? 4 : 1);
  bind(overlay_->surface().name(), filter);
  if (alphaLayer_ && alphaLayer_->overlay_) bind(alphaLayer_->overlay_->surface().name(), filter);
}

LayerLook Layer::LookOver(const Layer* backdrop) const {
  LayerLook look = look_;
  look.backdrop = backdrop;
  return look;
}

std::unique_ptr<Layer>& Layer::RowsBeside() const { return Renderer().rowsBeside[depth_ == Depth::HalfFloat]; }

bool Layer::MakeRowsBeside() const {
  if (RowsBeside() && RowsBeside()->width() >= width_) return false;  // narrower layers take a part of them
  RowsBeside() = std::make_unique<Layer>(width_, kRows, Rgba{}, depth_);
  return true;
}

// Reading what is being written is undefined. So the result is drawn beside it, some rows at a time, and copied over.
void Layer::DrawOntoBackdrop(const LayerLook& look, bool linear, const Rect& view, const Rect& destination) const {
  const Layer& target = *look.backdrop;
  target.MakeRowsBeside();
  const Layer& beside = *target.RowsBeside();

  const DrawState::Box box =
      draw.scissor().width < 0 ? DrawState::Box{0, 0, target.width(), target.height()} : draw.scissor();
  const float perRow = view.height / float(target.height());
  for (int y = box.y, end = std::min(box.y + box.height, target.height()); y < end; y += kRows) {
    const DrawState::Box part{box.x, 0, std::min(box.width, target.width() - box.x), std::min(kRows, end - y)};
    CopyBox(target, {part.x, y, part.width, part.height}, beside, part.x, 0);  // some is left, and drawn over
    const Scissored scissor(part);
    draw.BindFramebuffer(beside.framebuffer(), target.width(), kRows);
    const float top = view.y + perRow * float(target.height() - y - kRows);
    Draw(look, linear, {view.x, top, view.width, perRow * kRows}, destination);
    CopyBox(beside, part, target, part.x, y);
  }
  target.BindFramebuffer();
}

void Layer::Draw(const LayerLook& look, bool linear, const Rect& view, const Rect& destination) const {
  if (look.backdrop && look.backdrop->framebuffer() == draw.framebuffer())
    return DrawOntoBackdrop(look, linear, view, destination);
  // Now: a new surface takes the place of the texture that was bound first.
  for (const Layer* read :
       {this, overlay_, static_cast<const Layer*>(alphaLayer_), alphaLayer_ ? alphaLayer_->overlay_ : nullptr})
    if (read) read->MakeSurface();
  draw.UseProgram(SelectProgram(look));
  draw.SetPixels(view);
  draw.BlendFunc(look.blendSource, look.blendDestination);
  SetUniforms(look);
  std::array<Corners, 4> coordinates;
  BindTextures(look.backdrop, linear ? GL_LINEAR : GL_NEAREST, coordinates);
  draw.DrawQuad(destination);
}

void Layer::DrawInto(const Layer& target, const LayerLook& look) const {
  const auto fits = [&](const Layer& other) {
    return other.width() == target.width() && other.height() == target.height();
  };
  target.BindFramebuffer();
  // A background that nobody has painted on needs no memory.
  const bool replaces = !look.backdrop && look.opacity == 1 && look.blendDestination == GL_ZERO;
  if (!surface_ && replaces && fits(*this)) return target.FillWithPaperOf(*this);
  Draw(look, !fits(*this) || (look.backdrop && !fits(*look.backdrop)), target.rect(), target.rect());
}

void Layer::DrawWithoutAlphaLayer(const LayerLook& look, const Rect& view) {
  Layer* const alphaLayer = std::exchange(alphaLayer_, nullptr);
  Draw(look, false, view, view);
  alphaLayer_ = alphaLayer;
}

}  // namespace engine
