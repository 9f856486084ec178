#include "screens/gallery/drawings/page_image.h"

#include <algorithm>
#include <map>

#include "document/drawing/current_paper.h"
#include "services/app.h"
#include "services/logical_screen.h"
#include "ui/common/color_components.h"

namespace {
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
  const Image& image(QSizeF size) {  // of the drawing in points
    const QString paper = CurrentPaper::defaultPaperName();
    const auto color = CurrentPaper::getDefaultPaperColor();
    const bool sameColor =
        std::ranges::equal(color, color_, [](float a, float b) { return std::abs(a - b) < kSameColor; });
    if (!image_.isNull() && paper == paper_ && sameColor && size.toSize() == size_) return image_;
    paper_ = paper;
    color_ = color;
    size_ = size.toSize();
    return image_ = drawImage(size_, app().device.scale, [&](QPainter& painter) { draw(painter, size_); });
  }

 private:
  void draw(QPainter& painter, QSizeF size) const {
    const QRectF whole({}, size);
    painter.fillRect(whole, opaqueColor(color_));
    const QImage texture = textureOf(paper_);
    if (texture.isNull()) return;
    // Scaled beforehand: a brush that does it would skip the thin lines of ruled papers.
    const double scale = app().device.scale;
    const QSize pixels = (texture.size() * (kTexturePoints * scale)).expandedTo({1, 1});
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

// A tablet's page lies. A phone's is its screen, whatever size was wanted.
QSizeF pageOfDevice(QSizeF wanted) {
  if (app().device.isPhone()) return app().device.screen.shrunkBy(app().device.safeArea);
  return wanted.width() < wanted.height() ? wanted.transposed() : wanted;
}
}  // namespace

Image plusImage() {
  return drawImage(pageOfDevice(sceneOf(app().device)), 0.25, [](QPainter&) {});
}

Image newImage() {
  return app().shared<Page>().image(pageOfDevice(CurrentPaper::defaultPaperSize() / app().device.scale));
}
