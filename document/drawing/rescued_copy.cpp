#include "document/drawing/rescued_copy.h"

#include <QCryptographicHash>
#include <QFileInfo>

#include "document/folders/folder_names.h"
#include "document/folders/folder_scan.h"
#include "services/plist.h"

namespace {

const QString kRescuedFrom = "RescuedFrom";

// By what can be read of it: it stays the same drawing when it is moved, also into the cloud, or turned.
QString markOf(const OpenedPackage& damaged) {
  const DrawingPackage& package = damaged.package;
  QVariantMap properties = package.properties;
  properties.remove("Orientation");
  QCryptographicHash hash(QCryptographicHash::Blake2b_160);
  const auto add = [&](const QByteArray& file) { hash.addData(QByteArray::number(file.size()) + ' ' + file); };
  add(writePlist(properties));
  for (const QByteArray& layer : package.layers) add(layer);
  for (const QByteArray& picture : {package.thumbnail, package.preview, package.parent}) add(picture);
  return QString::fromLatin1(hash.result().toHex());
}

}  // namespace

RescuedCopy readRescuedCopy(const QString& damagedPackage, const OpenedPackage& damaged, TooLarge tooLarge) {
  const QString mark = markOf(damaged), root = QFileInfo(QFileInfo(damagedPackage).path()).path();
  for (const QString& package : packagesBelow(root)) {
    if (isTrashName(QFileInfo(QFileInfo(package).path()).fileName())) continue;
    if (readPackageProperties(package).value(kRescuedFrom) != mark) continue;
    auto read = readPackage(package, KeepPictures::Yes, tooLarge);
    auto* const opened = std::get_if<OpenedPackage>(&read);
    if (opened && !opened->isDamaged()) return {mark, package, std::move(*opened)};
  }
  return {.mark = mark};
}

void becomeCopy(DrawingPackage& damaged, const QString& mark) {
  damaged.properties[kRescuedFrom] = mark;
  damaged.thumbnail.clear();  // it shows what is lost
}
