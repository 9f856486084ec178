#pragma once
// Layer pictures as PNG files. The engine's pixels are premultiplied, a PNG's aren't: both ways round to the nearest,
// so that what was saved comes back bit for bit.

#include <QByteArray>
#include <QSize>
#include <QString>
#include <optional>

#include "document/picture_bounds.h"
#include "engine/engine.h"

struct Picture {
  QSize size;
  Bytes pixels;  // premultiplied RGBA, first row on top
};

[[nodiscard]] QByteArray encodePng(QSize size, const Bytes& pixels);  // empty: it failed
std::optional<Picture> decodePng(const QByteArray& file);             // none: damaged or too large
QSize pngSize(const QByteArray& beginningOfFile);                     // empty: no PNG
QSize pngSizeOfFile(const QString& path);
