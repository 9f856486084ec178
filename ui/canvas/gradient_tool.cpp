#include "ui/canvas/gradient_tool.h"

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

// A full sheet at the start that breaks up into dots and is gone at the end. The dots' grid is turned along the way.
void drawHalftone(QImage& image, const QColor& color, QPointF start, QPointF end, double dotWidth) {
  constexpr int kSteps = 1024;  // of a dot's width
  static const auto wave = [] {
    std::array<float, kSteps> wave;
    for (int i = 0; i < kSteps; ++i) wave[i] = float(std::cos(2 * M_PI * i / kSteps) / 4);
    return wave;
  }();
  std::array<QRgb, 256> paint;  // by cover; bytes in the image's order
  for (int i = 0; i < 256; ++i) {
    const QRgb c = qPremultiply(withAlpha(color, color.alphaF() * (255 - i) / 255).rgba());
    paint[i] = qRgba(qBlue(c), qGreen(c), qRed(c), qAlpha(c));
  }
  const QPointF way = end - start, middle = (start + end) / 2;
  const float length = float(std::max(std::hypot(way.x(), way.y()), 1.0));
  const float alongX = float(way.x()) / length, alongY = float(way.y()) / length;
  const float scale = kSteps / float(std::max(dotWidth, 1.0));
  const float rim = float(std::clamp(dotWidth * 0.15, 1.0, 8.0));  // how sharp a dot's edge is
  for (int row = 0; row < image.height(); ++row) {
    auto* pixel = reinterpret_cast<QRgb*>(image.scanLine(image.height() - 1 - row));
    const float y = row + 0.5f - float(middle.y());
    for (int column = 0; column < image.width(); ++column) {
      const float x = column + 0.5f - float(middle.x());
      const float u = x * alongX + y * alongY, v = y * alongX - x * alongY;
      const float light = std::clamp(u / length + 0.5f, 0.0f, 1.0f);
      const float dots =
          wave[int(std::floor(u * scale)) & (kSteps - 1)] + wave[int(std::floor(v * scale)) & (kSteps - 1)];
      *pixel++ = paint[int(std::clamp((light + dots - 0.5f) * rim + light, 0.0f, 1.0f) * 255)];
    }
  }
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
  showIfChanged();
  Engine_ApplyStrokeToMainLayer();
  begun_ = false;
}

void GradientTool::cancel() {
  if (std::exchange(begun_, false)) Engine_CancelStroke();
  changed_ = false;
}

void GradientTool::showIfChanged() {
  if (!std::exchange(changed_, false)) return;
  const QRectF frame = view_.quilloraFrame();
  const QSize size = view_.documentSize().toSize();
  if (frame.isEmpty() || size.isEmpty()) return;
  auto inDocument = [&](QPointF p) {
    return QPointF((p.x() - frame.x()) * size.width() / frame.width(),
                   (p.y() - frame.y()) * size.height() / frame.height());
  };
  const auto& bridge = QuilloraEngineWrapper::sharedInstance();
  const double dotWidth = (view_.filling.scale * 28 + 4) * view_.contentScaleFactor();
  Engine_SetRenderLayerWithRawData(makeBytes(gradientPixels(view_.gradient, view_.filling.opacity, inDocument(start_),
                                                            inDocument(current_), size, dotWidth)),
                                   bridge.isLayerAlphaLockedAtIndex(bridge.currentLayerIndex()), {}, 0, 0);
}
