#pragma once
// The one door for files that we didn't ship. A pipe would block for ever and a device never end, so only regular
// files of a sane size get through. Safe on worker threads.

#include <QFile>
#include <QImage>
#include <memory>

inline constexpr qint64 kLongestFile = 1 << 30;  // bytes

enum class Links { Follow, Refuse };  // a package from elsewhere may hold links to anything

// Null or empty when the file is missing, refused or unreadable.
std::unique_ptr<QFile> openRegularFile(const QString& path, qint64 longest = kLongestFile, Links links = Links::Follow);
QByteArray readRegularFile(const QString& path, qint64 longest = kLongestFile, Links links = Links::Follow);

// The format is told by the contents: older previews hold PNG data under another ending.
QSize imageSizeOfFile(const QString& path);
QImage readImageFile(const QString& path);
