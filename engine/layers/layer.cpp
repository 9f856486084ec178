#include "engine/layers/layer.h"

#include <algorithm>
#include <cmath>

#include "engine/gl/shader_program.h"
#include "engine/renderer.h"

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

void FlipRows(std::vector<std::uint8_t>& rgba, int width) {
  const std::ptrdiff_t row = std::ptrdiff_t(width) * 4;
  for (auto low = rgba.begin(), high = rgba.end() - row; low < high; low += row, high -= row)
    std::swap_ranges(low, low + row, high);
}

}  // namespace

Layer::Layer(OnDemand, int width, int height, Depth depth)
    : width_(width), height_(height), depth_(depth == Depth::Bytes || gl::HalfFloatTargets() ? depth : Depth::Bytes) {}

Layer::Layer(int width, int height, Rgba clearColor, Depth depth) : Layer(OnDemand{}, width, height, depth) {
  clearColor_ = clearColor;
  Attach(nullptr);
}

Layer::Layer(const Image& image, Rgba clearColor) : Layer(OnDemand{}, image.width, image.height) {
  clearColor_ = clearColor;
  Attach(image.pixels.data());
}

void Layer::Attach(const std::uint8_t* pixels) const {
  surface_ = std::make_unique<Texture>(depth_ == Depth::HalfFloat ? GL_RGBA16F_EXT : GL_RGBA, width_, height_, pixels);
  OtherFramebuffer other;
  GLuint name = 0;
  glGenFramebuffers(1, &name);
  framebuffer_ = gl::Framebuffer(name);
  BindFramebuffer();
  glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, surface_->name(), 0);
  if (const GLenum status = glCheckFramebufferStatus(GL_FRAMEBUFFER); status != GL_FRAMEBUFFER_COMPLETE)
    Log("LAYER", "Incomplete frame buffer: %d\n", int(status));
}

bool Layer::MakeSurface() const {
  if (surface_) return false;
  Attach(nullptr);
  const Scissored everything({});
  ClearSurface();
  return true;
}

const Texture& Layer::surface() const {
  MakeSurface();
  return *surface_;
}

GLuint Layer::framebuffer() const {
  MakeSurface();
  return framebuffer_.get();
}

Layer::~Layer() = default;

std::unique_ptr<Layer> Layer::NewFromTextureFile(const std::string& name, float aspect) {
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
  FlipRows(image->pixels, image->width);
  return std::make_unique<Layer>(*image, Rgba{1, 1, 1, 1});
}

void Layer::BindFramebuffer() const { draw.BindFramebuffer(framebuffer(), width(), height()); }

void Layer::Clear() {
  empty_ = true;
  if (surface_) ClearSurface();
}

void Layer::ClearSurface() const {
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

void Layer::Fill(const Texture* texture, Rgba color, Tile tile, Side side) const {
  OtherFramebuffer other(draw.scissor());
  BindFramebuffer();
  draw.UseProgram(ShaderProgram::Get(texture ? "basicShader" : "colorShader"));
  draw.SetPixels(rect());
  if (side == Side::Below)
    draw.BlendFunc(GL_ONE_MINUS_DST_ALPHA, GL_ONE);
  else
    draw.BlendFunc(GL_ONE, GL_ZERO);
  draw.Color(color.r, color.g, color.b, color.a);
  if (texture) {
    draw.BindTexture(texture->name());
    const Corners coordinates = tile.TextureCoordinates(rect());
    if (tile.width == float(texture->width())) draw.SetFilter(GL_NEAREST);  // the same pixels, more quickly
    draw.DrawQuad(rect(), coordinates.data());
    draw.SetFilter(GL_LINEAR);
  } else {
    draw.DrawQuad(rect());
  }
}

void Layer::FillWithPaperOf(const Layer& sheet, Side side) const {
  const float x = float(width()) / float(sheet.width()), y = float(height()) / float(sheet.height());
  const Tile& tile = sheet.paper_.tile;
  Fill(sheet.paper_.texture.get(), sheet.clearColor_, {x * tile.x, y * tile.y, x * tile.width, y * tile.height}, side);
}

std::vector<std::uint8_t> Layer::ReadPaper(int x, int y) const {
  const Layer pixel(1, 1);
  const Tile& tile = paper_.tile;
  pixel.Fill(paper_.texture.get(), clearColor_, {tile.x + float(x), tile.y - float(y), tile.width, tile.height});
  return pixel.ReadPixels();
}

std::vector<std::uint8_t> Layer::ReadPixels(int x, int y, int width, int height) const {
  std::vector<std::uint8_t> pixels(std::size_t(4) * std::max(width, 0) * std::max(height, 0));
  ReadPixels(x, y, width, height, pixels.data());
  return pixels;
}

std::vector<std::uint8_t> Layer::ReadPicture() const {
  std::vector<std::uint8_t> pixels;
  pixels.reserve(std::size_t(4) * width() * height());
  ReadPictureRows(0, height(), pixels);
  return pixels;
}

void Layer::ReadPictureRows(int first, int count, std::vector<std::uint8_t>& rgba) const {
  const std::size_t row = std::size_t(4) * width();
  std::vector<std::uint8_t> turned(row * std::min(count, RowsTogether()));
  for (const int last = first + count; first < last;) {
    const int rows = std::min(RowsTogether(), last - first);
    ReadPixels(0, height() - (first += rows), width(), rows, turned.data());
    for (auto end = turned.begin() + std::ptrdiff_t(row * rows); end != turned.begin(); end -= std::ptrdiff_t(row))
      rgba.insert(rgba.end(), end - std::ptrdiff_t(row), end);
  }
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
    OtherFramebuffer other;
    BindFramebuffer();
    for (const int end = y + height; y < end; y += RowsTogether()) {  // a texture for all would be fresh memory
      const int rows = std::min(RowsTogether(), end - y);
      const Texture bytes(GL_RGBA, width, rows, rgba);
      bytes.Draw(rect(), {float(x), float(this->height() - y - rows), float(width), float(rows)}, GL_NEAREST);
      rgba += std::size_t(4) * width * rows;
    }
    return;
  }
  draw.BindTexture(surface().name());
  glTexSubImage2D(GL_TEXTURE_2D, 0, x, y, width, height, GL_RGBA, GL_UNSIGNED_BYTE, rgba);
}

