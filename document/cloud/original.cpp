#include "document/cloud/original.h"

#include <QDateTime>
#include <QDirIterator>
#include <QFileInfo>

#include "document/package/package.h"
#include "document/package/package_entries.h"
#include "document/package/watchdog.h"
#include "services/app.h"

Original::Original(QString package)
    : package_(std::move(package)), stamp_(packageStamp(package_)), entries_(describeEntries(package_)) {}

bool Original::isAsRead(const QString& place) const {
  return packageStamp(place) == stamp_ && describeEntries(place) == entries_ && Watchdog::mayGoOn();
}

bool Original::remove() const {
  return isAsRead() && app().files.removeIf(package_, [this](const QString& aside) { return isAsRead(aside); });
}

bool Original::throwAway() const {
  return hasOnlyOwnEntries(package_) ? remove() : isAsRead() && QFile::moveToTrash(package_);
}

QStringList describeEntries(const QString& path, Dates dates) {
  QStringList lines;
  const auto add = [&](const QFileInfo& file) {
    const qint64 modified = file.lastModified().toMSecsSinceEpoch();
    const qint64 date = file.isDir() ? 0 : dates == Dates::InSeconds ? modified / 1000 : modified;
    lines << file.filePath().mid(path.size()) + QString(" %1 %2").arg(file.isDir() ? 0 : file.size()).arg(date);
  };
  add(QFileInfo(path));
  constexpr auto everything = QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot;
  for (QDirIterator all(path, everything, QDirIterator::Subdirectories); all.hasNext();) add(all.nextFileInfo());
  lines.sort();
  return lines;
}
