#pragma once
// Files of other programs as drawings. Slow, and for workers: nothing here knows the store or changes a file.

#include <QImage>
#include <QStringList>

#include "document/package/package.h"
#include "services/app.h"

struct ImportedDrawing {
  OpenedPackage drawing;  // with pictures that needn't be unpacked again; perhaps not of all layers
  std::string note = {};  // what the user should know of it, for tr(); empty: it is as it was
};
using Imported = std::variant<ImportedDrawing, Error>;
using ImportProgress = std::function<void(double fraction)>;

QStringList importedExtensions();  // in lower case
bool isImportedType(const QString& path);
bool isPackageType(const QString& path);
bool isTooLongToImport(const QString& path);  // a file with so many bytes is refused

// A picture keeps its shape, upright or not.
struct ImportCanvas {
  int longestSide = kLongestPictureSide;  // a larger picture gets smaller; layers that don't fit are refused
};
Imported packageFromFile(const QString& path, const ImportCanvas& canvas, const ImportProgress& progress = {});
enum class IsPhoto { Yes, No };
Imported packageFromImage(const QImage& image, const ImportCanvas& canvas, IsPhoto isPhoto = IsPhoto::Yes);
