#include "ui/gallery/page_image.h"

#include <algorithm>
#include <map>

#include "document/current_paper.h"
#include "services/app.h"
#include "ui/common/color_components.h"

namespace {
const QSizeF kTile(307, 230);

// Some papers are known by the names of older pictures.
QString textureOf(const QString& paper) {
  static const std::map<QString, QString> pictures{{"Paper 11 smooth", "finegrain.paper.png"},
                                                   {"paper.fat", "watercolor2.paper.png"},
                                                   {"canvas01.512", "canvas.paper.png"}};
  const auto known = pictures.find(QString(paper).remove(".paper").remove(".png"));
  return app().bundle.path("papers/" + (known == pictures.end() ? paper : known->second));
}

// A picture, and what it was drawn from.
struct Page {
  QString paper;
  std::array<float, 4> color{-1, -1, -1, -1};
  QSizeF size;
  Image image;

  const Image& drawn(QSizeF newSize) {
    const QString name = CurrentPaper::defaultPaperName();
    const auto newColor = CurrentPaper::getDefaultPaperColor();
    const bool sameColor = std::equal(color.begin(), color.end(), newColor.begin(),
                                      [](float a, float b) { return std::abs(a - b) < 0.00001; });
    if (name != paper || !sameColor || newSize != size) {
      paper = name, color = newColor, size = newSize;
      image = drawImage(size, app().device.scale, [&](QPainter& painter) { draw(painter); });
    }
    return image;
  }

  void draw(QPainter& painter) const {
    const QRectF whole({}, size);
    painter.fillRect(whole, opaqueColor(color));
    if (const QImage texture(paper.isEmpty() ? QString() : textureOf(paper)); !texture.isNull()) {
      QBrush tiles(texture);
      tiles.setTransform(QTransform::fromTranslate(0, size.height()).scale(0.5, 0.5));  // from the lower left corner
      painter.setCompositionMode(QPainter::CompositionMode_Multiply);
      painter.fillRect(whole, tiles);
      painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
    }
  }
};

struct Pages {
  Page tile, sheet;
};
}  // namespace

QColor inkOnNewPage() {
  const auto paper = CurrentPaper::getDefaultPaperColor();
  return paper[0] + paper[1] + paper[2] > 1.2 ? app().bundle.color("ink") : QColor(Qt::white);
}

Image plusImage() { return app().shared<Pages>().tile.drawn(kTile); }

Image newImage() {
  const QSizeF size = CurrentPaper::defaultPaperSize() / app().device.scale;
  return app().shared<Pages>().sheet.drawn(size.width() < size.height() ? size.transposed() : size);
}
