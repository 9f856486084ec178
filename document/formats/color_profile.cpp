#include "document/formats/color_profile.h"

#include <lcms2.h>

#include <memory>
#include <span>

namespace {

constexpr cmsUInt32Number kLab = COLORSPACE_SH(PT_Lab) | CHANNELS_SH(3) | EXTRA_SH(1) | BYTES_SH(1);

using Profile = std::unique_ptr<void, decltype(&cmsCloseProfile)>;

bool convertWithProfile(QImage& image, const Profile& from, cmsUInt32Number layout) {
  const Profile srgb(cmsCreate_sRGBProfile(), cmsCloseProfile);
  if (!from || !srgb) return false;
  const std::unique_ptr<void, decltype(&cmsDeleteTransform)> transform(
      cmsCreateTransform(from.get(), layout, srgb.get(), TYPE_RGBA_8, INTENT_RELATIVE_COLORIMETRIC,
                         cmsFLAGS_BLACKPOINTCOMPENSATION),
      cmsDeleteTransform);
  if (!transform) return false;
  for (int y = 0; y < image.height(); ++y) {
    uchar* row = image.scanLine(y);
    cmsDoTransform(transform.get(), row, row, cmsUInt32Number(image.width()));
  }
  return true;
}

void convertPureInks(QImage& image) {
  for (int y = 0; y < image.height(); ++y) {
    const std::span row(image.scanLine(y), size_t(image.width()) * 4);
    for (size_t i = 0; i < row.size(); i += 4)
      for (size_t color = i; color < i + 3; ++color) row[color] = uchar((row[color] * row[i + 3] + 127) / 255);
  }
}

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

void convertInksToSrgb(QImage& inks, const QByteArray& profile) {
  const Profile from(cmsOpenProfileFromMem(profile.constData(), cmsUInt32Number(profile.size())), cmsCloseProfile);
  if (!convertWithProfile(inks, from, TYPE_CMYK_8_REV)) convertPureInks(inks);
  for (int y = 0; y < inks.height(); ++y) {
    const std::span row(inks.scanLine(y), size_t(inks.width()) * 4);
    for (size_t black = 3; black < row.size(); black += 4) row[black] = 255;
  }
}

void convertLabToSrgb(QImage& lab) {
  convertWithProfile(lab, Profile(cmsCreateLab4Profile(nullptr), cmsCloseProfile), kLab);
}
