#pragma once
// What is written lies beside its place, under a hidden name, until it is whole. Whoever is killed meanwhile leaves
// half a file there, which is nobody's.

#include <QFileInfoList>
#include <QString>

QString hiddenIn(const QString& folder);  // a new name for such a file or directory
bool isUnfinishedCopy(const QString& name);
QFileInfoList unfinishedCopies(const QString& folder);

// Only those from before this process: it may be writing others. On a drive that devices share that isn't enough.
void removeUnfinishedCopies(const QString& folder);
