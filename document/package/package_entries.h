#pragma once
// What a package's files are called. Anything else in it belongs to the user or to another program.

#include <QDateTime>
#include <QString>
#include <optional>

inline constexpr const char* kQuickLook = "/QuickLook";

QString layerEntryName(int layer);
std::optional<int> layerOfEntry(const QString& name);
bool isDrawingFile(const QString& entry);
bool isOwnEntry(const QString& package, const QString& entry);  // "/Properties.plist"
bool hasOnlyOwnEntries(const QString& package);

bool isBeingCopied(const QString& package, const QDateTime& modified);  // by another program: it appears at once
// A directory with a drawing's name but none of its files. Sync programs and file managers leave their own in one; an
// empty one may be about to get a drawing's.
bool isLeftover(const QString& package);
