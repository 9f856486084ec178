#include "ui/gallery/page_image.h"

#include "document/current_paper.h"
#include "services/app.h"

namespace {
Image page(QSizeF size, bool plus) {
  return drawImage(size, app().device.scale, [&](QPainter& painter) {
    const auto color = CurrentPaper::getDefaultPaperColor();
    const QRectF whole({}, size);
    painter.fillRect(whole, QColor::fromRgbF(color[0], color[1], color[2]));
    if (const QImage paper(app().bundle.path("papers/" + CurrentPaper::defaultPaperName())); !paper.isNull()) {
      painter.setCompositionMode(QPainter::CompositionMode_Multiply);
      painter.save();
      painter.scale(0.5, 0.5);
      painter.fillRect(QRectF({}, size * 2), QBrush(paper));
      painter.restore();
      painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
    }
    const QColor ink = color[0] + color[1] + color[2] > 1.2 ? app().bundle.color("ink") : QColor(Qt::white);
    if (plus)
      imageNamed("ql20.plus").tinted(ink).draw(painter, QRectF(whole.center() - QPointF(20, 20), QSizeF(40, 40)));
  });
}
}  // namespace

Image newDrawingTile() { return page({307, 230}, true); }
Image newDrawingPage() { return page(app().device.screen, false); }
