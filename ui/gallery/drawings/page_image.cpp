#include "ui/gallery/drawings/page_image.h"

#include <algorithm>
#include <map>

#include "document/drawing/current_paper.h"
#include "services/app.h"
#include "services/logical_screen.h"
#include "ui/common/color_components.h"

namespace {
constexpr double kTileShare = 0.3;      // of the screen: the size that the tile is seen at
constexpr double kTexturePoints = 0.5;  // on the canvas, for a pixel of a paper's picture
constexpr float kSameColor = 0.00001f;

// Some papers are known by the names of older pictures.
QImage textureOf(const QString& paper) {
  static const std::map<QString, QString> pictures{
      {"Paper 11 smooth.png", "finegrain.paper.png"}, {"Paper 11 smooth.paper.png", "finegrain.paper.png"},
      {"paper.fat.png", "watercolor2.paper.png"},     {"paper.fat.paper.png", "watercolor2.paper.png"},
      {"canvas01.512.png", "canvas.paper.png"},       {"canvas01.512.paper.png", "canvas.paper.png"}};
  const auto known = pictures.find(paper);
  const QString file = known == pictures.end() ? paper : known->second;
  return file.isEmpty() ? QImage() : QImage(app().bundle.path("papers/" + file));
}

// A picture of the default paper, and what it was drawn from.
class Page {
 public:
  // `size`: of the drawing in points; the picture has `share` of it.
  const Image& image(QSizeF size, double share) {
    const QString paper = CurrentPaper::defaultPaperName();
    const auto color = CurrentPaper::getDefaultPaperColor();
    const bool sameColor =
        std::ranges::equal(color, color_, [](float a, float b) { return std::abs(a - b) < kSameColor; });
    if (!image_.isNull() && paper == paper_ && sameColor && size.toSize() == size_) return image_;
    paper_ = paper;
    color_ = color;
    size_ = size.toSize();
    const QSizeF shown = (size * share).toSize();
    return image_ = drawImage(shown, app().device.scale, [&](QPainter& painter) { draw(painter, shown, share); });
  }

 private:
  void draw(QPainter& painter, QSizeF size, double share) const {
    const QRectF whole({}, size);
    painter.fillRect(whole, opaqueColor(color_));
    const QImage texture = textureOf(paper_);
    if (texture.isNull()) return;
    // Scaled beforehand: a brush that does it would skip the thin lines of ruled papers.
    const double scale = app().device.scale;
    const QSize pixels = (texture.size() * (kTexturePoints * share * scale)).expandedTo({1, 1});
    QBrush tiles(texture.scaled(pixels, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
    tiles.setTransform(QTransform::fromTranslate(0, size.height()).scale(1 / scale, 1 / scale));  // from the lower left
    painter.setCompositionMode(QPainter::CompositionMode_Multiply);
    painter.fillRect(whole, tiles);
  }

  QString paper_;
  std::array<float, 4> color_{};
  QSize size_;
  Image image_;
};

struct Pages {
  Page tile, sheet;
};

// A tablet's page lies. A phone's is its screen, whatever size was wanted.
QSizeF pageOfDevice(QSizeF wanted) {
  if (app().device.isPhone()) return app().device.screen.shrunkBy(app().device.safeArea);
  return wanted.width() < wanted.height() ? wanted.transposed() : wanted;
}
}  // namespace

QColor inkOnNewPage() {
  const auto paper = CurrentPaper::getDefaultPaperColor();
  const bool light = (paper[0] + paper[1] + paper[2]) / 3 > 0.4;
  return light ? app().bundle.color("ink") : QColor(Qt::white);
}

Image plusImage() { return app().shared<Pages>().tile.image(pageOfDevice(sceneOf(app().device)), kTileShare); }

Image newImage() {
  return app().shared<Pages>().sheet.image(pageOfDevice(CurrentPaper::defaultPaperSize() / app().device.scale), 1);
}
