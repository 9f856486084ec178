#include "kit/paint/image.h"

#include <QFile>
#include <QHash>
#include <QSvgRenderer>
#include <cmath>

#include "kit/paint/icon_scale.h"
#include "services/app.h"

namespace {

constexpr const char* paintInFile = "#f04";  // every place that takes the current colour in a tool's picture
constexpr double kPictureScale = 2;          // pixels a point of pictures whose name tells no other

struct Icon {
  QString file, tint;  // "ink", "accent", "paint", "never"
};

// The icon table and what was loaded with it.
struct Pictures {
  QHash<QString, Icon> icons;
  QHash<QString, Image> loaded;

  Pictures() {
    QFile table(app().bundle.path("icons/icons.tsv"));
    if (!table.open(QIODevice::ReadOnly)) return;
    table.readLine();  // heading
    while (!table.atEnd()) {
      QStringList row = QString::fromUtf8(table.readLine()).trimmed().split('\t');
      if (row.size() == 3) icons.insert(row[0], {row[1], row[2]});
    }
  }
};

Image renderIcon(const QString& path, QSizeF size, const QColor& paint = {}) {
  QFile file(path);
  if (!file.open(QIODevice::ReadOnly)) return {};
  QByteArray drawing = file.readAll();
  if (paint.isValid()) drawing.replace(paintInFile, paint.name().toLatin1());
  QSvgRenderer renderer(drawing);
  if (!renderer.isValid()) return {};
  if (size.isEmpty()) size = renderer.defaultSize();
  return drawImage(size, std::max(app().device.scale, app().shared<IconScale>().pixelsAPoint),
                   [&](QPainter& painter) { renderer.render(&painter, QRectF(QPointF(), size)); });
}

// "cover.png" may lie there as "cover@2x.png". The nearest scale above the device's is best, else the largest.
Image loadPicture(const QString& name) {
  qsizetype dot = name.lastIndexOf('.');
  int wanted = int(std::ceil(app().device.scale));
  for (int scale : {wanted, 3, 2, 1}) {
    QString path = app().bundle.path(name.left(dot) + QString("@%1x").arg(scale) + name.mid(dot));
    if (!path.isEmpty()) return Image(QImage(path), scale);
  }
  QString path = app().bundle.path(name);
  return path.isEmpty() ? Image() : Image(QImage(path), kPictureScale);
}

}  // namespace

Image Image::asTemplate() const {
  Image image = *this;
  image.isTemplate = true;
  return image;
}

Image Image::tinted(const QColor& color) const {
  Image image = *this;
  image.isTemplate = false;
  if (isNull()) return image;
  image.pixels = pixels.convertToFormat(QImage::Format_ARGB32_Premultiplied);
  QPainter painter(&image.pixels);
  painter.setCompositionMode(QPainter::CompositionMode_SourceIn);
  painter.fillRect(image.pixels.rect(), color);
  return image;
}

QImage Image::upright() const {
  return orientation % 4 ? pixels.transformed(QTransform().rotate(90 * (orientation % 4))) : pixels;
}

void Image::draw(QPainter& painter, const QRectF& into) const {
  if (isNull() || into.isEmpty()) return;
  QImage shown = upright();
  // Drawn much smaller, single pixels would be picked out: average them first.
  QTransform device = painter.deviceTransform();
  QSizeF pixelsOnDevice(into.width() * std::hypot(device.m11(), device.m12()),
                        into.height() * std::hypot(device.m21(), device.m22()));
  if (pixelsOnDevice.width() < shown.width() * 0.75 || pixelsOnDevice.height() < shown.height() * 0.75)
    shown = shown
                .convertToFormat(QImage::Format_ARGB32_Premultiplied)  // a palette would be kept, and dithered
                .scaled(pixelsOnDevice.toSize().expandedTo({1, 1}), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
  painter.save();
  painter.setRenderHint(QPainter::SmoothPixmapTransform);
  painter.drawImage(into, shown);
  painter.restore();
}

Image imageNamedNoCache(const QString& name, QSizeF size) {
  if (name.isEmpty()) return {};
  QString bare = name.endsWith(".png") || name.endsWith(".svg") ? name.chopped(4) : name;
  Icon icon = app().shared<Pictures>().icons.value(bare, {bare + ".svg", "ink"});
  if (QString path = app().bundle.path(icon.file); !path.isEmpty()) {
    Image image = renderIcon(path, size);
    if (icon.tint == "accent") return image.tinted(app().bundle.color("accent"));
    return icon.tint == "ink" ? image.asTemplate() : image;
  }
  for (const QString& file : {name, name + ".png", name + ".jpg"})
    if (file.contains('.'))
      if (Image image = loadPicture(file); !image.isNull()) return image;
  qWarning("There is no picture named \"%s\"", qPrintable(name));
  return {};
}

Image imageNamed(const QString& name, QSizeF size) {
  auto& loaded = app().shared<Pictures>().loaded;
  QString key = QString("%1 %2 %3").arg(name).arg(size.width()).arg(size.height());
  if (!loaded.contains(key)) {
    Image image = imageNamedNoCache(name, size);
    loaded.insert(key, image);
  }
  return loaded.value(key);
}

Image imageNamedInColor(const QString& name, const QColor& paint, QSizeF size) {
  Icon icon = app().shared<Pictures>().icons.value(name, {name + ".svg", "paint"});
  return renderIcon(app().bundle.path(icon.file), size, paint);
}

Image drawImage(QSizeF size, double scale, const std::function<void(QPainter&)>& draw) {
  QSize pixels(int(std::ceil(size.width() * scale)), int(std::ceil(size.height() * scale)));
  if (pixels.isEmpty()) return {};
  QImage image(pixels, QImage::Format_ARGB32_Premultiplied);
  image.fill(Qt::transparent);
  QPainter painter(&image);
  painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform | QPainter::TextAntialiasing);
  painter.scale(scale, scale);
  draw(painter);
  return Image(image, scale);
}
