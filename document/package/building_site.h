#pragma once
// Where a package is built before it takes its place, and how it takes that of an older one: what the user or another
// program put into that one moves over.

#include <QString>

// A new hidden folder beside the package: on the same disk, and a killed process's is found there. Empty: none can be
// made.
QString makeBuildingSite(const QString& folder);
[[nodiscard]] bool replaceDrawing(const QString& path, const QString& built);

// At the start: brings back or removes what a killed process left in a folder.
void tidyAfterSaves(const QString& folder);
// The same where other devices write, too. One of them may be building right now, so only what is a day old goes.
void tidySharedDrive(const QString& root);
