#include "ui/common/helpers/path_drawing.h"

#include <QPainterPathStroker>
#include <QRandomGenerator>

namespace {

constexpr int kNoiseSide = 128;  // points
constexpr double kNoiseOpacity = 0.05;

QPen penOf(const PathStyle& style, const QColor& color) {
  QPen pen(color, style.lineWidth, Qt::SolidLine, style.lineCap, style.lineJoin);
  pen.setMiterLimit(style.miterLimit);
  if (style.dashes.isEmpty() || style.lineWidth <= 0) return pen;
  // A pen counts in its own width, and wants a gap after every dash.
  QList<double> pattern = style.dashes.size() % 2 ? style.dashes + style.dashes : style.dashes;
  for (double& length : pattern) length /= style.lineWidth;
  pen.setDashPattern(pattern);
  pen.setDashOffset(style.dashPhase / style.lineWidth);
  return pen;
}

QImage noise() {
  QRandomGenerator random = QRandomGenerator::securelySeeded();  // its own: strokes replay from the shared ones
  QImage dots(kNoiseSide, kNoiseSide, QImage::Format_Grayscale8);
  std::generate_n(dots.bits(), dots.sizeInBytes(), [&] { return uchar(random.bounded(256)); });
  return dots;
}

}  // namespace

void drawInSavedGraphicsState(QPainter& painter, const std::function<void()>& draw) {
  if (!painter.isActive()) return qWarning("No context to draw into");
  if (!draw) return;
  painter.save();
  draw();
  painter.restore();
}

QPointF pathCenter(const Path& path) { return path.bounds().center(); }

QRectF pathBoundsWithLineWidth(const Path& path) {
  const double half = path.style.lineWidth / 2;
  return path.bounds().adjusted(-half, -half, half, half);
}

void copyPathDash(const Path& from, Path& to) {
  to.style.dashes = from.style.dashes;
  to.style.dashPhase = from.style.dashPhase;
}

void copyPathProperties(const Path& from, Path& to) { to.style = from.style; }

void addDashes(Path& path, const QList<double>& pattern) {
  if (pattern.isEmpty()) return;
  path.style.dashes = pattern;
  path.style.dashPhase = 0;
}

void applyPathPropertiesToContext(QPainter& painter, const Path& path) {
  painter.setPen(penOf(path.style, painter.pen().color()));
}

void stroke(QPainter& painter, const Path& path, double width, const QColor& color) {
  PathStyle style = path.style;
  if (width > 0) style.lineWidth = width;
  drawInSavedGraphicsState(painter, [&] {
    painter.strokePath(path.painterPath(), penOf(style, color.isValid() ? color : painter.pen().color()));
  });
}

void strokeInside(QPainter& painter, const Path& path, double width, const QColor& color) {
  drawInSavedGraphicsState(painter, [&] {
    clipToPath(painter, path);
    stroke(painter, path, 2 * width, color);
  });
}

void fill(QPainter& painter, const Path& path, const QColor& color, QPainter::CompositionMode mode) {
  drawInSavedGraphicsState(painter, [&] {
    painter.setCompositionMode(mode);
    painter.fillPath(path.painterPath(), color.isValid() ? color : painter.brush().color());
  });
}

void fillWithNoise(QPainter& painter, const Path& path, const QColor& color) {
  drawInSavedGraphicsState(painter, [&] {
    fill(painter, path, color);
    painter.setCompositionMode(QPainter::CompositionMode_Screen);
    painter.setOpacity(painter.opacity() * kNoiseOpacity);
    painter.fillPath(path.painterPath(), noisePatternColor());
  });
}

void clipToPath(QPainter& painter, const Path& path) { painter.setClipPath(path.painterPath(), Qt::IntersectClip); }

void clipToStroke(QPainter& painter, const Path& path, double width) {
  const QPainterPathStroker stroker(penOf({.lineWidth = width, .miterLimit = 4}, Qt::black));
  painter.setClipPath(stroker.createStroke(path.painterPath()), Qt::IntersectClip);
}

QBrush noisePatternColor() {
  static const QImage dots = noise();
  return dots;
}
