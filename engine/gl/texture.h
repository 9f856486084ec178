#pragma once
// Pictures as GL textures. A file is loaded once, as long as somebody holds it.
//
// A grey picture is a mask (white is paint), a coloured one a picture. Row 0 of a texture made from a file is the
// picture's top row; row 0 of a layer's texture is the canvas's bottom row.

#include <memory>
#include <string>

#include "engine/gl/gl.h"
#include "engine/gl/png.h"

namespace engine {

class Texture;
using TexturePtr = std::shared_ptr<const Texture>;

constexpr GLenum kHalfFloat = 0x140b;  // GL_HALF_FLOAT of OpenGL ES 3; the extension of version 2 has another number

enum class Wrap { Clamp, Repeat };
enum class Mipmaps { No, Yes };  // a name with "0.png" may bring its own levels as "1.png", "2.png" …; the rest is made

class Texture {
 public:
  static TexturePtr Load(const std::string& name, Wrap, Mipmaps = Mipmaps::No);  // null when it can't be read
  static TexturePtr Create(const Image&, Wrap = Wrap::Clamp, Mipmaps = Mipmaps::No);
  // Empty pixels: undefined contents. GL_RGBA16F is half float and takes no pixels.
  Texture(GLenum format, int width, int height, const void* pixels = nullptr, Wrap = Wrap::Clamp);

  GLuint name() const { return texture_.get(); }
  GLenum format() const { return format_; }  // GL_ALPHA for a mask, else GL_RGBA or GL_RGBA16F
  bool isMask() const { return format_ == GL_ALPHA; }
  int width() const { return width_; }
  int height() const { return height_; }

  // In place of what the framebuffer has there; see Layer::Draw for the rectangles.
  void Draw(const Rect& view, const Rect& destination, GLenum filter, GLenum blendDestination = GL_ZERO) const;
  // Binds it to unit 0 with the filter for being drawn at this scale. Levels are only mixed below a half, where they
  // begin to matter: it makes drawing a third slower.
  void BindAtScale(float scale) const;

 private:
  static std::shared_ptr<Texture> Make(Image, Wrap, Mipmaps, const std::string& name);

  GLenum format_;
  int width_, height_;
  bool hasLevels_ = false;
  gl::Texture texture_;
};

}  // namespace engine
