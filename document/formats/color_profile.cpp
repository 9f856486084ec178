#include "document/formats/color_profile.h"

namespace {

// Many files name sRGB in other words, or its gamma alone: rounding would only spoil their darkest tones.
bool looksLikeSrgb(const QColorTransform& toSrgb) {
  constexpr int kNoticeable = 4;
  for (const QColor color : {QColor(128, 128, 128), QColor(192, 64, 64), QColor(64, 192, 64), QColor(64, 64, 192)}) {
    const QRgb from = color.rgb(), to = toSrgb.map(from);
    if (std::abs(qRed(from) - qRed(to)) > kNoticeable || std::abs(qGreen(from) - qGreen(to)) > kNoticeable ||
        std::abs(qBlue(from) - qBlue(to)) > kNoticeable)
      return false;
  }
  return true;
}

}  // namespace

void convertToSrgb(QImage& image, const QColorSpace& from) {
  if (image.isNull() || !from.isValid()) return;
  const QColorTransform toSrgb = from.transformationToColorSpace(QColorSpace::SRgb);
  if (!looksLikeSrgb(toSrgb)) image.applyColorTransform(toSrgb);
}
