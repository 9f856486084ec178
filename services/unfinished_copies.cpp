#include "services/unfinished_copies.h"

#include <QDateTime>
#include <QDir>
#include <QRegularExpression>
#include <QUuid>

namespace {
const QDateTime kStarted = QDateTime::currentDateTime();
}

QString hiddenIn(const QString& folder) { return folder + "/." + QUuid::createUuid().toString(QUuid::Id128) + ".part"; }

bool isUnfinishedCopy(const QString& name) {
  static const QRegularExpression form("^\\.[0-9a-f]{32}\\.part$");
  return form.match(name).hasMatch();
}

QFileInfoList unfinishedCopies(const QString& folder) {
  auto copies = QDir(folder).entryInfoList({".*.part"}, QDir::AllEntries | QDir::Hidden | QDir::System);
  copies.removeIf([](const QFileInfo& copy) { return !isUnfinishedCopy(copy.fileName()); });
  return copies;
}

void removeUnfinishedCopies(const QString& folder) {
  for (const QFileInfo& copy : unfinishedCopies(folder))
    if (copy.lastModified() < kStarted)
      copy.isDir() && !copy.isSymLink() ? QDir(copy.filePath()).removeRecursively() : QFile::remove(copy.filePath());
}