int Layer::RowsTogether() const {
  constexpr int kPixels = 1 << 16;
  return std::max(1, kPixels / width());
}

void Layer::WritePictureRows(const std::uint8_t* rgba, int first, int count) {
  first = std::clamp(first, 0, height());
  count = std::clamp(count, 0, height() - first);
  const std::size_t row = std::size_t(4) * width();
  std::vector<std::uint8_t> turned(row * std::min(count, RowsTogether()));
  if (!surface_ && count == height()) Attach(nullptr);  // no need to clear it
  for (const int end = first + count; first < end; first += RowsTogether()) {
    const int rows = std::min(RowsTogether(), end - first);
    for (int i = 0; i < rows; ++i) std::copy_n(rgba + row * (first + i), row, turned.data() + row * (rows - 1 - i));
    WritePixels(0, height() - first - rows, width(), rows, turned.data());
  }
}

void Layer::WriteMaskRows(const std::vector<std::uint8_t>& mask, int first, int count) {
  std::vector<std::uint32_t> white(std::size_t(width()) * RowsTogether());
  for (int y = first; y < first + count; y += RowsTogether()) {
    const int rows = std::min(RowsTogether(), first + count - y);
    const std::uint8_t* const from = &mask[std::size_t(width()) * y];
    for (std::size_t i = 0; i < std::size_t(width()) * rows; ++i) white[i] = from[i] * 0x01010101u;
    WritePixels(0, y, width(), rows, reinterpret_cast<const std::uint8_t*>(white.data()));
  }
}

std::function<void(int, int, std::uint8_t*)> Layer::RowReader() const {
  return [this](int first, int count, std::uint8_t* rgba) { ReadPixels(0, first, width(), count, rgba); };
}

void Layer::TakeSurface(Layer& other) {
  other.MakeSurface();
  framebuffer_ = std::move(other.framebuffer_);
  surface_ = std::move(other.surface_);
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
  draw.BindTexture(surface().name());
  glTexSubImage2D(GL_TEXTURE_2D, 0, box.x, box.y, box.width, box.height, GL_RGBA, type, pixels);
}

void Layer::CopyPixels(const Layer& source, bool flipVertically) {
  // Much smaller pictures are halved several times: a single draw would leave pixels out.
  std::unique_ptr<Layer> halved;
  const Layer* from = &source;
  while (from->width() > 2 * width() || from->height() > 2 * height()) {
    auto next = std::make_unique<Layer>(std::max((from->width() + 1) / 2, width()),
                                        std::max((from->height() + 1) / 2, height()));
    if (from->surface_)
      next->CopyPixelsFrom(*from, next->rect());
    else
      next->FillWithPaperOf(*from);  // a sheet that nobody has painted on still needs no memory
    halved = std::move(next);
    from = halved.get();
  }
  const float w = float(width()), h = float(height());
  CopyPixelsFrom(*from, flipVertically ? Rect{0, h, w, -h} : rect());
}

void Layer::CopyPixelsFrom(const Layer& source, const Rect& destination) {
  OtherFramebuffer other;
  BindFramebuffer();
  const bool sameSize =
      std::abs(destination.width) == float(source.width()) && std::abs(destination.height) == float(source.height());
  source.surface().Draw(rect(), destination, sameSize ? GL_NEAREST : GL_LINEAR);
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
    paper = paper_.tile.TextureCoordinates(rect());
  }
  draw.BindTexture(mask.name(), 1);
  draw.DrawQuad(rect(), paper.data(), topRowFirst ? kFlipped : kUpright);
}

// The shaders hold the rule, so they are asked: white is laid over nothing.
std::vector<std::uint8_t> Layer::ReadRegion(int width, int height) const {
  if (!mask_ || maskColor_.a < 0) return {};
  OtherFramebuffer other;
  Layer white(1, 1, {1, 1, 1, 1}), nothing(1, 1), result(width, height);
  white.Clear();
  nothing.Clear();
  white.mask_ = mask_, white.maskColor_ = maskColor_, white.look_.backdrop = &nothing;
  result.BindFramebuffer();
  white.Draw(false, result.rect(), result.rect());
  const std::vector<std::uint8_t> rgba = result.ReadPixels();
  std::vector<std::uint8_t> shares(rgba.size() / 4);
  for (std::size_t i = 0; i < shares.size(); ++i) shares[i] = rgba[4 * i + 3];
  return shares;
}

std::unique_ptr<Layer> Layer::NewMaskedCopy(const Texture& mask) const {
  auto copy = std::make_unique<Layer>(width(), height(), clearColor_);
  OtherFramebuffer other;
  copy->BindFramebuffer();
  draw.UseProgram(ShaderProgram::Get("maskShader"));
  draw.SetPixels(rect());
  draw.BlendFunc(GL_ONE, GL_ZERO);
  draw.Color(1, 1, 1, 1);
  draw.BindTexture(surface().name());
  draw.SetFilter(GL_NEAREST);
  draw.BindTexture(mask.name(), 1);
  draw.DrawQuad(rect(), kFlipped, kUpright);
  copy->empty_ = false;
  return copy;
}

}  // namespace engine
