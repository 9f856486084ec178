#include "engine/gl/gl.h"

#include <cstring>

#include "engine/gl/rehearsal.h"
#include "engine/gl/shader_program.h"
#include "engine/host.h"

namespace engine {

namespace gl {

bool alive = false;

void Delete(GLenum kind, GLuint name) {
  if (!alive) {
    Log("TEXTURES", "Not initialized: prevent from deleting GL object.\n");
    return;
  }
  switch (kind) {
    case GL_TEXTURE_2D:
      draw.ForgetTexture(name);
      glDeleteTextures(1, &name);
      break;
    case GL_FRAMEBUFFER:
      draw.ForgetFramebuffer(name);
      glDeleteFramebuffers(1, &name);
      break;
    case GL_CURRENT_PROGRAM:
      glDeleteProgram(name);
      break;
    case GL_SHADER_TYPE:
      glDeleteShader(name);
      break;
  }
}

bool HalfFloatTargets() {
  const char* version = reinterpret_cast<const char*>(glGetString(GL_VERSION));
  const char* extensions = reinterpret_cast<const char*>(glGetString(GL_EXTENSIONS));
  if (!version || !extensions) return false;
  int major = 0, minor = 0;
  std::sscanf(version, "OpenGL ES %d.%d", &major, &minor);
  if (major * 10 + minor >= 32) return true;
  return major >= 3 && std::strstr(extensions, "GL_EXT_color_buffer_half_float");
}

bool IsSoftware() {
  const char* renderer = reinterpret_cast<const char*>(glGetString(GL_RENDERER));
  return renderer && (std::strstr(renderer, "llvmpipe") || std::strstr(renderer, "softpipe"));
}

}  // namespace gl

Matrix Matrix::Ortho(float left, float right, float bottom, float top) {
  Matrix result;
  result.m[0] = 2 / (right - left);
  result.m[5] = 2 / (top - bottom);
  result.m[12] = -(right + left) / (right - left);
  result.m[13] = -(top + bottom) / (top - bottom);
  return result;
}

Matrix& Matrix::Translate(float x, float y) {
  for (int row = 0; row < 4; ++row) m[12 + row] += x * m[row] + y * m[4 + row];
  return *this;
}

Matrix& Matrix::Scale(float x, float y) {
  for (int row = 0; row < 4; ++row) m[row] *= x, m[4 + row] *= y;
  return *this;
}

Matrix& Matrix::Rotate(float radians) {
  const float c = std::cos(radians), s = std::sin(radians);
  for (int row = 0; row < 4; ++row) {
    const float x = m[row], y = m[4 + row];
    m[row] = c * x + s * y;
    m[4 + row] = c * y - s * x;
  }
  return *this;
}

Matrix operator*(const Matrix& a, const Matrix& b) {
  Matrix result;
  for (int column = 0; column < 4; ++column)
    for (int row = 0; row < 4; ++row) {
      float& sum = result.m[4 * column + row] = 0;
      for (int i = 0; i < 4; ++i) sum += a.m[4 * i + row] * b.m[4 * column + i];
    }
  return result;
}

void DrawState::UseProgram(const ShaderProgram* program) {
  arrays_ = 0;
  program_ = program;
  build_ = program && !Rehearsal::LeavesOut() ? &program->Current() : nullptr;
  const GLuint name = build_ ? build_->program.get() : 0;
  if (name == glProgram_) return;
  glUseProgram(glProgram_ = name);
}

void DrawState::BlendFunc(GLenum source, GLenum destination) {
  if (source == blendSource_ && destination == blendDestination_) return;
  blendSource_ = source;
  blendDestination_ = destination;
  if (source == GL_ONE && destination == GL_ZERO) {
    glDisable(GL_BLEND);
  } else {
    glEnable(GL_BLEND);
    glBlendFunc(source, destination);
  }
}

void DrawState::BlendEquation(GLenum equation) {
  if (equation == blendEquation_) return;
  glBlendEquation(blendEquation_ = equation);
}

void DrawState::Pointer(int location, int size, const void* pointer, int stride) {
  if (location < 0) return;
  if (!pointer) {
    arrays_ &= ~(1u << location);
    return;
  }
  arrays_ |= 1u << location;
  glVertexAttribPointer(GLuint(location), size, GL_FLOAT, GL_FALSE, stride, pointer);
}

void DrawState::VertexPointer(const void* pointer, int stride) {
  if (program_) Pointer(program_->position_, 2, pointer, stride);
}
void DrawState::TexCoordPointer(const void* pointer, int stride, int unit) {
  if (program_) Pointer(program_->texCoord_[unit], 2, pointer, stride);
}
void DrawState::ColorPointer(const void* pointer, int stride, int index) {
  if (program_) Pointer(program_->color_[index], 4, pointer, stride);
}

void DrawState::Color(float r, float g, float b, float a, int index) {
  if (build_ && build_->colors[index] >= 0) glUniform4f(build_->colors[index], r, g, b, a);
}

void DrawState::BindTexture(GLuint texture, int unit) {
  if (textures_[unit] == texture && textureKnown_[unit]) {
    if (activeUnit_ != unit) glActiveTexture(GL_TEXTURE0 + (activeUnit_ = unit));
    return;
  }
  if (activeUnit_ != unit) glActiveTexture(GL_TEXTURE0 + (activeUnit_ = unit));
  glBindTexture(GL_TEXTURE_2D, textures_[unit] = texture);
  textureKnown_[unit] = true;
}

void DrawState::SetFilter(GLenum filter) {
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GLint(filter));
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GLint(filter));
}

