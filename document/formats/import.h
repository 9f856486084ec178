#pragma once
// Files of other programs as drawings. Slow, and for workers: nothing here knows the store or changes a file.

#include <QImage>
#include <QStringList>

#include "document/package/package.h"
#include "services/app.h"

using Imported = std::variant<DrawingPackage, Error>;
using ImportProgress = std::function<void(double fraction)>;

QStringList importedExtensions();  // in lower case
bool isImportedType(const QString& path);
bool isPackageType(const QString& path);

// A tablet's canvas lies and a phone's stands: a picture of the other shape is turned onto it, and its orientation
// turns it back wherever it is shown or exported.
struct ImportCanvas {
  Idiom device = Idiom::Tablet;
  int longestSide = kLongestPictureSide;  // a larger picture gets smaller; layers that don't fit are refused
};
Imported packageFromFile(const QString& path, const ImportCanvas& canvas, const ImportProgress& progress = {});
Imported packageFromImage(const QImage& image, const ImportCanvas& canvas);
