#pragma once
// The plain SVG files of stickers: only `path` elements count, each with a fill, a stroke and a stroke width of its
// own.

#include <QColor>
#include <QPainter>
#include <optional>

#include "kit/paint/path.h"

struct SvgPath {
  Path path;
  QColor fill, stroke;  // invalid: no paint
  double strokeWidth = 0;
};

struct SvgPaths {
  QRectF frame;  // the file's view box
  QList<SvgPath> paths;

  QRectF bounds() const;
  // Maps `part` of the drawing onto `into`, with a small grey shadow. A valid `tint` fills every path.
  void draw(QPainter& painter, QRectF part, QRectF into, const QColor& tint = {}) const;
};

// Of a damaged file, what stands before the damage. The name is for the log.
SvgPaths parseSvg(const QByteArray& xml, const QString& fileName = {});
