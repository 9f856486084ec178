#include "sharing/sheet/copying.h"

#include <unistd.h>

#include <QDir>
#include <QFileInfo>
#include <QSaveFile>
#include <cerrno>

#include "document/formats/pdf.h"
#include "document/package/building_site.h"
#include "document/package/watchdog.h"
#include "services/desktop/desktop.h"
#include "services/files.h"
#include "services/unfinished_copies.h"

namespace {

// Each part reaches the disk before the next: otherwise all the waiting would come at the end, in a single call.
bool copyContents(const QString& from, QFileDevice& target) {
  constexpr qint64 kPart = 8 << 20;
  QFile source(from);
  if (!source.open(QIODevice::ReadOnly)) return false;
  while (!source.atEnd()) {
    const QByteArray part = source.read(kPart);
    if (!Watchdog::mayGoOn() || part.isEmpty()) return false;
    if (target.write(part) != part.size() || !target.flush()) return false;  // a full disk takes the beginning
    if (::fdatasync(target.handle()) != 0 && errno != EINVAL) return false;
  }
  return true;
}

bool replaceFile(const QString& from, const QString& to) {
  QSaveFile target(to);
  return target.open(QIODevice::WriteOnly) && copyContents(from, target) && target.commit();
}

bool copyTree(const QString& from, const QString& to) {
  if (!QFileInfo(from).isDir()) {
    QFile target(to);
    return target.open(QIODevice::NewOnly) && copyContents(from, target);
  }
  if (!QDir().mkdir(to)) return false;
  for (const QString& name : QDir(from).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot))
    if (!copyTree(from + '/' + name, to + '/' + name)) return false;
  return true;
}

}  // namespace

QString copyToPlace(const QString& exported, const QString& place, const Files& files) {
  if (exported.endsWith(".png") && place.endsWith(".pdf", Qt::CaseInsensitive)) {
    const QString pdf = exported.chopped(3) + "pdf";
    return !writePdf({exported}, pdf) && replaceFile(pdf, place) ? place : QString();
  }
  if (!QFileInfo(exported).isDir()) return replaceFile(exported, place) ? place : QString();
  const QString built = hiddenIn(QFileInfo(place).path());
  const bool replaces = isPackageName(exported) && QFileInfo(place).isDir();
  const QString target = replaces ? place : freePlace(place);
  if (copyTree(exported, built) && (replaces ? replaceDrawing(target, built) : files.addPackage(target, built)))
    return target;
  files.remove(built);
  return {};
}
