#include "kit/window/surface.h"

#include <GLES2/gl2.h>

#include <QOpenGLContext>
#include <QOpenGLShaderProgram>
#include <QPaintEngine>
#include <atomic>
#include <cmath>
#include <thread>

#include "kit/window/gles.h"
#include "kit/window/window.h"
#include "services/app.h"

namespace {
constexpr double kFrameSeconds = 1. / 60;

// The window may be in the middle of a picture when a frame is drawn or read.
class ContextBack {
 public:
  ContextBack() : context_(QOpenGLContext::currentContext()), surface_(context_ ? context_->surface() : nullptr) {}
  ~ContextBack() {
    if (context_ && QOpenGLContext::currentContext() != context_) context_->makeCurrent(surface_);
  }
  ContextBack(const ContextBack&) = delete;

 private:
  QOpenGLContext* context_;
  QSurface* surface_;
};
}  // namespace

struct Surface::State {
  unsigned texture = 0, framebuffer = 0;
  int width = 0, height = 0;  // of the framebuffer, once it exists
  QSize known;                // of the view in pixels, when it was last laid out
  bool rendering = false, wanted = false;
  QRect changed;  // by this frame
  QImage pixels;  // of the last frame; null: not read yet
  std::atomic<bool> posted = false;
  const std::thread::id mainThread = std::this_thread::get_id();

  void setSize(QSize pixels) {  // of the texture that is bound
    width = std::max(1, pixels.width());
    height = std::max(1, pixels.height());
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA, width, height, 0, GL_RGBA, GL_UNSIGNED_BYTE, nullptr);
  }
  void clear(const QColor& ground) const {
    glViewport(0, 0, width, height);
    glClearColor(ground.redF(), ground.greenF(), ground.blueF(), 1);
    glClear(GL_COLOR_BUFFER_BIT);
  }
  ~State() {
    Gles* gles = framebuffer ? Gles::shared() : nullptr;
    if (!gles) return;
    gles->makeCurrent();
    glDeleteFramebuffers(1, &framebuffer);
    glDeleteTextures(1, &texture);
  }
};

Surface::Surface(QRectF frame) : View(frame), state_(std::make_shared<State>()) {
  state_->known = sizeInPixels();
  setKeepsDrawing(false);
  setDrawsOpaque(true);
}

Surface::~Surface() = default;

double Surface::contentScaleFactor() const { return app().device.scale; }

QSize Surface::sizeInPixels() const { return (bounds().size() * contentScaleFactor()).toSize(); }
int Surface::drawableWidth() const { return state_->width ? state_->width : sizeInPixels().width(); }
int Surface::drawableHeight() const { return state_->height ? state_->height : sizeInPixels().height(); }

unsigned Surface::framebuffer() const { return state_->framebuffer; }
unsigned Surface::texture() const { return state_->texture; }

void Surface::makeCurrent() {
  Gles* gles = Gles::shared();
  if (!gles) return;
  gles->makeCurrent();
  State& state = *state_;
  if (!state.framebuffer) {
    glGenTextures(1, &state.texture);
    glBindTexture(GL_TEXTURE_2D, state.texture);
    state.setSize(sizeInPixels());
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    glBindTexture(GL_TEXTURE_2D, 0);
    glGenFramebuffers(1, &state.framebuffer);
    glBindFramebuffer(GL_FRAMEBUFFER, state.framebuffer);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, state.texture, 0);
    if (glCheckFramebufferStatus(GL_FRAMEBUFFER) != GL_FRAMEBUFFER_COMPLETE)
      qCritical("A framebuffer of %d x %d pixels can't be made.", state.width, state.height);
    state.clear(ground());
  }
  glBindFramebuffer(GL_FRAMEBUFFER, state.framebuffer);
}

QColor Surface::ground() const { return backgroundColor().isValid() ? backgroundColor() : QColor(Qt::white); }

void Surface::layoutSubviews() {
  const QSize now = sizeInPixels(), before = std::exchange(state_->known, now);
  if (now == before) return;
  if (state_->framebuffer) {
    const ContextBack back;
    makeCurrent();
    glBindTexture(GL_TEXTURE_2D, state_->texture);
    state_->setSize(now);
    glBindTexture(GL_TEXTURE_2D, 0);
    state_->clear(ground());
    state_->pixels = {};
  }
  if (before.isEmpty()) return;
  drawableSizeDidChange(before);
  setNeedsDisplay();
}

// The next picture of the window brings the frame with it. Where nothing is painted, the clock does.
void Surface::setNeedsDisplay() {
  if (std::this_thread::get_id() != state_->mainThread) {
    if (!state_->posted.exchange(true))
      loop().post([known = Weak<Surface>(this), state = state_] {
        state->posted = false;
        if (known) known->setNeedsDisplay();
      });
    return;
  }
  if (std::exchange(state_->wanted, true)) return;
  loop().after(kFrameSeconds, this, "frame", [this] { displayIfNeeded(); });
  if (window()) window()->willPaint.connect(this, "frame", [this] { displayIfNeeded(); });
  if (window()) window()->announce();
}

void Surface::displayIfNeeded() {
  if (state_->wanted) display();
}

void Surface::display() {
  if (state_->rendering) return setNeedsDisplay();
  const Ref<Object> self = weak_from_this().lock();
  state_->wanted = false;
  loop().cancel(this, "frame");
  state_->rendering = true;
  makeCurrent();
  state_->changed = {0, 0, state_->width, state_->height};
  render();
  glFlush();  // the window's context samples the texture next
  state_->rendering = false;
  if (state_->changed.isEmpty()) return;
  state_->pixels = {};
  const double scale = contentScaleFactor();
  const QRectF part(QPointF(state_->changed.topLeft()) / scale, QSizeF(state_->changed.size()) / scale);
  setNeedsDisplayInRect(part.translated(bounds().topLeft()));
}

