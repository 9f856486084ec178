#include "ui/tools/brushes/fill_sample.h"

#include "ui/canvas/import/picture.h"
#include "ui/tools/brushes/preset_tip.h"

namespace {
QBrush paintOf(const FillSettings& fill, double scale, const QColor& color) {
  const QString grain = fill.grains.value(0).section(':', 0, 0);
  const auto descriptor = attributesOfElement("patterns/" + grain, u"Image");
  if (!descriptor) return color;
  const QuilloraPatternPreviewXMLParserDelegate pattern(*descriptor);
  if (pattern.image.isNull()) return color;
  const QImage& picture = pattern.image.pixels;
  const double size = fill.calibratedScale() * scale / pattern.image.scale * pattern.size.width() / picture.width();
  QBrush paint(maskFilledWithColor(picture, color));
  paint.setTransform(
      QTransform().rotateRadians(-fill.rotation).scale(size, size));  // the engine turns against the clock
  return paint;
}
}  // namespace

QImage fillSampleImage(QSize pixels, double scale, const FillSettings& fill, const QColor& color) {
  return drawImage(pixels, 1,
                   [&](QPainter& painter) {
                     painter.setRenderHint(QPainter::SmoothPixmapTransform);
                     painter.setOpacity(fill.opacity);
                     painter.fillRect(QRect({}, pixels), paintOf(fill, scale, color));
                   })
      .pixels;
}
