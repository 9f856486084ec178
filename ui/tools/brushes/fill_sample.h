#pragma once
#include <QImage>

#include "ui/canvas/fill/fill_settings.h"

// A patch of a fill's pattern, for the brush card and the dials: a fill has no stroke to show. `scale` is pixels a
// point.
QImage fillSampleImage(QSize pixels, double scale, const FillSettings& fill, const QColor& color);
