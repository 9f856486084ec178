#include "document/package/flatten.h"

#include <sys/xattr.h>

#include <QBuffer>
#include <QFile>
#include <algorithm>

#include "document/package/layered_drawing.h"
#include "services/app.h"
#include "services/logical_screen.h"

QImage flattenPackage(const QString& package) {
  const LayeredDrawing drawing = LayeredDrawing::ofPackage(package);
  if (drawing.layers.empty() || drawing.layers[0].isEmpty()) return {};
  return drawing.composite().value_or(QImage());
}

QImage layerOfPackage(const QString& package, int layer) {
  const auto layers = LayeredDrawing::ofPackage(package).layers;
  if (layer < 0 || layer >= std::ssize(layers)) return {};
  return layer > 0 && layers[size_t(layer)].settings.hidden ? QImage() : layers[size_t(layer)].image();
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
  const QSizeF scene = sceneOf(device);
  double phone = std::max(scene.width(), scene.height()) * 0.425 * device.scale;
  return saveImage(image, path, device.isPhone() ? phone : 555);
}

bool AddSkipBackupAttributeToItemAtURL(const QString& path) {
  // Backup programs of the desktop look for this attribute.
  return ::setxattr(QFile::encodeName(path).constData(), "user.xdg.robots.backup", "false", 5, 0) == 0;
}
