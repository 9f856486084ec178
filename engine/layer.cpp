#include "engine/layer.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "engine/brush/preset.h"
#include "engine/renderer.h"
#include "engine/shader_program.h"

namespace engine {

namespace {

// Puts the framebuffer back that was bound. Its scissor doesn't count meanwhile, unless it is given.
class OtherFramebuffer {
 public:
  explicit OtherFramebuffer(DrawState::Box scissor = {})
      : framebuffer_(draw.framebuffer()), viewport_(draw.viewport()), scissored_(scissor) {}
  ~OtherFramebuffer() { draw.BindFramebuffer(framebuffer_, viewport_.width, viewport_.height); }

 private:
  GLuint framebuffer_;
  DrawState::Box viewport_;
  Scissored scissored_;
};

void FlipRows(Image& image) {
  const std::size_t row = std::size_t(image.width) * image.channels;
  for (int top = 0, bottom = image.height - 1; top < bottom; ++top, --bottom)
    std::swap_ranges(&image.pixels[row * top], &image.pixels[row * top] + row, &image.pixels[row * bottom]);
}

// Pictures that repeat have two pixels a point.
Tile TileOf(float width, float height) {
  const Vec2 scale = Renderer().contentScale;
  return {0, 0, scale.x * width / 2, scale.y * height / 2};
}

// Corners in the order of a triangle strip: bottom left, bottom right, top left, top right.
using Corners = std::array<Vec2, 4>;

Corners TileCoordinates(const Tile& tile, float width, float height, float rotation) {
  const Vec2 offset{tile.x, tile.y}, along = Vec2{std::cos(rotation), std::sin(rotation)} * width,
                                     up = Vec2{std::sin(rotation), -std::cos(rotation)} * height;
  Corners corners{offset, offset + along, offset + up, offset + along + up};
  for (Vec2& corner : corners) corner = {corner.x / tile.width, corner.y / tile.height};
  return corners;
}

// A backdrop as texture. When it is being drawn into at the same time its pixels are copied first, as far as they are
// needed: reading what is being written is undefined.
GLuint BackdropTexture(const Layer& backdrop) {
  if (backdrop.framebuffer() != draw.framebuffer()) return backdrop.surface().name();
  auto& copy = Renderer().backdropCopy[backdrop.depth() == Layer::Depth::HalfFloat];
  if (!copy || copy->width() != backdrop.width() || copy->height() != backdrop.height())
    copy = std::make_unique<Texture>(backdrop.surface().format(), backdrop.width(), backdrop.height());
  DrawState::Box box = draw.scissor();
  if (box.width < 0) box = {0, 0, backdrop.width(), backdrop.height()};
  const int x = std::clamp(box.x, 0, backdrop.width()), y = std::clamp(box.y, 0, backdrop.height());
  const int width = std::min(box.x + box.width, backdrop.width()) - x;
  const int height = std::min(box.y + box.height, backdrop.height()) - y;
  draw.BindTexture(copy->name());
  if (width > 0 && height > 0) glCopyTexSubImage2D(GL_TEXTURE_2D, 0, x, y, x, y, width, height);
  return copy->name();
}

}  // namespace

Layer::Layer(int width, int height, Rgba clearColor, Depth depth)
    : Layer(std::make_unique<Texture>(depth == Depth::HalfFloat && gl::HalfFloatTargets() ? GL_RGBA16F_EXT : GL_RGBA,
                                      width, height),
            clearColor) {}

Layer::Layer(const Image& image, Rgba clearColor)
    : Layer(std::make_unique<Texture>(GL_RGBA, image.width, image.height, image.pixels.data()), clearColor) {}

Layer::Layer(std::unique_ptr<Texture> surface, Rgba clearColor)
    : surface_(std::move(surface)), clearColor_(clearColor) {
  OtherFramebuffer other;
  GLuint name = 0;
  glGenFramebuffers(1, &name);
  framebuffer_ = gl::Framebuffer(name);
  BindFramebuffer();
  glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, surface_->name(), 0);
  if (const GLenum status = glCheckFramebufferStatus(GL_FRAMEBUFFER); status != GL_FRAMEBUFFER_COMPLETE)
    Log("LAYER", "Incomplete frame buffer: %d\n", int(status));
}

Layer::~Layer() = default;

