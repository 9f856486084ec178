#include "ui/canvas/fill/gradient_tool.h"

#include <GLES2/gl2.h>

#include <QImage>
#include <QLinearGradient>
#include <QPainter>
#include <QRadialGradient>
#include <algorithm>
#include <array>
#include <cmath>

#include "ui/canvas/engine_wrapper.h"
#include "ui/canvas/quillora_view.h"

namespace {

QColor withAlpha(QColor color, double alpha) {
  color.setAlphaF(float(std::clamp(alpha, 0.0, 1.0)));
  return color;
}

// Turns light into dots: none where it is dark, closed where it is bright. Their grid is turned along the way.
class DotScreen {
 public:
  DotScreen(QPointF middle, QPointF way, double dotWidth)
      : x_(float(middle.x())),
        y_(float(middle.y())),
        scale_(kSteps / float(std::max(dotWidth, 1.0))),
        rim_(float(std::clamp(dotWidth * 0.15, 1.0, 8.0))) {
    const double length = std::max(std::hypot(way.x(), way.y()), 1.0);
    alongX_ = float(way.x() / length), alongY_ = float(way.y() / length);
  }
  float along(float x, float y) const { return (x - x_) * alongX_ + (y - y_) * alongY_; }  // pixels from the middle
  int cover(float x, float y, float light) const {                                         // 0 to 255
    const float across = (y - y_) * alongX_ - (x - x_) * alongY_;
    return int(std::clamp((light + wave(along(x, y)) + wave(across) - 0.5f) * rim_ + light, 0.0f, 1.0f) * 255);
  }

 private:
  static constexpr int kSteps = 1024;  // of a dot's width
  float wave(float pixels) const {
    static const auto table = [] {
      std::array<float, kSteps> table;
      for (int i = 0; i < kSteps; ++i) table[i] = float(std::cos(2 * M_PI * i / kSteps) / 4);
      return table;
    }();
    return table[int(std::floor(pixels * scale_)) & (kSteps - 1)];
  }
  float x_, y_, alongX_, alongY_, scale_;
  float rim_;  // how sharp a dot's edge is
};

// A full sheet at the start that breaks up into dots and is gone at the end.
void drawHalftone(QImage& image, const QColor& color, QPointF start, QPointF end, double dotWidth) {
  std::array<QRgb, 256> paint;  // by cover; bytes in the image's order
  for (int i = 0; i < 256; ++i) {
    const QRgb c = qPremultiply(withAlpha(color, color.alphaF() * (255 - i) / 255).rgba());
    paint[i] = qRgba(qBlue(c), qGreen(c), qRed(c), qAlpha(c));
  }
  const QPointF way = end - start;
  const float length = float(std::max(std::hypot(way.x(), way.y()), 1.0));
  const DotScreen screen((start + end) / 2, way, dotWidth);
  for (int row = 0; row < image.height(); ++row) {
    auto* pixel = reinterpret_cast<QRgb*>(image.scanLine(image.height() - 1 - row));
    const float y = row + 0.5f;
    for (int column = 0; column < image.width(); ++column) {
      const float x = column + 0.5f;
      *pixel++ = paint[screen.cover(x, y, std::clamp(screen.along(x, y) / length + 0.5f, 0.0f, 1.0f))];
    }
  }
}

// A picture as grey dots, on a grid through `middle`, turned and as wide as `way`. First row at the bottom.
void halftonePixels(std::vector<std::uint8_t>& pixels, QSize size, QPointF middle, QPointF way) {
  const DotScreen screen(middle, way, std::hypot(way.x(), way.y()));
  auto* pixel = pixels.data();
  for (int row = size.height() - 1; row >= 0; --row)
    for (int column = 0; column < size.width(); ++column, pixel += 4) {
      const int alpha = pixel[3];
      if (!alpha) continue;
      const float light = (0.299f * pixel[0] + 0.587f * pixel[1] + 0.114f * pixel[2]) / alpha;
      const int grey = screen.cover(column + 0.5f, row + 0.5f, light) * alpha / 255;
      pixel[0] = pixel[1] = pixel[2] = std::uint8_t(grey);
    }
}

// Over the whole bound framebuffer. Drawn, not copied: the engine's layer may hold other numbers than bytes.
void drawPicture(const std::vector<std::uint8_t>& pixels, QSize size) {
  constexpr const char* kVertex =
      "attribute vec2 corner; varying vec2 place;"
      "void main() { place = corner; gl_Position = vec4(corner * 2.0 - 1.0, 0.0, 1.0); }";
  constexpr const char* kFragment =
      "precision highp float; varying vec2 place; uniform sampler2D picture;"
      "void main() { gl_FragColor = texture2D(picture, place); }";
  const GLuint program = glCreateProgram();
  for (const auto& [kind, text] : {std::pair{GL_VERTEX_SHADER, kVertex}, {GL_FRAGMENT_SHADER, kFragment}}) {
    const GLuint shader = glCreateShader(GLenum(kind));
    glShaderSource(shader, 1, &text, nullptr);
    glCompileShader(shader);
    glAttachShader(program, shader);
    glDeleteShader(shader);  // lives as long as the program
  }
  glBindAttribLocation(program, 0, "corner");
  glLinkProgram(program);
  glUseProgram(program);

  GLuint texture = 0;
  glGenTextures(1, &texture);
  glActiveTexture(GL_TEXTURE0);
  glBindTexture(GL_TEXTURE_2D, texture);
  for (GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
    glTexParameteri(GL_TEXTURE_2D, filter, GL_NEAREST);
  for (GLenum wrap : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T}) glTexParameteri(GL_TEXTURE_2D, wrap, GL_CLAMP_TO_EDGE);
  glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA, size.width(), size.height(), 0, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());

