#include "ui/tools/decals/font_button.h"

#include <QFontMetricsF>

#include "ui/common/look.h"

namespace {
constexpr double kListSize = 25, kListMargin = 10;
constexpr double kBoxSize = 40, kBoxMargin = 20;
constexpr float kTint = 0.25f, kPressed = 0.5f;
}  // namespace

QuilloraFontButton::QuilloraFontButton(QRectF frame, const FontEntry& entry, Style style)
    : Control(frame), entry_(entry), style_(style) {
  setName(entry.fontTitle);
}

void QuilloraFontButton::setColor(const QColor& color) {
  color_ = color;
  setNeedsDisplay();
}

void QuilloraFontButton::drawRect(QPainter& painter) {
  const bool inList = style_ == InList;
  if (selected() || highlighted()) {
    QColor tint = colorNamed("accent");
    tint.setAlphaF(kTint);
    painter.fillRect(bounds(), inList ? tint : colorNamed("well"));
  }
  const double margin = inList ? kListMargin : kBoxMargin, inset = inList ? 0 : margin;
  painter.fillRect(QRectF(inset, height() - 1, width() - 2 * inset, 1), Qt::black);

  const QString title = entry_.fontTitle;
  QFont face = font(entry_.fontName, inList ? kListSize : kBoxSize);
  const double room = width() - 2 * margin;
  if (const double wide = QFontMetricsF(face).horizontalAdvance(title); wide > room)
    face.setPixelSize(int(face.pixelSize() * room / wide));
  const QFontMetricsF metrics(face);
  QColor ink = color_;
  if (inList && highlighted()) ink.setAlphaF(kPressed);
  painter.setFont(face);
  painter.setPen(ink);
  painter.drawText(QPointF(margin, (height() + metrics.ascent() - metrics.descent()) / 2), title);
}
