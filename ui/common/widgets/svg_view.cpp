#include "ui/common/widgets/svg_view.h"

#include <QFile>
#include <QRegularExpression>

#include "services/app.h"

namespace {

SvgPaths loadSvg(const QString& fileName) {
  QFile file(app().bundle.path(fileName));
  return parseSvg(file.exists() && file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray(), fileName);
}

Image loadBitmap(QString name) {
  static const QRegularExpression mirrorMark(R"(~sym(?=(\.[^./]*)?$))");
  const bool isMirrored = name.contains(mirrorMark);
  Image image = imageNamedNoCache(name.remove(mirrorMark).replace("%02d", "00"));
  if (isMirrored) image.pixels.mirror(true, false);
  return image;
}

}  // namespace

UISVGView::UISVGView(const Image& image) : View(QRectF({}, image.size())), image_(image) {}

UISVGView::UISVGView(const QString& fileName, const QColor& color) : fileName_(fileName), currentColor_(color) {
  if (fileName.endsWith(".svg")) {
    svg_ = loadSvg(fileName);
    viewBox_ = svg_->bounds().adjusted(0, 0, 1, 1);  // room for the shadow
    setFrame(viewBox_);
  } else {
    setImage(loadBitmap(fileName));
    setFrame({{}, image_.size()});
  }
}

Image UISVGView::imageFromSVGFile(const QString& fileName, QSizeF size) {
  const SvgPaths svg = loadSvg(fileName);
  const QRectF box = svg.bounds();
  if (box.isEmpty()) return {};
  const QSizeF output =
      box.width() > box.height() ? box.size() * size.width() / box.width() : box.size() * size.height() / box.height();
  return drawImage(output, 1, [&](QPainter& painter) { svg.draw(painter, box, {{}, output}); });
}

void UISVGView::setImage(const Image& image) {
  image_ = image;
  if (currentColor_.isValid() && !image.isNull()) {
    image_.pixels = maskOf(image.pixels);
    image_ = image_.tinted(currentColor_);
  }
  setNeedsDisplay();
}

void UISVGView::drawRect(QPainter& painter) {
  if (svg_)
    svg_->draw(painter, viewBox_, bounds(), currentColor_);
  else
    image_.draw(painter, bounds());
}
