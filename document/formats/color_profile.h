#pragma once
// The canvas knows one space of colours, sRGB. Photographs often come in a wider one, and would look dull there.

#include <QColorSpace>
#include <QImage>

void convertToSrgb(QImage& image, const QColorSpace& from);  // nothing for an invalid one
