#include "document/package/package_entries.h"

#include <QDirIterator>
#include <QFileInfo>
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

bool isBeingCopied(const QString& package, const QDateTime& modified) {
  constexpr qint64 kLongestCopy = 600'000;  // milliseconds
  return QDateTime::currentMSecsSinceEpoch() - modified.toMSecsSinceEpoch() < kLongestCopy &&
         !(QFileInfo::exists(package + "/Properties.plist") && QFileInfo::exists(package + "/QuickLook/Thumbnail.png"));
}

bool isLeftover(const QString& package) {
  const QFileInfo directory(package);
  if (QFileInfo::exists(package + "/Properties.plist") || !directory.isDir() || directory.isSymLink()) return false;
  if (!directory.isReadable()) return false;  // whatever is in there isn't for this user
  bool isEmpty = true;
  QDirIterator entries(package, QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot,
                       QDirIterator::Subdirectories);
  while (entries.hasNext()) {
    const QFileInfo info = entries.nextFileInfo();
    const QString entry = info.filePath().mid(package.size()), inVersion = '/' + entry.section('/', 2);
    const bool isOurs = isDrawingFile(entry) || isDrawingFile(inVersion) || inVersion == "/Manifest.plist";
    if (info.isDir() ? !info.isReadable() : isOurs) return false;
    isEmpty = isEmpty && info.isDir();
  }
  return !isEmpty || !isBeingCopied(package, directory.lastModified());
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
