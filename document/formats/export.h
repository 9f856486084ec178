#pragma once
// Drawings as files for other programs, turned as they are shown. Slow, and for workers. Each writes the whole of
// `path`, where nothing is yet, or leaves nothing there. A Watchdog can give them up.

#include <QStringList>
#include <variant>

#include "document/package/layered_drawing.h"
#include "services/base.h"

class WriterPause;

using Exporter = std::optional<Error> (*)(const LayeredDrawing& drawing, const QString& path);

[[nodiscard]] std::optional<Error> exportFlatPng(const LayeredDrawing& drawing, const QString& path);
[[nodiscard]] std::optional<Error> exportTransparentPng(const LayeredDrawing& drawing, const QString& path);
[[nodiscard]] std::optional<Error> exportPsd(const LayeredDrawing& drawing, const QString& path);
[[nodiscard]] std::optional<Error> exportPsd(const LayeredDrawing& drawing, const QString& path,
                                             std::shared_ptr<WriterPause> pause);
[[nodiscard]] std::optional<Error> exportPackage(const LayeredDrawing& drawing, const QString& path);
// A folder NAME with "NAME Flat.png" and "Layers/NAME Layer 0.png", …
[[nodiscard]] std::optional<Error> exportLayers(const LayeredDrawing& drawing, const QString& path);

// What exportFlatPng() writes.
[[nodiscard]] std::variant<QImage, Error> flatPicture(const LayeredDrawing& drawing,
                                                      LayeredDrawing::Paper paper = LayeredDrawing::Paper::With);

[[nodiscard]] std::optional<Error> writePng(const QImage& image, const QString& path);

// What the files of a drawing are called, without an ending. No package: a drawing that isn't stored yet.
QString exportName(const QString& package);
