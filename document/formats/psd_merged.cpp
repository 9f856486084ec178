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

std::uint16_t sampleOf(int depth, ByteSpan row, int x) {
  switch (depth) {
    case 1:
      return row[std::size_t(x / 8)] >> (7 - x % 8) & 1 ? 0 : kWhiteSample;  // a 1 is black
    case 16:
      return toSample(sampleAt<std::uint16_t>(row, x));
    case 32:
      return toSample(sampleAt<float>(row, x));
    default:
      return toSample(row[std::size_t(x)]);
  }
}

// 256 reds, then greens, then blues.
bool usePalette(ByteSpan palette, std::span<std::uint16_t> pixels) {
  if (palette.size() < 3 * 256) return false;
  for (std::size_t i = 0; i < pixels.size(); i += 4)
    for (std::size_t color = 3; color-- > 0;) pixels[i + color] = toSample(palette[256 * color + pixels[i] / 257]);
  return true;
}

// Most programs lay this picture on white, some leave its colours as they are. On white none can be darker than the
// white that shows through.
bool liesOnWhite(std::span<const std::uint16_t> pixels, std::span<const std::uint8_t> alphas) {
  constexpr std::int64_t kMostDarker = 10;  // one soft pixel in so many
  constexpr int kRounding = 2 * 257;
  std::int64_t soft = 0, darker = 0;
  for (std::size_t i = 0; i < alphas.size(); ++i) {
    if (alphas[i] == 0 || alphas[i] == 255) continue;
    ++soft;
    darker += std::ranges::min(pixels.subspan(4 * i, 4)) + kRounding < kWhiteSample - toSample(alphas[i]);
  }
  return darker * kMostDarker <= soft;
}

void takeWhiteAway(std::span<std::uint16_t> pixels, std::span<const std::uint8_t> alphas) {
  for (std::size_t i = 0; i < alphas.size(); ++i) {
    const int alpha = alphas[i];
    if (alpha == 0 || alpha == 255) continue;
    for (std::uint16_t& color : pixels.subspan(4 * i, 4))
      color = std::uint16_t(std::max(0, kWhiteSample - ((kWhiteSample - color) * 255 + alpha / 2) / alpha));
  }
}

}  // namespace

QImage pictureOf(const Merged& merged) {
  using enum Merged::Mode;
  QImage picture(merged.width, merged.height, QImage::Format_RGBX64);
  if (picture.isNull()) return {};
  picture.fill(Qt::white);
  const std::span pixels(reinterpret_cast<std::uint16_t*>(picture.bits()), std::size_t(picture.sizeInBytes()) / 2);
  std::vector<std::uint8_t> alphas(merged.isTransparent ? pixels.size() / 4 : 0);
  const std::size_t colors = merged.channels.size() - merged.isTransparent;
  for (std::size_t i = 0; i < merged.channels.size(); ++i) {
    const bool isWhole = forEachRow(merged.channels[i], [&](int y, ByteSpan row) {
      const std::size_t first = std::size_t(merged.width) * std::size_t(y);
      for (int x = 0; x < merged.width; ++x) {
        const std::uint16_t sample = sampleOf(merged.depth, row, x);
        if (i < colors)
          pixels[4 * (first + std::size_t(x)) + i] = sample;
        else
          alphas[first + std::size_t(x)] = std::uint8_t((sample + 128) / 257);
      }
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
    case Lab:
      convertLabToSrgb(picture);
      break;
    case Inks:
    case Rgb:
      break;
  }
  if (liesOnWhite(pixels, alphas)) takeWhiteAway(pixels, alphas);
  if (merged.depth == 8 && merged.mode != Inks) picture.convertTo(QImage::Format_RGBX8888);
  const bool isLinear = merged.depth == 32;  // its profile says no more than that
  if (merged.mode == Inks)
    convertInksToSrgb(picture, profile);
  else if (merged.mode != Lab && !isLinear)
    convertToSrgb(picture, profile);
  if (!merged.isTransparent) return picture;
  picture.setAlphaChannel(QImage(alphas.data(), merged.width, merged.height, merged.width, QImage::Format_Alpha8));
  return picture;
}

}  // namespace psd
