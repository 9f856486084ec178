#pragma once
// The photo library is a folder, by default the user's Pictures; an album is a folder in it.

#include <QByteArray>
#include <QString>
#include <optional>

#include "services/base.h"

QString photoLibraryFolder();

// Writes on a worker, and makes the album if it isn't there. Never replaces a picture: the second "Drawing.png" becomes
// "Drawing 2.png". An empty album is the library itself.
void saveToAlbum(const QString& album, const QString& fileName, const QByteArray& data,
                 std::function<void(std::optional<Error> error, const QString& path)> done);