std::unique_ptr<Layer> Layer::FromFile(const std::string& name, float aspect) {
  const Bytes file = Asset_Open(name);
  auto image = file ? Png_Decode(*file) : std::nullopt;
  if (!image) return nullptr;
  image->ExpandToRGBA();
  // A picture that is too wide is centred between empty rows.
  const float missing = aspect * float(image->width) / float(image->height);
  if (missing - 1 > 0.01f) {
    const int height = std::min(int(missing * float(image->height)), kLargestImage);
    const std::size_t row = std::size_t(image->width) * 4;
    std::vector<std::uint8_t> padded(row * height);
    std::ranges::copy(image->pixels, padded.begin() + std::ptrdiff_t(row * ((height - image->height) / 2)));
    image->pixels = std::move(padded);
    image->height = height;
  }
  FlipRows(*image);
  return std::make_unique<Layer>(*image, Rgba{1, 1, 1, 1});
}

Layer::Depth Layer::depth() const { return surface_->format() == GL_RGBA ? Depth::Bytes : Depth::HalfFloat; }

void Layer::BindFramebuffer() const { draw.BindFramebuffer(framebuffer_.get(), width(), height()); }

void Layer::Clear() {
  empty_ = true;
  if (paper_.texture) return FillWithPaperOf(*this);
  OtherFramebuffer other(draw.scissor());
  BindFramebuffer();
  glClearColor(clearColor_.r, clearColor_.g, clearColor_.b, clearColor_.a);
  glClear(GL_COLOR_BUFFER_BIT);
}

void Layer::ClearAll() {
  Clear();
  if (alphaLayer_) alphaLayer_->ClearAll();
}

void Layer::Fill(const Texture* texture, Rgba color, Tile tile) {
  OtherFramebuffer other(draw.scissor());
  BindFramebuffer();
  draw.UseProgram(ShaderProgram::Get(texture ? "basicShader" : "colorShader"));
  draw.SetPixels(rect());
  draw.BlendFunc(GL_ONE, GL_ZERO);
  draw.Color(color.r, color.g, color.b, color.a);
  if (texture) {
    draw.BindTexture(texture->name());
    const Corners coordinates = TileCoordinates(tile, float(width()), float(height()), 0);
    draw.DrawQuad(rect(), coordinates.data());
  } else {
    draw.DrawQuad(rect());
  }
}

std::vector<std::uint8_t> Layer::ReadPixels(int x, int y, int width, int height) const {
  std::vector<std::uint8_t> pixels(std::size_t(4) * std::max(width, 0) * std::max(height, 0));
  ReadPixels(x, y, width, height, pixels.data());
  return pixels;
}

std::vector<std::uint8_t> Layer::ReadPicture() const {
  std::vector<std::uint8_t> pixels = ReadPixels();
  const std::ptrdiff_t stride = std::ptrdiff_t(width()) * 4;
  for (auto low = pixels.begin(), high = pixels.end() - stride; low < high; low += stride, high -= stride)
    std::swap_ranges(low, low + stride, high);
  return pixels;
}

void Layer::ReadPixels(int x, int y, int width, int height, std::uint8_t* rgba) const {
  if (width <= 0 || height <= 0) return;
  if (depth() == Depth::HalfFloat) {  // only bytes can be read as bytes
    Layer bytes(width, height);
    bytes.CopyPixelsFrom(
        *this, Rect{float(-x), float(height + y - this->height()), float(this->width()), float(this->height())});
    return bytes.ReadPixels(0, 0, width, height, rgba);
  }
  OtherFramebuffer other;
  BindFramebuffer();
  glReadPixels(x, y, width, height, GL_RGBA, GL_UNSIGNED_BYTE, rgba);
}

void Layer::WritePixels(int x, int y, int width, int height, const std::uint8_t* rgba) {
  if (width <= 0 || height <= 0) return;
  if (depth() == Depth::HalfFloat) {
    const Texture bytes(GL_RGBA, width, height, rgba);
    OtherFramebuffer other;
    BindFramebuffer();
    draw.UseProgram(ShaderProgram::Get("basicShader"));
    draw.SetPixels(rect());
    draw.BlendFunc(GL_ONE, GL_ZERO);
    draw.Color(1, 1, 1, 1);
    draw.BindTexture(bytes.name());
    draw.SetFilter(GL_NEAREST);
    draw.DrawQuad({float(x), float(this->height() - y - height), float(width), float(height)});
    return;
  }
  draw.BindTexture(surface_->name());
  glTexSubImage2D(GL_TEXTURE_2D, 0, x, y, width, height, GL_RGBA, GL_UNSIGNED_BYTE, rgba);
}