void Surface::showOnly(QRect pixels) { state_->changed = pixels & QRect(0, 0, state_->width, state_->height); }

QImage Surface::pixels() {
  State& state = *state_;
  if (!state.pixels.isNull()) return state.pixels;
  makeCurrent();
  if (!state.framebuffer) return {};
  constexpr int kRows = 32;  // at a time: they stay in the processor's cache
  QImage read(state.width, kRows, QImage::Format_RGBX8888);
  glPixelStorei(GL_PACK_ALIGNMENT, 4);
  state.pixels = QImage(state.width, state.height, QImage::Format_RGB32);
  for (int y = 0; y < state.height; ++y) {
    const int row = y % kRows;
    if (row == 0)
      glReadPixels(0, y, state.width, std::min(kRows, state.height - y), GL_RGBA, GL_UNSIGNED_BYTE, read.bits());
    const uchar* from = read.constScanLine(row);
    auto* to = reinterpret_cast<QRgb*>(state.pixels.scanLine(state.height - 1 - y));  // its first row is the lowest
    for (int x = 0; x < state.width; ++x) to[x] = qRgb(from[4 * x], from[4 * x + 1], from[4 * x + 2]);
  }
  return state.pixels;
}

void Surface::drawRect(QPainter& painter) {
  bool direct = false;
  {
    const ContextBack back;
    const Gles* gles = Gles::shared();
    if (!gles) return;
    if (!state_->framebuffer) display();
    direct = gles->sharesWithWindow() && painter.paintEngine()->type() == QPaintEngine::OpenGL2;
    if (!direct) painter.drawImage(bounds(), pixels());
  }
  if (direct) drawTexture(painter);
}

namespace {

// Shows a texture in the window's context. Its alpha means nothing: the canvas is opaque.
class Shower {
 public:
  Shower() {
    program_.addShaderFromSourceCode(QOpenGLShader::Vertex,
                                     "attribute vec2 corner; uniform mat4 place; varying vec2 at;"
                                     "void main() { at = corner; gl_Position = place * vec4(corner, 0.0, 1.0); }");
    program_.addShaderFromSourceCode(QOpenGLShader::Fragment,
                                     "#ifdef GL_FRAGMENT_PRECISION_HIGH\n"
                                     "precision highp float;\n"
                                     "#else\n"
                                     "precision mediump float;\n"
                                     "#endif\n"
                                     "varying vec2 at; uniform sampler2D picture; uniform float opacity;"
                                     "void main() { gl_FragColor = vec4(texture2D(picture, at).rgb, 1.0) * opacity; }");
    program_.bindAttributeLocation("corner", 0);
    program_.link();
  }
  void show(unsigned texture, const QMatrix4x4& place, double opacity, bool sharp) {
    static const float corners[] = {0, 0, 1, 0, 0, 1, 1, 1};
    program_.bind();
    program_.setUniformValue("place", place);
    program_.setUniformValue("opacity", float(opacity));
    program_.setUniformValue("picture", 0);
    program_.enableAttributeArray(0);
    program_.setAttributeArray(0, corners, 2);
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, texture);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, sharp ? GL_NEAREST : GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, sharp ? GL_NEAREST : GL_LINEAR);
    if (opacity < 1) {
      glEnable(GL_BLEND);
      glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    } else {
      glDisable(GL_BLEND);
    }
    glDrawArrays(GL_TRIANGLE_STRIP, 0, 4);
    glBindTexture(GL_TEXTURE_2D, 0);
    program_.disableAttributeArray(0);
    program_.release();
  }

  // One for the window's context, gone with it.
  static Shower& ofCurrentContext() {
    static std::unique_ptr<Shower> shower;
    if (!shower) {
      shower = std::make_unique<Shower>();
      QObject::connect(QOpenGLContext::currentContext(), &QOpenGLContext::aboutToBeDestroyed, [] { shower.reset(); });
    }
    return *shower;
  }

 private:
  QOpenGLShaderProgram program_;
};

}  // namespace

// Straight from the texture into the window.
void Surface::drawTexture(QPainter& painter) {
  const QTransform place = painter.transform();
  const double opacity = painter.opacity();
  // Whole pixels, but for the error of the way there and back. One more would wipe out what lies over the canvas.
  const QRect clip = place.mapRect(painter.clipBoundingRect()).toRect();
  const int width = painter.device()->width(), height = painter.device()->height();
  // The texture's first row is the lowest.
  const QRectF b = bounds();
  const QTransform unit(b.width(), 0, 0, -b.height(), b.left(), b.bottom());
  const QTransform view(2. / width, 0, 0, -2. / height, -1, 1);
  const QRectF shown = place.mapRect(b);
  const bool sharp = place.type() <= QTransform::TxScale && shown.topLeft() == QPointF(shown.topLeft().toPoint()) &&
                     shown.size() == QSizeF(state_->width, state_->height);

  painter.beginNativePainting();
  glEnable(GL_SCISSOR_TEST);
  glScissor(clip.x(), height - clip.y() - clip.height(), clip.width(), clip.height());
  Shower::ofCurrentContext().show(state_->texture, QMatrix4x4(unit * place * view), opacity, sharp);
  glDisable(GL_SCISSOR_TEST);
  painter.endNativePainting();
}
