#pragma once
// Colours from and to text and numbers. Three kinds of files spell colours in three ways, so there are three readers.

#include <QBrush>
#include <QColor>

#include "kit/paint/image.h"

// "#RRGGBB" or "#RRGGBBAA", as in our SVG files. Invalid for anything else, such as "none".
QColor svgColorFromHex(const QString& text);
double hexByteValue(const QString& text);  // of its first two characters, 0 to 1
// One number, with or without "#", whose low bytes are RRGGBB: "#FFF" is a blue. Invalid when it is no number.
QColor colorWithHexString(const QString& text);
// AARRGGBB, RRGGBB or RGB, with or without "#". Any other length is transparent black.
QColor colorFromHex(const QString& text);
QString hexString(const QColor& color);  // "#RRGGBB"; "#RRGGBBAA" when it is translucent

QColor colorFromRgb(double red, double green, double blue, double alpha = 1);             // 0 to 255
QColor colorFromHsb(double hue, double saturation, double brightness, double alpha = 1);  // degrees, percent
QColor adjusted(const QColor& color, double hue, double saturation, double brightness, double alpha = 0);

struct LumaChroma {
  double luma, blueChroma, redChroma, alpha;
};
LumaChroma getLuma(const QColor& color);
QColor suggestedTextColor(const QColor& background);  // black or white

// Black where the picture, used as a mask, covers. Tiles overlap by a pixel, which hides their seams.
QBrush colorWithPatternImage(const Image& image, const QTransform& patternMatrix);