void DrawState::SetCompositingUniforms(const Compositing& values) {
  if (!build_) return;
  const auto& b = *build_;
  if (b.compositingMode >= 0) glUniform1i(b.compositingMode, values.compositingMode);
  if (b.alphaMode >= 0) glUniform1i(b.alphaMode, values.alphaMode);
  if (b.grainModes >= 0) glUniform3iv(b.grainModes, 1, values.grainModes.data());
  if (b.grainFormats >= 0) glUniform3iv(b.grainFormats, 1, values.grainFormats.data());
  if (b.alphaLocked >= 0) glUniform1i(b.alphaLocked, values.alphaLocked);
  if (b.wet >= 0) glUniform1i(b.wet, values.wet);
}

void DrawState::Prepare() {
  if (!build_) return;
  auto& b = *build_;
  const Matrix& placed = placement ? *placement * projection : projection;
  if (!b.sentMatrices || b.sentProjection != placed) {
    if (b.projection >= 0) glUniformMatrix4fv(b.projection, 1, GL_FALSE, placed.m.data());
    b.sentProjection = placed;
  }
  if (!b.sentMatrices || b.sentModelView != modelView) {
    if (b.modelView >= 0) glUniformMatrix4fv(b.modelView, 1, GL_FALSE, modelView.m.data());
    b.sentModelView = modelView;
  }
  b.sentMatrices = true;
  for (unsigned location = 0, changed = arrays_ ^ enabledArrays_; changed >> location; ++location)
    if (changed >> location & 1) {
      if (arrays_ >> location & 1)
        glEnableVertexAttribArray(location);
      else
        glDisableVertexAttribArray(location);
    }
  enabledArrays_ = arrays_;
}

void DrawState::DrawArrays(GLenum mode, int first, int count) {
  if (!build_) return;
  Prepare();
  glDrawArrays(mode, first, count);
}
void DrawState::DrawElements(GLenum mode, int count, const std::uint8_t* indices) {
  if (!build_) return;
  Prepare();
  glDrawElements(mode, count, GL_UNSIGNED_BYTE, indices);
}
void DrawState::DrawElements(GLenum mode, int count, const std::uint16_t* indices) {
  if (!build_) return;
  Prepare();
  glDrawElements(mode, count, GL_UNSIGNED_SHORT, indices);
}

void DrawState::DrawQuad(const Rect& r, const Vec2* coordinates, const Vec2* coordinates1) {
  const Vec2 corners[] = {{r.x, r.y + r.height}, {r.x + r.width, r.y + r.height}, {r.x, r.y}, {r.x + r.width, r.y}};
  VertexPointer(corners, 0);
  TexCoordPointer(coordinates, 0);
  if (coordinates1) TexCoordPointer(coordinates1, 0, 1);
  DrawArrays(GL_TRIANGLE_STRIP, 0, 4);
}

void DrawState::BindFramebuffer(GLuint framebuffer, int width, int height) {
  if (framebuffer != framebuffer_ || !framebufferKnown_) glBindFramebuffer(GL_FRAMEBUFFER, framebuffer_ = framebuffer);
  framebufferKnown_ = true;
  const Box viewport{0, 0, width, height};
  if (viewport == viewport_) return;
  viewport_ = viewport;
  glViewport(0, 0, width, height);
}

void DrawState::Scissor(Box box) {
  if (box.width < 0 || box.height < 0) box = {};
  if (box == scissor_) return;
  const bool was = scissor_.width >= 0, is = box.width >= 0;
  if (is && !was) glEnable(GL_SCISSOR_TEST);
  if (!is) glDisable(GL_SCISSOR_TEST);
  if (is) glScissor(box.x, box.y, box.width, box.height);
  scissor_ = box;
}

DrawState::Box Around(const DrawState::Box& a, const DrawState::Box& b) {
  if (a.width <= 0 || b.width <= 0) return a.width > 0 ? a : b;
  const int x = std::min(a.x, b.x), y = std::min(a.y, b.y);
  return {x, y, std::max(a.x + a.width, b.x + b.width) - x, std::max(a.y + a.height, b.y + b.height) - y};
}

void DrawState::Forget() {
  *this = DrawState();
  GLint bound = 0, viewport[4] = {};
  glGetIntegerv(GL_FRAMEBUFFER_BINDING, &bound);
  glGetIntegerv(GL_VIEWPORT, viewport);
  framebuffer_ = GLuint(bound);
  framebufferKnown_ = true;
  viewport_ = {viewport[0], viewport[1], viewport[2], viewport[3]};
  glUseProgram(0);
  glActiveTexture(GL_TEXTURE0);
  activeUnit_ = 0;
  glDisable(GL_BLEND);
  blendSource_ = GL_ONE, blendDestination_ = GL_ZERO;
  glBlendEquation(blendEquation_ = GL_FUNC_ADD);
  glDisable(GL_SCISSOR_TEST);
  glDisable(GL_CULL_FACE);
  glDisable(GL_DEPTH_TEST);
  glDisable(GL_STENCIL_TEST);
  glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
  glBindBuffer(GL_ARRAY_BUFFER, 0);
  glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, 0);
  glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
  glPixelStorei(GL_PACK_ALIGNMENT, 1);
  GLint count = 0;
  glGetIntegerv(GL_MAX_VERTEX_ATTRIBS, &count);
  for (int location = 0; location < count; ++location) glDisableVertexAttribArray(GLuint(location));
}

void DrawState::ForgetTexture(GLuint texture) {
  for (std::size_t unit = 0; unit < textures_.size(); ++unit)
    if (textures_[unit] == texture) textureKnown_[unit] = false;
}

void DrawState::ForgetFramebuffer(GLuint framebuffer) {
  if (framebuffer == framebuffer_)
    framebuffer_ = 0, framebufferKnown_ = false;  // binding its name would make a new one
}

}  // namespace engine
