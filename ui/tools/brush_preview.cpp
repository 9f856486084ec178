#include "ui/tools/brush_preview.h"

#include <cmath>

#include "services/app.h"
#include "ui/common/look.h"

namespace {
// How a family of brushes leaves its paint.
struct Material {
  double soft = 0;    // the edge fades over this part of the radius
  double rim = 0;     // paint gathers at the edge
  double clouds = 0;  // and lies unevenly
  bool erases = false;
};
Material materialOf(const QString& family) {
  if (family == "watercolor") return {.soft = 0.12, .rim = 0.35, .clouds = 0.5};
  if (family == "airbrush" || family == "smudge") return {.soft = 0.9};
  if (family == "marker" || family == "paint") return {.clouds = 0.15};
  return {.erases = family == "eraser"};
}

// Pictures that repeat in both directions, read when the first stroke needs them.
struct Greys {
  const char* file;
  QImage picture;
  double at(double x, double y) {
    if (picture.isNull()) picture = QImage(app().bundle.path(file)).convertToFormat(QImage::Format_Grayscale8);
    if (picture.isNull()) return 1;
    return picture.constScanLine(int(y) % picture.height())[int(x) % picture.width()] / 255.0;
  }
};
struct Ground {
  Greys tooth{"papers/finegrain.grey.png", {}}, clouds{"cloud.noise.png", {}};
};

// What a stroke keeps on rough paper, as the brushes do it: the tool touches the peaks first, its rim only those.
double keptOnPaper(double peak, double depth, double texture, double contrast) {
  constexpr double kSoft = 0.25;
  const double strength = std::clamp((1 - depth) * 1.85 + 0.17, 0.0, 1.0);
  const double reach = (1 - 0.7 * texture) * (0.4 + 0.6 * strength) * (1 + 2 * kSoft) - kSoft;
  const double cover = std::clamp((reach - (1 - peak) + kSoft) / (2 * kSoft), 0.0, 1.0);
  return std::clamp((cover - 0.25) * (1 + 3 * contrast) + 0.25, 0.0, 1.0);
}
}  // namespace

// An S that starts light, is pressed in its middle and lifts off.
void QuilloraPopupSettingsPreviewView::drawRect(QPainter& painter) {
  constexpr double kPaperPixels = 1.6;  // in a pixel of the stroke
  const double scale = app().device.scale, pixel = 1 / scale;
  const QRectF way = bounds().adjusted(26, 16, -26, -16);
  const double widest = std::clamp(size_, 1.0, way.height() * 0.55), swing = (way.height() - widest) / 2;
  const Material material = materialOf(family_);
  const QColor color = material.erases ? QColor(Qt::black) : visibleOnPanel(color_);
  auto pixelWith = [&](double paint) {
    const int alpha = int(255 * (material.erases ? 0.35 * (1 - paint) : paint));
    return qPremultiply(qRgba(color.red(), color.green(), color.blue(), alpha));
  };
  auto& [tooth, clouds] = app().shared<Ground>();

  QImage picture((bounds().size() * scale).toSize(), QImage::Format_ARGB32_Premultiplied);
  picture.fill(pixelWith(0));
  for (int column = 0; column < picture.width(); ++column) {
    const double along = ((column + 0.5) * pixel - way.x()) / way.width(), t = std::clamp(along, 0.0, 1.0);
    const double beyond = (along - t) * way.width();  // the stroke's end
    const double middle = way.center().y() - std::sin(2 * M_PI * t) * swing;
    const double slant = std::hypot(1, std::cos(2 * M_PI * t) * swing * 2 * M_PI / way.width());
    const double radius = widest / 2 * (0.35 + 0.65 * std::sin(M_PI * std::min(1.0, t * 1.15 + 0.05)));
    const double edge = std::max(pixel, radius * material.soft), reach = (radius + pixel) * slant;
    const int end = std::min(picture.height(), int((middle + reach) * scale) + 1);
    for (int row = std::max(0, int((middle - reach) * scale)); row < end; ++row) {
      const double away = std::hypot(beyond, ((row + 0.5) * pixel - middle) / slant);
      double paint = std::clamp((radius + 0.5 * pixel - away) / edge, 0.0, 1.0);
      if (paint <= 0) continue;
      const double depth = std::min(away / radius, 1.0);
      if (material.rim > 0) paint *= 1 - material.rim * (1 - std::pow(depth, 6));
      if (material.clouds > 0) paint *= 1 - material.clouds * clouds.at(column, row);
      if (texture_ > 0)
        paint *= keptOnPaper(tooth.at(column * kPaperPixels, row * kPaperPixels), depth, texture_, contrast_);
      reinterpret_cast<QRgb*>(picture.scanLine(row))[column] = pixelWith(paint * (opacity_ * 0.99 + 0.01));
    }
  }
  painter.drawImage(bounds(), picture);
}
