#pragma once
// The canvas knows one space of colours, sRGB. Photographs often come in a wider one, and would look dull there.

#include <QByteArray>
#include <QImage>

// From an ICC profile of any kind. Nothing changes without one, nor when no colour would by more than so many levels.
void convertToSrgb(QImage& image, const QByteArray& profile, int tolerance = 2);

// Of a picture whose four samples a pixel are something else than red, green, blue and alpha.
void convertInksToSrgb(QImage& inks,
                       const QByteArray& profile);  // the most: none of it. Without a profile as pure inks
void convertLabToSrgb(QImage& lab);                 // of 16 bits; the fourth sample stays
