#pragma once
// A drawing on disk: a directory "NAME.qlk" with a property list, one PNG a layer and two previews.
// Nothing here needs the engine to run, or the main thread.

#include <QByteArray>
#include <QSize>
#include <QString>
#include <QVariantMap>
#include <functional>
#include <optional>
#include <set>
#include <variant>
#include <vector>

#include "document/package/png.h"
#include "document/package/versions.h"
#include "services/base.h"

struct DrawingPackage {
  QVariantMap properties;          // "Properties.plist"
  std::vector<QByteArray> layers;  // PNG files, bottom layer first; an empty layer has none
  QByteArray thumbnail, preview;   // "QuickLook/Thumbnail.png", "QuickLook/Preview.jpg"
  QByteArray parent;               // "Parent.jpg"
  bool complete = true;            // false: a layer could not be encoded, and the package is never written

  QSize size() const;  // of the first layer that has pixels; empty: none has
};
// Of a JPEG. It stands in for the drawing while that opens: with less, the paper would change its colour then.
inline constexpr int kPreviewQuality = 90;

// A package just read: its pictures were decoded to see whether they are whole, so the engine needn't do it again.
struct OpenedPackage {
  DrawingPackage package;
  std::vector<Picture> pictures;   // by layer
  std::vector<int> damagedLayers;  // whose picture can't be read; they are empty here
  Lineage lineage;                 // in the cloud: the version that was read
  bool listWasDamaged = false;     // it didn't name all layer files; here it does
  bool isDamaged() const { return listWasDamaged || !damagedLayers.empty(); }
};

// Without the rest, for lists. Like all reading of packages it follows no link: they come from elsewhere.
QVariantMap readPackageProperties(const QString& path);

QByteArray readPackageEntry(const QString& path);  // empty unless it is a regular file of a sane length

enum class PackageFault { Unreadable, TooNew, NotArrived, TooLarge };
enum class KeepPictures { Yes, No };   // to check a package one needs no more memory than for two layers
enum class TooLarge { Refuse, Open };  // for this computer's memory. Then its pictures aren't kept, either
// `progress` hears which part has been read, 0 to 1, on any thread. Layer files that are the same in `known` aren't
// unpacked again where it has their pictures.
std::variant<OpenedPackage, PackageFault> readPackage(const QString& path, KeepPictures keep = KeepPictures::Yes,
                                                      TooLarge tooLarge = TooLarge::Refuse,
                                                      const std::function<void(double part)>& progress = {},
                                                      const OpenedPackage* known = nullptr);

// What a save took from the canvas: pixels that are still to be encoded, and files that stay as they are.
struct PackageContents {
  QVariantMap properties;  // without the names of layer files
  QSize size;
  std::vector<std::variant<QByteArray, Bytes>> layers;  // PNG file or pixels; an empty layer has neither
  Picture preview;                                      // none: the two files below are kept
  QByteArray thumbnailFile, previewFile, parent;
};
DrawingPackage encodePackage(PackageContents contents);  // the slow part; uses two processors

// Writes it as a whole or not at all: whatever happens meanwhile, the old package or the new one is there.
enum class Place { MustBeFree, MayBeTaken };
// `stamp`: what it replaces. If another program has changed that meanwhile, nothing is written.
[[nodiscard]] std::optional<Error> writePackage(const QString& path, const DrawingPackage& package, Place place,
                                                const QByteArray& stamp = {});

// Tells whether a package is still what this program last read or wrote there.
QByteArray packageStamp(const QString& path);
