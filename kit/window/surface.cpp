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
  QSize size;   // in pixels, once it was current; then each layout tells the new one
  QSize known;  // the same, when it was last laid out
  bool rendered = false, rendering = false, wanted = false;
  QRect changed;     // by this frame
  double scale = 0;  // at which draw() shows it
  QImage pixels;     // of the last frame; null: not read yet
  std::atomic<bool> posted = false;
  const std::thread::id mainThread = std::this_thread::get_id();

  // The picture, for who can't have it drawn.
  unsigned texture = 0, framebuffer = 0;
  QRect missing;  // from it

  void bindFramebuffer(const QColor& ground) {
    if (framebuffer) return glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
    glGenTextures(1, &texture);
    glBindTexture(GL_TEXTURE_2D, texture);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA, size.width(), size.height(), 0, GL_RGBA, GL_UNSIGNED_BYTE, nullptr);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    glBindTexture(GL_TEXTURE_2D, 0);
    glGenFramebuffers(1, &framebuffer);
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, texture, 0);
    if (glCheckFramebufferStatus(GL_FRAMEBUFFER) != GL_FRAMEBUFFER_COMPLETE)
      qCritical("A framebuffer of %d x %d pixels can't be made.", size.width(), size.height());
    glDisable(GL_SCISSOR_TEST);
    glClearColor(ground.redF(), ground.greenF(), ground.blueF(), 1);
    glClear(GL_COLOR_BUFFER_BIT);
    missing = {QPoint(), size};
  }
  void freeFramebuffer() {
    Gles* gles = framebuffer ? Gles::shared() : nullptr;
    if (!gles) return;
    const ContextBack back;
    gles->makeCurrent();
    glDeleteFramebuffers(1, &framebuffer);
    glDeleteTextures(1, &texture);
    framebuffer = texture = 0;
  }
  ~State() { freeFramebuffer(); }
};

Surface::Surface(QRectF frame) : View(frame), state_(std::make_shared<State>()) {
  state_->known = sizeInPixels();
  setKeepsDrawing(false);
  setDrawsOpaque(true);
}

Surface::~Surface() = default;

double Surface::contentScaleFactor() const { return app().device.scale; }

QSize Surface::sizeInPixels() const { return (bounds().size() * contentScaleFactor()).toSize(); }
int Surface::drawableWidth() const { return state_->size.isEmpty() ? sizeInPixels().width() : state_->size.width(); }
int Surface::drawableHeight() const { return state_->size.isEmpty() ? sizeInPixels().height() : state_->size.height(); }

void Surface::makeCurrent() {
  Gles* gles = Gles::shared();
  if (!gles) return;
  gles->makeCurrent();
  if (state_->size.isEmpty()) state_->size = sizeInPixels().expandedTo({1, 1});
}

QColor Surface::ground() const { return backgroundColor().isValid() ? backgroundColor() : QColor(Qt::white); }

void Surface::layoutSubviews() {
  const QSize now = sizeInPixels(), before = std::exchange(state_->known, now);
  if (now == before) return;
  if (!state_->size.isEmpty()) state_->size = now.expandedTo({1, 1});
  state_->freeFramebuffer();
  state_->pixels = {};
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
  state_->changed = {QPoint(), state_->size};
  render();
  glFlush();  // the window's context samples the textures next
  state_->rendering = false;
  state_->rendered = true;
  if (state_->changed.isEmpty()) return;
  state_->missing |= state_->changed;
  state_->pixels = {};
  const double scale = contentScaleFactor();
  const QRectF part(QPointF(state_->changed.topLeft()) / scale, QSizeF(state_->changed.size()) / scale);
  setNeedsDisplayInRect(part.translated(bounds().topLeft()));
}

void Surface::showOnly(QRect pixels) { state_->changed = pixels & QRect(QPoint(), state_->size); }

void Surface::aimAt(double scale) {
  if (std::exchange(state_->scale, scale) == scale) return;
  const ContextBack back;
  makeCurrent();
  willBeShownAt(scale);
}

