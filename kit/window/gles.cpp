#include "kit/window/gles.h"

#include <EGL/egl.h>
#include <EGL/eglext.h>
#include <GLES2/gl2.h>

#include <QCoreApplication>
#include <QDebug>
#include <QOffscreenSurface>
#include <QOpenGLContext>
#include <array>
#include <memory>

namespace {

class BesideWindow : public Gles {
 public:
  static std::unique_ptr<Gles> create() {
    QOpenGLContext* windows = QOpenGLContext::globalShareContext();
    if (!windows || !windows->isValid() || !windows->isOpenGLES()) return {};
    auto made = std::make_unique<BesideWindow>();
    made->context_.setFormat(windows->format());
    made->context_.setShareContext(windows);
    if (!made->context_.create()) return {};
    made->surface_.setFormat(made->context_.format());
    made->surface_.create();
    return made->context_.makeCurrent(&made->surface_) ? std::move(made) : nullptr;
  }
  void makeCurrent() override {
    if (QOpenGLContext::currentContext() != &context_) context_.makeCurrent(&surface_);
  }
  bool sharesWithWindow() const override { return true; }

 private:
  QOffscreenSurface surface_;
  QOpenGLContext context_;
};

class WithoutWindow : public Gles {
 public:
  static std::unique_ptr<Gles> create() {
    auto made = std::make_unique<WithoutWindow>();
    made->display_ = eglGetPlatformDisplay(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr);
    if (!made->display_ || !eglInitialize(made->display_, nullptr, nullptr)) return {};
    eglBindAPI(EGL_OPENGL_ES_API);
    const EGLint wanted[] = {EGL_SURFACE_TYPE, 0, EGL_RENDERABLE_TYPE, EGL_OPENGL_ES2_BIT, EGL_NONE};
    const EGLint version[] = {EGL_CONTEXT_CLIENT_VERSION, 2, EGL_NONE};
    EGLConfig config;
    EGLint count = 0;
    if (!eglChooseConfig(made->display_, wanted, &config, 1, &count) || count == 0) return {};
    made->context_ = eglCreateContext(made->display_, config, EGL_NO_CONTEXT, version);
    if (made->context_ == EGL_NO_CONTEXT) return {};
    made->makeCurrent();
    return made;
  }
  ~WithoutWindow() override {
    if (!display_) return;
    eglMakeCurrent(display_, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
    if (context_ != EGL_NO_CONTEXT) eglDestroyContext(display_, context_);
    // The display ends with the process: ended here, the driver would be unloaded without its memory, as a leak.
  }
  void makeCurrent() override {
    if (eglGetCurrentContext() != context_) eglMakeCurrent(display_, EGL_NO_SURFACE, EGL_NO_SURFACE, context_);
  }
  bool sharesWithWindow() const override { return false; }

 private:
  EGLDisplay display_ = EGL_NO_DISPLAY;
  EGLContext context_ = EGL_NO_CONTEXT;
};

std::unique_ptr<Gles> context;

}  // namespace

Gles* Gles::shared() {
  static bool tried = false;
  if (!std::exchange(tried, true)) {
    context = BesideWindow::create();
    if (!context) context = WithoutWindow::create();
    if (!context) qCritical("There is no OpenGL ES 2 on this machine: nothing can be drawn on the canvas.");
    if (context) qAddPostRoutine([] { context.reset(); });  // while the window system still answers
  }
  return context.get();
}

bool Gles::givesPixelsBack() {
  makeCurrent();
  GLint boundTexture = 0, boundFramebuffer = 0;
  glGetIntegerv(GL_TEXTURE_BINDING_2D, &boundTexture);
  glGetIntegerv(GL_FRAMEBUFFER_BINDING, &boundFramebuffer);

  const std::array<GLubyte, 4> given{10, 20, 30, 40};
  std::array<GLubyte, 4> read{};
  GLuint texture = 0, framebuffer = 0;
  glGenTextures(1, &texture);
  glBindTexture(GL_TEXTURE_2D, texture);
  glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA, 1, 1, 0, GL_RGBA, GL_UNSIGNED_BYTE, given.data());
  glGenFramebuffers(1, &framebuffer);
  glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
  glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, texture, 0);
  glReadPixels(0, 0, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, read.data());

  glBindFramebuffer(GL_FRAMEBUFFER, GLuint(boundFramebuffer));
  glBindTexture(GL_TEXTURE_2D, GLuint(boundTexture));
  glDeleteFramebuffers(1, &framebuffer);
  glDeleteTextures(1, &texture);
  return read == given;
}