// Half floats where the driver gives them, else floats.
static GLenum TypeOf(const Layer& layer) {
  if (layer.depth() == Layer::Depth::Bytes) return GL_UNSIGNED_BYTE;
  OtherFramebuffer other;
  layer.BindFramebuffer();
  GLint type = 0;
  glGetIntegerv(GL_IMPLEMENTATION_COLOR_READ_TYPE, &type);
  return type == kHalfFloat ? kHalfFloat : GL_FLOAT;
}

std::size_t Layer::StoredSize(DrawState::Box box) const {
  const GLenum type = TypeOf(*this);
  const std::size_t channel = type == GL_UNSIGNED_BYTE ? 1 : type == kHalfFloat ? 2 : 4;
  return 4 * channel * std::max(box.width, 0) * std::max(box.height, 0);
}

void Layer::ReadStored(DrawState::Box box, std::uint8_t* pixels) const {
  const GLenum type = TypeOf(*this);
  OtherFramebuffer other;
  BindFramebuffer();
  glReadPixels(box.x, box.y, box.width, box.height, GL_RGBA, type, pixels);
}

void Layer::WriteStored(DrawState::Box box, const std::uint8_t* pixels) {
  const GLenum type = TypeOf(*this);
  draw.BindTexture(surface_->name());
  glTexSubImage2D(GL_TEXTURE_2D, 0, box.x, box.y, box.width, box.height, GL_RGBA, type, pixels);
}

void Layer::CopyPixels(const Layer& source, bool flipVertically) {
  // Much smaller pictures are halved several times: a single draw would leave pixels out.
  std::unique_ptr<Layer> halved;
  const Layer* from = &source;
  while (from->width() > 2 * width() || from->height() > 2 * height()) {
    auto next = std::make_unique<Layer>(std::max((from->width() + 1) / 2, width()),
                                        std::max((from->height() + 1) / 2, height()));
    next->CopyPixelsFrom(*from, next->rect());
    halved = std::move(next);
    from = halved.get();
  }
  const float w = float(width()), h = float(height());
  CopyPixelsFrom(*from, flipVertically ? Rect{0, h, w, -h} : rect());
}

void Layer::CopyPixelsFrom(const Layer& source, const Rect& destination) {
  OtherFramebuffer other;
  BindFramebuffer();
  draw.UseProgram(ShaderProgram::Get("basicShader"));
  draw.SetPixels(rect());
  draw.BlendFunc(GL_ONE, GL_ZERO);
  draw.Color(1, 1, 1, 1);
  draw.BindTexture(source.surface().name());
  const bool sameSize =
      std::abs(destination.width) == float(source.width()) && std::abs(destination.height) == float(source.height());
  draw.SetFilter(sameSize ? GL_NEAREST : GL_LINEAR);
  draw.DrawQuad(destination);
}

void Layer::EraseThroughMask(const Texture& mask, GLenum sourceFactor, bool topRowFirst) {
  OtherFramebuffer other;
  BindFramebuffer();
  draw.UseProgram(ShaderProgram::Get("maskShader"));
  draw.SetPixels(rect());
  draw.BlendFunc(sourceFactor, GL_ONE_MINUS_SRC_ALPHA);
  draw.Color(clearColor_.r, clearColor_.g, clearColor_.b, paper_.texture ? 1 : 0);
  Corners paper{};
  if (paper_.texture) {
    draw.BindTexture(paper_.texture->name());
    paper = TileCoordinates(paper_.tile, float(width()), float(height()), 0);
  }
  draw.BindTexture(mask.name(), 1);
  draw.DrawQuad(rect(), paper.data(), topRowFirst ? kFlipped : kUpright);
}

