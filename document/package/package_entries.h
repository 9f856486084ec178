#pragma once
// What a package's files are called. Anything else in it belongs to the user or to another program.

#include <QString>
#include <optional>

inline constexpr const char* kQuickLook = "/QuickLook";

QString layerEntryName(int layer);
std::optional<int> layerOfEntry(const QString& name);
bool isDrawingFile(const QString& entry);
bool isOwnEntry(const QString& package, const QString& entry);  // "/Properties.plist"
bool hasOnlyOwnEntries(const QString& package);
