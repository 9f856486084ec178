#pragma once
// What the tiles of the pattern boxes show. Sizes are pixels; all of these run on workers.

#include "kit/paint/image.h"
#include "ui/canvas/fill/fill_settings.h"

QImage plainTileImage(QSize size, const QColor& color, double opacity);
// The mask in that file, fitted into the tile. Clear when it can't be read.
QImage maskTileImage(QSize size, const QString& path, const QColor& color);
QImage gradientTileImage(QSize size, const GradientSettings& gradient, double opacity, double dotWidth);
// A motif is a mask and takes the harmonic colour; other pictures keep their own. `name` tells which it is.
QImage rollerTileImage(QSize size, const QString& name, const Image& picture, const QColor& color,
                       const QColor& harmonic);
