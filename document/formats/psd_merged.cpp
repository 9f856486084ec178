#include "document/formats/psd_merged.h"

#include <QtEndian>

#include "document/formats/color_profile.h"
#include "document/formats/psd_rows.h"
#include "document/formats/samples.h"

namespace psd {
namespace {

template <class Sample>
Sample sampleAt(ByteSpan row, int x) {
  return qFromBigEndian<Sample>(row.data() + std::size_t(x) * sizeof(Sample));
}

std::uint8_t byteAt(int depth, ByteSpan row, int x) {
  switch (depth) {
    case 1:
      return row[std::size_t(x / 8)] >> (7 - x % 8) & 1 ? 0 : 255;  // a 1 is black
    case 16:
      return toByte(sampleAt<std::uint16_t>(row, x));
    case 32:
      return toByte(sampleAt<float>(row, x));
    default:
      return row[std::size_t(x)];
  }
}

// 256 reds, then greens, then blues.
bool usePalette(ByteSpan palette, std::span<std::uint8_t> pixels) {
  if (palette.size() < 3 * 256) return false;
  for (std::size_t i = 0; i < pixels.size(); i += 4)
    for (std::size_t color = 3; color-- > 0;) pixels[i + color] = palette[256 * color + pixels[i]];
  return true;
}

void takeWhiteAway(std::span<std::uint8_t> pixels) {
  for (std::size_t i = 0; i < pixels.size(); i += 4) {
    const int alpha = pixels[i + 3];
    if (alpha == 0 || alpha == 255) continue;
    for (std::size_t color = i; color < i + 3; ++color)
      pixels[color] = std::uint8_t(std::max(0, 255 - ((255 - pixels[color]) * 255 + alpha / 2) / alpha));
  }
}

}  // namespace

QImage pictureOf(const Merged& merged) {
  using enum Merged::Mode;
  const bool hasAlpha = merged.isTransparent && merged.mode != Inks;
  QImage picture(merged.width, merged.height, hasAlpha ? QImage::Format_RGBA8888 : QImage::Format_RGBX8888);
  if (picture.isNull()) return {};
  picture.fill(Qt::white);
  const std::span pixels(picture.bits(), std::size_t(picture.sizeInBytes()));
  const std::size_t colors = merged.channels.size() - merged.isTransparent;
  for (std::size_t i = 0; i < merged.channels.size(); ++i) {
    const std::size_t component = i < colors ? i : 3;
    if (i == colors && !hasAlpha) break;
    const bool isWhole = forEachRow(merged.channels[i], [&](int y, ByteSpan row) {
      std::uint8_t* to = picture.scanLine(y) + component;
      for (int x = 0; x < merged.width; ++x) to[4 * x] = byteAt(merged.depth, row, x);
    });
    if (!isWhole) return {};
  }
  const QByteArray profile(reinterpret_cast<const char*>(merged.colorProfile.data()),
                           qsizetype(merged.colorProfile.size()));
  switch (merged.mode) {
    case Bitmap:
    case Grey:
    case Duotone:
      makeGrey(pixels);
      break;
    case Indexed:
      if (!usePalette(merged.palette, pixels)) return {};
      break;
    case Inks:
      convertInksToSrgb(picture, profile);
      break;
    case Lab:
      convertLabToSrgb(picture);
      break;
    case Rgb:
      break;
  }
  if (hasAlpha) takeWhiteAway(pixels);
  const bool isLinear = merged.depth == 32;  // its profile says no more than that
  if (merged.mode == Rgb && !isLinear && !profile.isEmpty())
    convertToSrgb(picture, QColorSpace::fromIccProfile(profile));
  return picture;
}

}  // namespace psd
