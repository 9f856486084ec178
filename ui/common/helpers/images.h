#pragma once
// Pictures in other sizes and forms. Sizes are in points; a scale of 0 is the picture's own. Safe on worker threads.

#include "kit/paint/image.h"

Image imageOfColor(const QColor& color, QSizeF size, double scale);
Image fixOrientation(const Image& image);  // its quarter turns become part of the pixels

// Stretched: the proportions aren't kept.
Image resized(const Image& image, QSizeF size, double scale = 0,
              Qt::TransformationMode quality = Qt::SmoothTransformation);
Image resizedToMatch(const Image& image, const Image& other);

// The longer side is at most `maxDimension`; nothing is enlarged.
QSizeF fittedSize(const Image& image, double maxDimension);
Image downscaled(const Image& image, double maxDimension, double scale = 0,
                 Qt::TransformationMode quality = Qt::SmoothTransformation);

Image blendedWithMask(const Image& image, const Image& mask);  // transparent where the mask doesn't cover