void Surface::keepPicture() {
  State& state = *state_;
  aimAt(1);
  makeCurrent();
  state.bindFramebuffer(ground());
  if (!state.missing.isEmpty() && draw({state.size, {}, state.missing})) state.missing = {};
}

QImage Surface::pixels() {
  State& state = *state_;
  if (!state.pixels.isNull() || !Gles::shared()) return state.pixels;
  keepPicture();
  constexpr int kRows = 32;  // at a time: they stay in the processor's cache
  const int width = state.size.width(), height = state.size.height();
  QImage read(width, kRows, QImage::Format_RGBX8888);
  glPixelStorei(GL_PACK_ALIGNMENT, 4);
  state.pixels = QImage(width, height, QImage::Format_RGB32);
  for (int y = 0; y < height; ++y) {
    const int row = y % kRows;
    if (row == 0) glReadPixels(0, y, width, std::min(kRows, height - y), GL_RGBA, GL_UNSIGNED_BYTE, read.bits());
    const uchar* from = read.constScanLine(row);
    auto* to = reinterpret_cast<QRgb*>(state.pixels.scanLine(height - 1 - y));  // its first row is the lowest
    for (int x = 0; x < width; ++x) to[x] = qRgb(from[4 * x], from[4 * x + 1], from[4 * x + 2]);
  }
  return state.pixels;
}

void Surface::drawRect(QPainter& painter) {
  bool direct = false;
  {
    const ContextBack back;
    const Gles* gles = Gles::shared();
    if (!gles) return;
    direct = gles->sharesWithWindow() && painter.paintEngine()->type() == QPaintEngine::OpenGL2;
    if (!state_->rendered) display();
    if (!direct) painter.drawImage(bounds(), pixels());
    if (direct && painter.opacity() < 1) keepPicture();
  }
  if (direct) drawInWindow(painter);
}

namespace {

// Shows a kept picture in the window's context. Its alpha means nothing: the canvas is opaque.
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
  void show(unsigned texture, const QMatrix4x4& place, double opacity) {
    static const float corners[] = {0, 0, 1, 0, 0, 1, 1, 1};
    program_.bind();
    program_.setUniformValue("place", place);
    program_.setUniformValue("opacity", float(opacity));
    program_.setUniformValue("picture", 0);
    program_.enableAttributeArray(0);
    program_.setAttributeArray(0, corners, 2);
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, texture);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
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

void Surface::drawInWindow(QPainter& painter) {
  const QRectF b = bounds();
  const QTransform place = painter.transform();
  // Whole pixels, but for the error of the way there and back. One more would wipe out what lies over the canvas.
  const QRect clip = place.mapRect(painter.clipBoundingRect()).toRect();
  const QSize size(painter.device()->width(), painter.device()->height());
  const double opacity = painter.opacity(), pixel = 1 / contentScaleFactor();
  const QTransform fromPixels = QTransform::fromScale(pixel, pixel) * QTransform::fromTranslate(b.x(), b.y()) * place;
  if (opacity == 1) aimAt(std::sqrt(std::abs(fromPixels.determinant())));

  painter.beginNativePainting();
  const bool drawn = opacity == 1 && draw({size, fromPixels, clip});
  if (!drawn && state_->texture) {
    // The texture's first row is the lowest.
    const QTransform unit(b.width(), 0, 0, -b.height(), b.left(), b.bottom());
    const QTransform view(2. / size.width(), 0, 0, -2. / size.height(), -1, 1);
    glEnable(GL_SCISSOR_TEST);
    glScissor(clip.x(), size.height() - clip.y() - clip.height(), clip.width(), clip.height());
    Shower::ofCurrentContext().show(state_->texture, QMatrix4x4(unit * place * view), opacity);
  }
  glDisable(GL_SCISSOR_TEST);  // the painter doesn't expect it
  painter.endNativePainting();
  if (drawn) state_->freeFramebuffer();
  if (!drawn && !state_->texture) painter.fillRect(b, ground());
}
