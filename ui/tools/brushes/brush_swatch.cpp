#include "ui/tools/brushes/brush_swatch.h"

#include <QPainterPath>

#include "ui/common/look.h"

void QuilloraPreviewView::show(const QColor& color, double opacity, double diameter) {
  color_ = color;
  opacity_ = opacity;
  diameter_ = diameter;
  showPattern({});
}

void QuilloraPreviewView::showPattern(const Image& pattern) {
  pattern_ = pattern;
  setNeedsDisplay();
}

void QuilloraPreviewView::drawRect(QPainter& painter) {
  constexpr double kCorner = 10;
  QPainterPath well, disc;
  well.addRoundedRect(bounds(), kCorner, kCorner);
  const double radius = std::max(diameter_, 1.0) / 2;
  disc.addEllipse(bounds().center(), radius, radius);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.fillPath(well, colorNamed("well"));
  if (!pattern_.isNull()) {
    QBrush pattern(pattern_.pixels);
    pattern.setTransform(QTransform::fromScale(1 / pattern_.scale, 1 / pattern_.scale));
    return painter.fillPath(well, pattern);
  }
  painter.setOpacity(opacity_);
  painter.fillPath(disc.intersected(well), color_);
  if (diameter_ <= width()) return;
  painter.setOpacity(1);  // the rim tells that it still grows
  painter.strokePath(disc, QPen(color_, 1));
}