std::unique_ptr<Layer> Layer::NewMaskedCopy(const Texture& mask) const {
  auto copy = std::make_unique<Layer>(width(), height(), clearColor_);
  OtherFramebuffer other;
  copy->BindFramebuffer();
  draw.UseProgram(ShaderProgram::Get("maskShader"));
  draw.SetPixels(rect());
  draw.BlendFunc(GL_ONE, GL_ZERO);
  draw.Color(1, 1, 1, 1);
  draw.BindTexture(surface_->name());
  draw.SetFilter(GL_NEAREST);
  draw.BindTexture(mask.name(), 1);
  draw.DrawQuad(rect(), kFlipped, kUpright);
  copy->empty_ = false;
  return copy;
}

// --- How it is composited ----------------------------------------------------------------------------------------

void Layer::SetAlphaMode(int mode, Layer* alphaLayer) {
  if (!auxiliary_) return;
  if (mode > 1 && !alphaLayer_ && alphaLayer) {
    alphaLayer_ = alphaLayer;
    alphaLayer_->ClearAll();
  } else if (mode <= 1) {
    alphaLayer_ = nullptr;
  }
  alphaMode_ = mode;
}

void Layer::SetGrainTexture(int slot, const std::string& name) {
  Grain& grain = grains_[slot];
  if (grain.name == name) return;
  grain.name = name;
  grain.texture = nullptr;
  grain.tile = {};
  if (name.empty()) return;
  float width = 0, height = 0;
  std::string file = name;
  if (name.ends_with("xml"))
    if (const Bytes text = Asset_Open(name))
      if (const auto image = ParseImageDescriptor({reinterpret_cast<const char*>(text->data()), text->size()}))
        file = image->file, width = image->width, height = image->height;
  grain.texture = Texture::Load(file, Wrap::Repeat);
  if (!grain.texture) return;
  grain.tile =
      TileOf(width > 0 ? width : float(grain.texture->width()), height > 0 ? height : float(grain.texture->height()));
}

bool Layer::HasActiveGrain() const { return std::ranges::any_of(grains_, &Grain::IsActive); }

void Layer::SetPaperTexture(const std::string& name) {
  if (paper_.name == name) return;
  paper_ = {name, Texture::Load(name, Wrap::Repeat), {}};
  if (paper_.texture) paper_.tile = TileOf(float(paper_.texture->width()), float(paper_.texture->height()));
}

void Layer::SetMaskFileName(const std::string& name) {
  if (name == maskFileName_) return;
  mask_ = name.empty() ? nullptr : FromFile(name, float(height()) / float(width()));
  maskFileName_ = name;
}

void Layer::SetMaskSampling(bool on) {
  if (maskSampling_ && !on) maskColor_ = {0, 0, 0, -1};
  maskSampling_ = on;
}

void Layer::SampleMaskColor(Vec2 pixel) {
  maskColor_ = {0, 0, 0, -1};
  if (!maskSampling_ || !mask_) return;
  maskColor_ = {};
  const float w = float(width()), h = float(height());
  if (!(pixel.x >= 0 && pixel.y >= 0 && pixel.x < w && pixel.y < h)) return;
  const int x = int(float(mask_->width()) * pixel.x / w);
  const int y = std::max(int(float(mask_->height() - 1) - float(mask_->height()) * std::floor(pixel.y) / h), 0);
  const auto p = mask_->ReadPixels(x, y, 1, 1);
  maskColor_ = {p[0] / 255.f, p[1] / 255.f, p[2] / 255.f, p[3] / 255.f};
}

bool Layer::NeedsCompositing() const { return opacity_ < 1 || alphaLayer_ || eraser_ || HasActiveGrain(); }

