#include "engine/gl/texture.h"

#include <algorithm>
#include <map>

#include "engine/gl/shader_program.h"
#include "engine/host.h"

namespace engine {

namespace {

struct Key {
  std::string name;
  Wrap wrap;
  Mipmaps mipmaps;
  auto operator<=>(const Key&) const = default;
};
std::map<Key, std::weak_ptr<const Texture>> loaded;

std::optional<Image> ReadImage(const std::string& name) {
  Bytes file = Asset_Open(name);
  if (!file && name.size() >= 3) file = Asset_Open(name.substr(0, name.size() - 3) + "pvr");
  if (!file) return {};
  auto image = Png_Decode(*file);
  if (!image) Log("TEXTURES", "%s is no picture that can be read.\n", name.c_str());
  return image;
}

GLenum FormatOf(const Image& image) { return image.channels == 1 ? GL_ALPHA : GL_RGBA; }

void Upload(int level, const Image& image) {
  const GLenum format = FormatOf(image);
  glTexImage2D(GL_TEXTURE_2D, level, GLint(format), image.width, image.height, 0, format, GL_UNSIGNED_BYTE,
               image.pixels.data());
}

// The next smaller level: each pixel is the mean of the up to four that it covers.
Image Halved(const Image& image) {
  Image half{std::max(image.width / 2, 1), std::max(image.height / 2, 1), image.channels, {}};
  half.pixels.resize(std::size_t(half.width) * half.height * half.channels);
  const int stepX = image.width > 1, stepY = image.height > 1, n = image.channels;
  for (int y = 0; y < half.height; ++y)
    for (int x = 0; x < half.width; ++x)
      for (int c = 0; c < n; ++c) {
        const std::uint8_t* p = &image.pixels[(std::size_t(y << stepY) * image.width + (x << stepX)) * n + c];
        const std::size_t right = std::size_t(stepX) * n, down = std::size_t(stepY) * image.width * n;
        half.pixels[(std::size_t(y) * half.width + x) * n + c] =
            std::uint8_t((p[0] + p[right] + p[down] + p[right + down] + 2) / 4);
      }
  return half;
}

// Uploads all smaller levels of the texture bound last. Those that a file "…0.png" has beside it as "…1.png", "…2.png"
// come from there, the rest from the level before. (For its first such chain a driver takes up to a tenth of a second.)
void UploadLevels(Image level, const std::string& name = {}) {
  const std::size_t digit = name.rfind("0.png");
  bool fromFiles = digit != std::string::npos;
  for (int n = 1; level.width > 1 || level.height > 1; ++n) {
    Image next = Halved(level);
    if (fromFiles) {
      const std::string file = name.substr(0, digit) + std::to_string(n) + ".png";
      auto own = Asset_Find(file).empty() ? std::nullopt : ReadImage(file);
      fromFiles = own && own->width == next.width && own->height == next.height && own->channels == next.channels;
      if (fromFiles) next = std::move(*own);
    }
    level = std::move(next);
    Upload(n, level);
  }
}

}  // namespace

Texture::Texture(GLenum format, int width, int height, const void* pixels, Wrap wrap)
    : format_(format), width_(width), height_(height) {
  GLuint name = 0;
  glGenTextures(1, &name);
  if (!name) Log("TEXTURES", "Error in texture generation: %d", int(glGetError()));
  texture_ = gl::Texture(name);
  draw.BindTexture(name);
  draw.SetFilter(GL_LINEAR);
  const GLint how = wrap == Wrap::Repeat ? GL_REPEAT : GL_CLAMP_TO_EDGE;
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, how);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, how);
  if (format == GL_RGBA16F_EXT)
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA16F_EXT, width, height, 0, GL_RGBA, kHalfFloat, nullptr);
  else
    glTexImage2D(GL_TEXTURE_2D, 0, GLint(format), width, height, 0, format, GL_UNSIGNED_BYTE, pixels);
}

std::shared_ptr<Texture> Texture::Make(Image image, Wrap wrap, Mipmaps mipmaps, const std::string& name) {
  if (image.channels == 2) image.ExpandToRGBA();
  auto texture = std::make_shared<Texture>(FormatOf(image), image.width, image.height, image.pixels.data(), wrap);
  texture->hasLevels_ = mipmaps == Mipmaps::Yes;
  if (texture->hasLevels_) UploadLevels(std::move(image), name);
  return texture;
}

TexturePtr Texture::Create(const Image& image, Wrap wrap, Mipmaps mipmaps) { return Make(image, wrap, mipmaps, {}); }

void Texture::Draw(const Rect& view, const Rect& destination, GLenum filter, GLenum blendDestination) const {
  draw.UseProgram(ShaderProgram::Get("basicShader"));
  draw.SetPixels(view);
  draw.BlendFunc(GL_ONE, blendDestination);
  draw.Color(1, 1, 1, 1);
  draw.BindTexture(name());
  draw.SetFilter(filter);
  draw.DrawQuad(destination);
}

void Texture::BindAtScale(float scale) const {
  draw.BindTexture(name());
  draw.SetFilter(GL_LINEAR);
  if (hasLevels_ && scale < 0.5f) glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR_MIPMAP_LINEAR);
}

TexturePtr Texture::Load(const std::string& name, Wrap wrap, Mipmaps mipmaps) {
  const Key key{name, wrap, mipmaps};
  if (auto found = loaded.find(key); found != loaded.end())
    if (auto texture = found->second.lock()) return texture;
  auto image = ReadImage(name);
  if (!image) return nullptr;
  const auto texture = Make(std::move(*image), wrap, mipmaps, name);
  std::erase_if(loaded, [](const auto& entry) { return entry.second.expired(); });
  loaded[key] = texture;
  return texture;
}

}  // namespace engine
