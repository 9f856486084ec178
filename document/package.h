#pragma once
// A drawing on disk: a directory "NAME.qlk" with a property list, one PNG a layer and two previews.
// Nothing here needs the engine or the main thread.

#include <QByteArray>
#include <QMap>
#include <QSize>
#include <QString>
#include <QVariantMap>
#include <optional>
#include <set>
#include <variant>
#include <vector>

#include "engine/engine.h"
#include "services/base.h"

struct DrawingPackage {
  QVariantMap properties;            // "Properties.plist"
  QMap<QString, QByteArray> images;  // entry name → file: "Layer~0.png", "Parent.jpg"
  QByteArray thumbnail, preview;     // "QuickLook/Thumbnail.png", "QuickLook/Preview.jpg"

  int numberOfLayers() const;
  QSize size() const;  // of the first layer that has pixels; empty: none has
};

QString layerEntryName(int layer);  // "Layer~0.png"

// Why a package can't be opened as it is.
struct PackageFault {
  enum Kind {
    Unreadable,     // missing, or its property list is
    TooNew,         // written by a later version
    DamagedLayers,  // some layer pictures can't be read; `package` has the others
  } kind;
  Error error;
  DrawingPackage package = {};
};
std::variant<DrawingPackage, PackageFault> readPackage(const QString& path);

// What a save took from the canvas: pixels that still have to be encoded, and files that are kept as they are.
struct PackageContents {
  QVariantMap properties;  // "Layers" without "File"
  QSize size;
  std::vector<std::variant<std::monostate, QByteArray, Bytes>> layers;  // empty, stored PNG, pixels
  Bytes previewPixels;                                                  // none: the stored previews are kept
  QSize previewSize;
  QByteArray thumbnail, preview, parent;
  std::set<int> modifiedLayers;  // to be marked again when the save fails
};
DrawingPackage encodePackage(const PackageContents& contents);  // the slow part

// Writes it as a whole or not at all. Killed at any moment, the old package or the new one is there.
// `replace` false: nothing may be at `path` yet.
std::optional<Error> writePackage(const QString& path, const DrawingPackage& package, bool replace);
