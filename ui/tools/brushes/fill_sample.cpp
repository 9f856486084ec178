#include "ui/tools/brushes/fill_sample.h"

#include "kit/paint/image.h"
#include "ui/canvas/import/picture.h"

QImage fillSampleImage(QSize pixels, double scale, const FillSettings& fill, const QColor& color) {
  QBrush paint(color);
  // A grain's picture has the name of its descriptor.
  const Image grain = imageNamed(fill.grains.value(0).section(':', 0, 0).replace(".xml", ".png"));
  if (!grain.isNull()) {
    const double size = fill.calibratedScale() * scale / grain.scale;
    paint = QBrush(maskFilledWithColor(grain.pixels, color));
    paint.setTransform(
        QTransform().rotateRadians(-fill.rotation).scale(size, size));  // the engine turns against the clock
  }
  return drawImage(pixels, 1,
                   [&](QPainter& painter) {
                     painter.setRenderHint(QPainter::SmoothPixmapTransform);
                     painter.setOpacity(fill.opacity);
                     painter.fillRect(QRect({}, pixels), paint);
                   })
      .pixels;
}
