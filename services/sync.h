#pragma once

#include <QString>

// Returns when a file, or a folder with all that is in it, has reached the disk, and so has its name. Before that no
// original may go: the power could fail.
[[nodiscard]] bool syncToDisk(const QString& path);
[[nodiscard]] bool syncName(const QString& path);  // of something that was there, and has been moved
