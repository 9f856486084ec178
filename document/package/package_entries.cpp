#include "document/package/package_entries.h"

#include <QDirIterator>
#include <QRegularExpression>
#include <QStringList>

#include "document/package/versions.h"

QString layerEntryName(int layer) { return QString("Layer~%1.png").arg(layer); }

std::optional<int> layerOfEntry(const QString& name) {
  static const QRegularExpression form(R"(^Layer~(\d{1,9})\.png$)");
  const auto match = form.match(name);
  return match.hasMatch() ? std::optional(match.captured(1).toInt()) : std::nullopt;
}

bool isDrawingFile(const QString& entry) {
  static const QStringList ours{"/Properties.plist", "/Parent.jpg", "/QuickLook/Thumbnail.png",
                                "/QuickLook/Preview.jpg"};
  return ours.contains(entry) || layerOfEntry(entry.mid(1));
}

bool isOwnEntry(const QString& package, const QString& entry) {
  return isDrawingFile(entry) || isVersion(package + entry);
}

bool hasOnlyOwnEntries(const QString& package) {
  QDirIterator entries(package, QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot,
                       QDirIterator::Subdirectories);
  while (entries.hasNext()) {
    const QString entry = entries.next().mid(package.size());
    if (entry != kQuickLook && !isOwnEntry(package, entry)) return false;
  }
  return true;
}
