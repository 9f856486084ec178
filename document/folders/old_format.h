#pragma once
// Drawings of the first versions: loose files "IMG_00000012-current.png", "…-current1.png" up to 3, or ".bytes" with
// raw pixels, a thumbnail among the caches, and the layers' settings as a list in the user defaults. They are turned
// into packages as soon as they are seen, so nothing else needs to know them.

#include <QImage>
#include <QVariant>

#include "services/base.h"

class Files;

struct OldDrawing {
  QString folder;
  int number = 0;

  QString description() const;  // "IMG_00000012.xml", which is also its key in the user defaults
  QString thumbnailName() const;
  QString layerFile(int layer, const QString& ending) const;
  QString convertedMark() const;  // says that raw files which are still there are in a package by now
  QString repairedMark() const;   // says that it is damaged, and what could be read of it is in a package
};

std::vector<OldDrawing> oldDrawingsIn(const QString& folder);  // those still to be converted
bool isLeftOfConversion(const QString& file);  // a raw layer or a description whose drawing is a package by now
bool isDrawingValid(const QString& description, const QStringList& files);  // whether any of them is a layer of it

// Shorter lists lack the later groups of settings; this one has those up to the opacities. Empty: there is none.
QVariantList parametersForDrawing(const QString& description);
// The "Properties.plist" for a list as it is stored, without the names of layer files.
QVariantMap propertiesOfOldDrawing(const QVariantList& parameters);

// For a worker. The package lies beside the old files, under the drawing's number or the next free one. Only when it
// is whole are its PNG files removed; a drawing with a layer that can't be read stays as it is.
// `rawSizes`: what a canvas may have measured, since raw files don't tell.
[[nodiscard]] std::optional<Error> moveOldFormatFile(const OldDrawing& drawing, const QVariantList& parameters,
                                                     const QList<QSize>& rawSizes, const Files& files);

// For one that can't be converted: a package of the layers that can be read, if any can. Its files all stay.
[[nodiscard]] bool rescueOldDrawing(const OldDrawing& drawing, const QVariantList& parameters,
                                    const QList<QSize>& rawSizes, const Files& files);

// Its layers that can be read, on top of each other; null when there is none.
QImage flattenOldDrawing(const OldDrawing& drawing, const QVariantList& parameters, const QList<QSize>& rawSizes);
QList<QSize> oldCanvasSizes();  // they filled the screen, in points or in pixels
