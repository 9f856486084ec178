#include "document/store/package_orientation.h"

#include <QBuffer>
#include <QDir>
#include <QFileInfo>

#include "document/package/building_site.h"
#include "document/package/package.h"
#include "services/app.h"
#include "services/plist.h"
#include "services/regular_file.h"

namespace {
bool turnFile(const QString& path, const char* format, int quality, Orientation rotation) {
  QByteArray file;
  QBuffer buffer(&file);
  return turnImage(readImageFile(path), rotation).save(&buffer, format, quality) && app().files.write(path, file);
}

// One that somebody has copied by hand out of the cloud, where no file of a version may change.
bool makePlain(const QString& package) {
  splitHeads(package, Rest::IsAllThereIs);
  const PackageVersions versions = readVersions(package);
  if (versions.isEmpty()) return true;
  const QString site = makeBuildingSite(QFileInfo(package).path()), built = site + '/' + QFileInfo(package).fileName();
  const bool isPlain = !site.isEmpty() && versions.whole() && copyAsPlainPackage(*versions.whole(), built) &&
                       replaceDrawing(package, built);
  if (isPlain)
    QDir().rmdir(site);  // unless something of the old one couldn't be moved out of it
  else if (!site.isEmpty())
    app().files.remove(site);
  return isPlain;
}
}  // namespace

bool updateImageOrientationAtPath(const QString& package, Orientation orientation,
                                  std::optional<Orientation> previews) {
  const Files& files = app().files;
  if (!makePlain(package)) return false;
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
