#pragma once
// An OpenGL ES context and a framebuffer without a window, for tools and tests that draw with the engine. The context
// is one for the program, as in the application: the engine keeps its shader programs there.

#include <EGL/egl.h>
#include <EGL/eglext.h>
#include <GLES2/gl2.h>

#include <algorithm>
#include <cstdint>
#include <filesystem>
#include <stdexcept>
#include <string>
#include <vector>

#include "engine/engine.h"

class Offscreen {
 public:
  // Current and bound from then on.
  Offscreen(int width, int height) : width_(width), height_(height) {
    static const EGLContext context = MakeContext();
    eglMakeCurrent(display_, EGL_NO_SURFACE, EGL_NO_SURFACE, context);
    glGenTextures(1, &texture_);
    glBindTexture(GL_TEXTURE_2D, texture_);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA, width, height, 0, GL_RGBA, GL_UNSIGNED_BYTE, nullptr);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    glGenFramebuffers(1, &framebuffer_);
    Bind();
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, texture_, 0);
  }
  ~Offscreen() {
    glDeleteFramebuffers(1, &framebuffer_);
    glDeleteTextures(1, &texture_);
  }
  Offscreen(const Offscreen&) = delete;
  Offscreen& operator=(const Offscreen&) = delete;

  void Bind() const {
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer_);
    glViewport(0, 0, width_, height_);
  }
  // What the engine's frames have changed: the rest is there already.
  void Show() const {
    Bind();
    Engine_DrawView({.width = width_, .height = height_, .part = Engine_TakeChangedPart()});
  }
  GLuint framebuffer() const { return framebuffer_; }

  // RGBA, first row on top.
  std::vector<std::uint8_t> Pixels() const {
    std::vector<std::uint8_t> pixels(std::size_t(4) * width_ * height_);
    Bind();
    glReadPixels(0, 0, width_, height_, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
    for (int top = 0, bottom = height_ - 1; top < bottom; ++top, --bottom)
      std::swap_ranges(&pixels[std::size_t(4) * width_ * top], &pixels[std::size_t(4) * width_ * top] + 4 * width_,
                       &pixels[std::size_t(4) * width_ * bottom]);
    return pixels;
  }

  // What ships lies beside the program, or above it.
  static std::string Assets() {
    std::filesystem::path folder = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    while (folder.has_relative_path() && !std::filesystem::exists(folder / "assets/xmls"))
      folder = folder.parent_path();
    return (folder / "assets").string();
  }

 private:
  static EGLContext MakeContext() {
    display_ = eglGetPlatformDisplay(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr);
    const EGLint wanted[] = {EGL_SURFACE_TYPE, 0, EGL_RENDERABLE_TYPE, EGL_OPENGL_ES2_BIT, EGL_NONE};
    const EGLint version[] = {EGL_CONTEXT_CLIENT_VERSION, 2, EGL_NONE};
    EGLConfig config;
    EGLint found = 0;
    if (!eglInitialize(display_, nullptr, nullptr) || !eglBindAPI(EGL_OPENGL_ES_API) ||
        !eglChooseConfig(display_, wanted, &config, 1, &found) || !found)
      throw std::runtime_error("No OpenGL ES without a window.");
    return eglCreateContext(display_, config, EGL_NO_CONTEXT, version);
  }

  inline static EGLDisplay display_;
  int width_, height_;
  GLuint texture_ = 0, framebuffer_ = 0;
};
