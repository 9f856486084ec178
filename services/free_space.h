#pragma once

#include <QString>
#include <filesystem>
#include <limits>

// Bytes that may still be written in a folder; as many as there can be when that isn't known. QStorageInfo would look
// in the list of mounts, which doesn't name the root of a container.
inline qint64 freeSpaceIn(const QString& folder) {
  std::error_code unknown;
  const auto space = std::filesystem::space(folder.toStdString(), unknown);
  return unknown || space.capacity == 0 ? std::numeric_limits<qint64>::max() : qint64(space.available);
}