void Layer::Forget(const Layer* gone) {
  if (auxiliary_ == gone) auxiliary_ = nullptr;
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

const ShaderProgram* Layer::SelectProgram() const {
  if (animation_) return animation_->GetProgram();
  // Everything that makes a program slower is settled when it is built: a driver computes what a condition skips, too.
  std::string defines;
  const auto define = [&](const char* name, int value) {
    defines += std::string("#define ") + name + " " + std::to_string(value) + "\n";
  };
  const bool grains = HasActiveGrain();
  if (grains)
    for (int i = 0; i < 3; ++i)
      if (grains_[i].IsActive()) define(i == 0 ? "GRAIN0" : i == 1 ? "GRAIN1" : "GRAIN2", grains_[i].mode);
  if (!auxiliary_)
    return grains ? ShaderProgram::GetVariant("basicGrainShader:" + defines, defines)
                  : ShaderProgram::Get("basicShader");
  if (eraser_ && !grains && !alphaLayer_) return ShaderProgram::Get("layersEraserShader");
  if (alphaModeLevel_ > 0) define("HAS_LEVEL", 1);
  if (alphaMode_ > 0) define("STROKE_MODE", alphaMode_);
  if (alphaLayer_ && wet_) define("WET", 1);
  return LayerProgram_GetVariant(grains ? (alphaLayer_ ? "layersGrainAlphaShader" : "layersGrainShader")
                                        : (alphaLayer_ ? "layersAlphaShader" : "layersShader"),
                                 eraser_ ? int(Erase) : compositingMode_, overlay_ ? overlayMode_ : int(NoOverlay),
                                 alphaLayer_ && alphaLayer_->overlay_ ? alphaLayer_->overlayMode_ : int(NoOverlay),
                                 defines);
}

void Layer::Draw(bool linear, const Rect& view, const Rect& destination) const {
  const GLenum filter = linear ? GL_LINEAR : GL_NEAREST;
  const GLuint backdrop = auxiliary_ ? BackdropTexture(*auxiliary_) : 0;
  draw.UseProgram(SelectProgram());
  draw.SetPixels(view);
  draw.BlendFunc(blendSource_, blendDestination_);
  const float o = opacity_;
  draw.Color(multiplier_.r * o, multiplier_.g * o, multiplier_.b * o, o);

  int color = 1;
  if (auxiliary_) {
    if (animation_) {
      color = 1 + animation_->SetUniforms(*this);
    } else {
      const float a = auxiliary_->opacity_;
      const Rgba& m = auxiliary_->multiplier_;
      draw.Color(m.r * a, m.g * a, m.b * a, a, color++);
    }
  }
  DrawState::Compositing uniforms{compositingMode_, alphaMode_, {}, {}, compositeAlphaLocked_, wet_};
  const bool hasGrain = HasActiveGrain();
  if (hasGrain) {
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

  draw.BindTexture(surface_->name());
  draw.SetFilter(filter);
  int unit = 1;
  if (auxiliary_) {
    draw.BindTexture(backdrop, unit++);
    draw.SetFilter(filter);
  }
  if (auxiliary_ && alphaLayer_) {
    draw.BindTexture(alphaLayer_->surface().name(), unit++);
    draw.SetFilter(filter);
  }
  std::array<Corners, 4> coordinates;  // of texCoord1 to texCoord4
  if (hasGrain) {
    for (int i = 0; i < 3; ++i, ++unit) {
      const Grain& grain = grains_[i];
      if (!grain.IsActive()) continue;
      coordinates[i] = TileCoordinates(grain.tile, float(width()), float(height()), grain.rotation);
      draw.BindTexture(grain.texture->name(), unit);
      draw.TexCoordPointer(coordinates[i].data(), 0, 1 + i);
    }
  }
  // The mask's unit counts also without a mask, so that the shaders know where the overlays are.
  if (mask_) {
    draw.BindTexture(mask_->surface().name(), unit);
    draw.SetFilter(GL_NEAREST);
  } else if (auxiliary_) {
    draw.BindTexture(0, unit);
  }
  ++unit;
  if (overlay_) {
    const Vec2 scale = Renderer().contentScale;
    const float ow = float(overlay_->width()), oh = float(overlay_->height());
    const float left = -scale.x * overlayOffset_.x / ow, right = left + float(width()) / ow;
    const float bottom = 1 - (float(height()) - scale.y * overlayOffset_.y) / oh, top = bottom + float(height()) / oh;
    coordinates[3] = {{{left, bottom}, {right, bottom}, {left, top}, {right, top}}};
    draw.TexCoordPointer(coordinates[3].data(), 0, hasGrain ? 4 : 1);
    draw.BindTexture(overlay_->surface().name(), unit++);
    if (alphaLayer_ && alphaLayer_->overlay_) draw.BindTexture(alphaLayer_->overlay_->surface().name(), unit);
  }
  draw.DrawQuad(destination);
}

void Layer::DrawWithoutAlphaLayer(bool linear, const Rect& view, const Rect& destination) {
  Layer* const alphaLayer = std::exchange(alphaLayer_, nullptr);
  Draw(linear, view, destination);
  alphaLayer_ = alphaLayer;
}

}  // namespace engine
