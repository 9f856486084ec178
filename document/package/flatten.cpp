#include "document/package/flatten.h"

#include <sys/xattr.h>

#include <QBuffer>
#include <QFile>
#include <QPainter>
#include <QTransform>
#include <algorithm>

#include "document/package/package.h"
#include "services/app.h"
#include "services/blend_mode.h"

namespace {

QPainter::CompositionMode compositionMode(BlendMode blendMode) {
  switch (blendMode) {
    case BlendMode::Multiply:
      return QPainter::CompositionMode_Multiply;
    case BlendMode::Screen:
      return QPainter::CompositionMode_Screen;
    default:
      return QPainter::CompositionMode_SourceOver;
  }
}

QImage storedLayer(const QString& package, const QVariantMap& layer) {
  QString name = Files::plainName(layer.value("File").toString());
  QString path = package + '/' + name;
  QSize size = name.isEmpty() ? QSize() : pngSizeOfFile(path);
  return isPictureSizeAllowed(size.width(), size.height()) ? QImage(path) : QImage();
}

QVariantList layersOf(const QString& package) { return readPackageProperties(package).value("Layers").toList(); }

}  // namespace

QImage flattenPackage(const QString& package) {
  const QVariantList layers = layersOf(package);
  QImage base = layers.isEmpty() ? QImage() : storedLayer(package, layers[0].toMap());
  if (base.isNull()) return {};
  QImage result(base.size(), QImage::Format_ARGB32_Premultiplied);
  result.fill(Qt::transparent);
  QPainter painter(&result);
  painter.setRenderHint(QPainter::SmoothPixmapTransform);
  for (int i = 0; i < layers.size(); ++i) {
    QVariantMap layer = layers[i].toMap();
    if (layer.value("Hidden").toBool()) continue;
    QImage image = i == 0 ? base : storedLayer(package, layer);
    if (image.isNull()) continue;
    painter.setCompositionMode(i == 0 ? QPainter::CompositionMode_SourceOver
                                      : compositionMode(BlendMode(layer.value("CompositingMode").toInt())));
    painter.setOpacity(i == 0 ? 1 : layer.value("Opacity").toDouble() / 100);
    painter.drawImage(result.rect(), image);
  }
  return result;
}

QImage layerOfPackage(const QString& package, int layer) {
  const QVariantList layers = layersOf(package);
  if (layer < 0 || layer >= layers.size()) return {};
  QVariantMap info = layers[layer].toMap();
  return layer > 0 && info.value("Hidden").toBool() ? QImage() : storedLayer(package, info);
}

bool saveImage(const QImage& image, const QString& path, double shorterSide) {
  if (image.isNull()) return false;
  double scale = shorterSide / std::min(image.width(), image.height());
  QImage scaled = image.scaled(int(image.width() * scale), int(image.height() * scale), Qt::IgnoreAspectRatio,
                               Qt::SmoothTransformation);
  QByteArray file;
  QBuffer buffer(&file);
  return scaled.save(&buffer, "png") && app().files.write(path, file) && AddSkipBackupAttributeToItemAtURL(path);
}

bool saveThumbnailFromImage(const QImage& image, const QString& path) {
  const Device& device = app().device;
  double phone = std::max(device.screen.width(), device.screen.height()) * 0.425 * device.scale;
  return saveImage(image, path, device.isPhone() ? phone : 555);
}

bool AddSkipBackupAttributeToItemAtURL(const QString& path) {
  // Backup programs of the desktop look for this attribute.
  return ::setxattr(QFile::encodeName(path).constData(), "user.xdg.robots.backup", "false", 5, 0) == 0;
}
