#include "document/store/package_orientation.h"

#include <QBuffer>
#include <QFileInfo>

#include "document/package/building_site.h"
#include "document/package/package.h"
#include "services/app.h"
#include "services/plist.h"
#include "services/regular_file.h"

namespace {
constexpr int kPreviewQuality = 60;

bool turnFile(const QString& path, const char* format, int quality, Orientation rotation) {
  QByteArray file;
  QBuffer buffer(&file);
  return turnImage(readImageFile(path), rotation).save(&buffer, format, quality) && app().files.write(path, file);
}
}  // namespace

bool updateImageOrientationAtPath(const QString& package, Orientation orientation,
                                  std::optional<Orientation> previews) {
  const Files& files = app().files;
  if (!previews) {
    QVariantMap properties = readPackageProperties(package);
    if (properties.isEmpty()) return false;
    properties["Orientation"] = int(orientation);
    return files.write(package + "/Properties.plist", writePlist(properties));  // one small file, replaced whole
  }
  const QString site = makeBuildingSite(QFileInfo(package).path()), built = site + '/' + QFileInfo(package).fileName();
  if (site.isEmpty()) return false;
  const bool copied = files.copy(package, built);
  if (!copied) qWarning("Error copying %s", qPrintable(package));
  const bool turned = copied && updateImageOrientationAtPath(built, orientation) &&
                      turnFile(built + "/QuickLook/Thumbnail.png", "png", -1, *previews) &&
                      turnFile(built + "/QuickLook/Preview.jpg", "jpg", kPreviewQuality, *previews);
  const bool replaced = turned && files.replacePackage(package, built);
  if (turned && !replaced) qWarning("Error copying back %s", qPrintable(package));
  files.remove(site);
  return replaced;
}

Orientation simplifyOrientationFrom(Orientation from, Orientation to) {
  constexpr int kTable[4][4] = {{0, 1, 2, 3}, {1, 1, 3, 2}, {3, 2, 2, 1}, {2, 3, 1, 3}};
  return Orientation(kTable[int(from)][int(to)]);
}

Orientation realOrientationFrom(Orientation from, Orientation applied) {
  return applied == Orientation::Upright ? applied : orientationAfter(from, applied);
}
