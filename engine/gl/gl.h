#pragma once
// OpenGL ES 2 with owners for its objects, and one place through which every draw passes.

#include <GLES2/gl2.h>
#include <GLES2/gl2ext.h>

#include <array>
#include <cstdint>
#include <utility>

#include "engine/geometry.h"

namespace engine {

class ShaderProgram;
struct ProgramBuild;

namespace gl {

// Whether the context still holds our objects: set when the surface is created, cleared when the engine is reset.
extern bool alive;
void Delete(GLenum kind, GLuint name);  // logs and does nothing when the context is gone

// Owns one GL object.
template <GLenum kind>
class Handle {
 public:
  Handle() = default;
  explicit Handle(GLuint name) : name_(name) {}
  Handle(Handle&& other) noexcept : name_(std::exchange(other.name_, 0)) {}
  Handle& operator=(Handle&& other) noexcept {
    std::swap(name_, other.name_);
    return *this;
  }
  ~Handle() {
    if (name_) Delete(kind, name_);
  }
  GLuint get() const { return name_; }
  explicit operator bool() const { return name_ != 0; }

 private:
  GLuint name_ = 0;
};
using Texture = Handle<GL_TEXTURE_2D>;
using Framebuffer = Handle<GL_FRAMEBUFFER>;
using Program = Handle<GL_CURRENT_PROGRAM>;
using Shader = Handle<GL_SHADER_TYPE>;

bool HalfFloatTargets();  // whether half-float textures can be drawn into
bool IsSoftware();        // whether the driver draws without a GPU

}  // namespace gl

// 4 x 4, column by column. Operations multiply on the right, as a drawing's transforms are read.
struct Matrix {
  std::array<float, 16> m{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

  static Matrix Ortho(float left, float right, float bottom, float top);
  static Matrix Points(float width, float height) { return Ortho(0, width, height, 0); }  // y grows downward
  Matrix& Translate(float x, float y);
  Matrix& Scale(float x, float y);
  Matrix& Rotate(float radians);
  friend Matrix operator*(const Matrix& a, const Matrix& b);
  friend bool operator==(const Matrix&, const Matrix&) = default;
};

inline constexpr Vec2 kUpright[] = {{0, 0}, {1, 0}, {0, 1}, {1, 1}};  // texture coordinates of a quad
inline constexpr Vec2 kFlipped[] = {{0, 1}, {1, 1}, {0, 0}, {1, 0}};

// Mirrors what the context has, which is why there is only one: equal settings are not sent again. Everything that
// names a colour, a texture or an array means the program chosen last. Arrays live in the caller's memory until the
// draw call.
class DrawState {
 public:
  Matrix projection, modelView;
  const Matrix* placement = nullptr;  // where all that lies in the framebuffer, unless it fills it

  void UseProgram(const ShaderProgram*);  // forgets the arrays of the last one

  // (GL_ONE, GL_ZERO) replaces what is there.
  void BlendFunc(GLenum source, GLenum destination);
  void BlendEquation(GLenum equation);  // GL_FUNC_ADD unless somebody says otherwise, who then puts it back

  void VertexPointer(const void* pointer, int stride);                  // "position", 2 floats
  void TexCoordPointer(const void* pointer, int stride, int unit = 0);  // "texCoord", "texCoord1", … 2 floats
  void ColorPointer(const void* pointer, int stride, int index = 0);    // "colorPointer", "colorPointer1"; 4 floats
  void Color(float r, float g, float b, float a, int index = 0);        // "color", "color1", …
  void BindTexture(GLuint texture, int unit = 0);  // "inputImageTexture", "inputImageTexture1", …
  void SetFilter(GLenum filter);                   // of the texture bound last
  struct Compositing {
    int compositingMode = 0, alphaMode = 0;
    std::array<int, 3> grainModes{}, grainFormats{};
    int alphaLocked = 0, wet = 0;
  };
  void SetCompositingUniforms(const Compositing&);

  void DrawArrays(GLenum mode, int first, int count);
  void DrawElements(GLenum mode, int count, const std::uint8_t* indices);
  void DrawElements(GLenum mode, int count, const std::uint16_t* indices);
  // The framebuffer spans this rectangle, y down.
  void SetPixels(const Rect& view) {
    projection = Matrix::Ortho(view.x, view.x + view.width, view.y + view.height, view.y);
    modelView = {};
  }
  // A rectangle with texture coordinates for its corners: bottom left, bottom right, top left, top right. Without any,
  // the whole texture with its first row at the bottom. A negative size mirrors.
  void DrawQuad(const Rect& rect, const Vec2* coordinates = kUpright, const Vec2* coordinates1 = nullptr);

  void BindFramebuffer(GLuint framebuffer, int width, int height);  // and sets the viewport
  GLuint framebuffer() const { return framebuffer_; }
  // Pixels, y from the bottom; a negative size is "everything". Stays when another framebuffer is bound.
  struct Box {
    int x = 0, y = 0, width = -1, height = -1;
    bool operator==(const Box&) const = default;
  };
  void Scissor(Box box);
  Box scissor() const { return scissor_; }
  Box viewport() const { return viewport_; }

  void Forget();                       // somebody else has used the context
  void ForgetTexture(GLuint texture);  // it was deleted
  void ForgetFramebuffer(GLuint framebuffer);
  void ForgetProgram() { glProgram_ = 0; }  // another one was chosen

 private:
  void Prepare();
  void Pointer(int location, int size, const void* pointer, int stride);

  const ShaderProgram* program_ = nullptr;
  ProgramBuild* build_ = nullptr;
  GLuint glProgram_ = 0;
  GLenum blendSource_ = 0, blendDestination_ = 0, blendEquation_ = 0;
  std::array<GLuint, 16> textures_{};
  std::array<bool, 16> textureKnown_{};
  int activeUnit_ = -1;
  unsigned arrays_ = 0, enabledArrays_ = 0;  // a bit for each attribute location
  GLuint framebuffer_ = 0;
  bool framebufferKnown_ = false;
  Box viewport_, scissor_;
};
inline DrawState draw;

// The smallest box that holds both; one without area doesn't count.
DrawState::Box Around(const DrawState::Box& a, const DrawState::Box& b);

// Narrows all drawing to a box while it lives.
class Scissored {
 public:
  explicit Scissored(DrawState::Box box) : previous_(draw.scissor()) { draw.Scissor(box); }
  ~Scissored() { draw.Scissor(previous_); }
  Scissored(const Scissored&) = delete;
  Scissored& operator=(const Scissored&) = delete;

 private:
  DrawState::Box previous_;
};

}  // namespace engine