  constexpr GLfloat kCorners[] = {0, 0, 1, 0, 0, 1, 1, 1};
  glViewport(0, 0, size.width(), size.height());
  for (GLenum what : {GL_BLEND, GL_SCISSOR_TEST, GL_CULL_FACE}) glDisable(what);
  glBindBuffer(GL_ARRAY_BUFFER, 0);
  glVertexAttribPointer(0, 2, GL_FLOAT, GL_FALSE, 0, kCorners);
  glEnableVertexAttribArray(0);
  glDrawArrays(GL_TRIANGLE_STRIP, 0, 4);
  glDisableVertexAttribArray(0);
  glDeleteTextures(1, &texture);
  glUseProgram(0);
  glDeleteProgram(program);
}

}  // namespace

std::vector<std::uint8_t> gradientPixels(const GradientSettings& settings, double opacity, QPointF start, QPointF end,
                                         QSize size, double dotWidth) {
  std::vector<std::uint8_t> pixels(std::size_t(size.width()) * size.height() * 4);
  QImage image(pixels.data(), size.width(), size.height(), size.width() * 4, QImage::Format_RGBA8888_Premultiplied);
  const bool twoColors =
      settings.index == GradientSettings::LinearTwoColors || settings.index == GradientSettings::RadialTwoColors;
  const QColor first = withAlpha(twoColors ? settings.startColor : settings.color, opacity);
  const QColor second = twoColors ? withAlpha(settings.endColor, opacity) : withAlpha(settings.color, 0);

  QPainter painter(&image);
  painter.setCompositionMode(QPainter::CompositionMode_Source);
  painter.translate(0, size.height());
  painter.scale(1, -1);
  auto fill = [&](QGradient&& gradient) {
    gradient.setColorAt(0, first);
    gradient.setColorAt(1, second);
    painter.fillRect(QRect({}, size), gradient);
  };
  const double radius = std::max(std::hypot(end.x() - start.x(), end.y() - start.y()), 1.0);
  switch (settings.index) {
    case GradientSettings::LinearFading:
    case GradientSettings::LinearTwoColors:
      fill(QLinearGradient(end, start));
      break;  // the first colour at the finger
    case GradientSettings::RadialFading:
    case GradientSettings::RadialTwoColors:
      fill(QRadialGradient(start, radius));
      break;
    case GradientSettings::Halftone:
      painter.end();
      drawHalftone(image, first, start, end, dotWidth);
      break;
  }
  return pixels;
}

void GradientTool::begin(QPointF at) {
  start_ = at;
  begun_ = true;
  move(at);
}

void GradientTool::move(QPointF at) {
  current_ = at;
  changed_ = true;
}

void GradientTool::end(QPointF at) {
  move(at);
  drawGradient();
  Engine_ApplyStrokeToMainLayer();
  begun_ = false;
}

void GradientTool::cancel() {
  if (std::exchange(begun_, false)) Engine_CancelStroke();
  changed_ = false;
}

QPointF GradientTool::inDocument(QPointF p) const {
  const QRectF frame = view_.quilloraFrame();
  const QSizeF size = view_.documentSize();
  return {(p.x() - frame.x()) * size.width() / frame.width(), (p.y() - frame.y()) * size.height() / frame.height()};
}

void GradientTool::drawGradient() {
  if (!std::exchange(changed_, false)) return;
  const QSize size = view_.documentSize().toSize();
  if (view_.quilloraFrame().isEmpty() || size.isEmpty()) return;
  const auto& bridge = QuilloraEngineWrapper::sharedInstance();
  const double dotWidth = (view_.filling.scale * 28 + 4) * view_.contentScaleFactor();
  Engine_SetRenderLayerWithRawData(makeBytes(gradientPixels(view_.gradient, view_.filling.opacity, inDocument(start_),
                                                            inDocument(current_), size, dotWidth)),
                                   bridge.isLayerAlphaLockedAtIndex(bridge.currentLayerIndex()), {}, 0, 0);
}

void GradientTool::renderLayer(unsigned framebuffer, unsigned layer) {
  const QSize size = view_.documentSize().toSize();
  if (view_.quilloraFrame().isEmpty() || size.isEmpty()) return;
  std::vector<std::uint8_t> pixels(std::size_t(size.width()) * size.height() * 4);
  GLuint source = 0;
  glGenFramebuffers(1, &source);
  glBindFramebuffer(GL_FRAMEBUFFER, source);
  glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, layer, 0);
  glReadPixels(0, 0, size.width(), size.height(), GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
  glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
  glDeleteFramebuffers(1, &source);

  const QPointF start = inDocument(start_);
  halftonePixels(pixels, size, start, inDocument(current_) - start);
  drawPicture(pixels, size);
}
