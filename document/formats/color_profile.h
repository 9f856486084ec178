#pragma once
// The canvas knows one space of colours, sRGB. Photographs often come in a wider one, and would look dull there.

#include <QColorSpace>
#include <QImage>

void convertToSrgb(QImage& image, const QColorSpace& from);  // nothing for an invalid one

// Of a picture whose four bytes a pixel are something else than red, green, blue and alpha.
void convertInksToSrgb(QImage& inks, const QByteArray& profile);  // 255: none of it. Without a profile as pure inks
void convertLabToSrgb(QImage& lab);                               // the fourth byte stays
