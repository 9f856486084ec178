#include "document/formats/color_profile.h"

#include <lcms2.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <memory>
#include <optional>
#include <span>
#include <thread>

namespace {

// Four samples a pixel, the last of which stays.
constexpr cmsUInt32Number kRgb = COLORSPACE_SH(PT_RGB) | CHANNELS_SH(3) | EXTRA_SH(1);
constexpr cmsUInt32Number kGrey = COLORSPACE_SH(PT_GRAY) | CHANNELS_SH(1) | EXTRA_SH(3);
constexpr cmsUInt32Number kLab = COLORSPACE_SH(PT_Lab) | CHANNELS_SH(3) | EXTRA_SH(1);
constexpr cmsUInt32Number kInks = COLORSPACE_SH(PT_CMYK) | CHANNELS_SH(4) | FLAVOR_SH(1);

using Profile = std::unique_ptr<void, decltype(&cmsCloseProfile)>;
using Transform = std::unique_ptr<void, decltype(&cmsDeleteTransform)>;

Profile openProfile(const QByteArray& bytes) {
  return {cmsOpenProfileFromMem(bytes.constData(), cmsUInt32Number(bytes.size())), cmsCloseProfile};
}

// None: the profile is damaged, or of other channels.
Transform transformToSrgb(const Profile& from, cmsUInt32Number channels, size_t bytesOfSample = 1) {
  const Profile srgb(cmsCreate_sRGBProfile(), cmsCloseProfile);
  if (!from || !srgb) return {nullptr, cmsDeleteTransform};
  // The library replaces what takes long by a coarse table, which is off by twenty levels in dark and in vivid tones.
  const bool isQuick = bytesOfSample == 1 && channels == kRgb && cmsIsMatrixShaper(from.get());
  const cmsUInt32Number depth = BYTES_SH(cmsUInt32Number(bytesOfSample));
  return {cmsCreateTransform(from.get(), channels | depth, srgb.get(), kRgb | depth, INTENT_RELATIVE_COLORIMETRIC,
                             cmsFLAGS_BLACKPOINTCOMPENSATION | (isQuick ? 0 : cmsFLAGS_NOOPTIMIZE)),
          cmsDeleteTransform};
}

// Most colours of eight bits come again and again, and finding one takes a hundredth of the time of converting it.
class KnownColors {
 public:
  explicit KnownColors(const Transform& transform)
      : transform_(transform.get()), known_(1 << kBits, {0, converted(0)}) {}

  quint32 convert(quint32 pixel) {
    Known& known = known_[pixel * 2654435761u >> (32 - kBits)];
    if (known.pixel != pixel) known = {pixel, converted(pixel)};
    return known.converted;
  }

 private:
  static constexpr int kBits = 16;
  struct Known {
    quint32 pixel, converted;
  };
  quint32 converted(quint32 pixel) const {
    cmsDoTransform(transform_, &pixel, &pixel, 1);
    return pixel;
  }

  const cmsHTRANSFORM transform_;
  std::vector<Known> known_;
};

void convert(QImage& image, const Transform& transform) {
  constexpr qint64 kPixelsWorthAThread = 1 << 16;
  uchar* const pixels = image.bits();
  std::atomic<int> next = 0;
  const auto convertRows = [&] {
    std::optional<KnownColors> colors;
    if (image.depth() == 32) colors.emplace(transform);
    for (int y = next++; y < image.height(); y = next++) {
      uchar* const row = pixels + y * image.bytesPerLine();
      if (!colors)
        cmsDoTransform(transform.get(), row, row, cmsUInt32Number(image.width()));
      else
        for (quint32& pixel : std::span(reinterpret_cast<quint32*>(row), size_t(image.width())))
          pixel = colors->convert(pixel);
    }
  };
  const qint64 helpers = std::min<qint64>(std::thread::hardware_concurrency(),
                                          qint64(image.width()) * image.height() / kPixelsWorthAThread);
  std::vector<std::jthread> threads;
  for (qint64 i = 1; i < helpers; ++i) threads.emplace_back(convertRows);
  convertRows();
}

template <class Sample>
void convertInks(QImage& inks, const QByteArray& profile) {
  constexpr qint64 kMost = std::numeric_limits<Sample>::max();
  const Transform toSrgb = transformToSrgb(openProfile(profile), kInks, sizeof(Sample));
  if (toSrgb) convert(inks, toSrgb);
  for (int y = 0; y < inks.height(); ++y) {
    const std::span row(reinterpret_cast<Sample*>(inks.scanLine(y)), size_t(inks.width()) * 4);
    for (size_t i = 0; i < row.size(); i += 4) {
      const Sample black = std::exchange(row[i + 3], kMost);
      if (toSrgb) continue;
      for (Sample& color : row.subspan(i, 3)) color = Sample((qint64(color) * black + kMost / 2) / kMost);
    }
  }
}

// Many files name sRGB in other words: rounding would only spoil their darkest tones.
bool looksLikeSrgb(const Transform& toSrgb, bool isGrey, int tolerance) {
  constexpr uchar kTones[] = {0, 12, 30, 60, 100, 150, 200, 255};
  const auto stays = [&](std::array<uchar, 4> color) {
    std::array<uchar, 4> converted{};
    cmsDoTransform(toSrgb.get(), color.data(), converted.data(), 1);
    return std::ranges::equal(std::span(color).first(3), std::span(converted).first(3),
                              [&](int before, int after) { return std::abs(before - after) <= tolerance; });
  };
  for (const uchar red : kTones)
    for (const uchar green : kTones)
      for (const uchar blue : kTones)
        if ((!isGrey || (red == green && green == blue)) && !stays({red, green, blue, 255})) return false;
  return true;
}

}  // namespace

void convertToSrgb(QImage& image, const QByteArray& profile, int tolerance) {
  if (image.isNull() || profile.isEmpty()) return;
  const Profile from = openProfile(profile);
  const bool isGrey = from && cmsGetColorSpace(from.get()) == cmsSigGrayData;
  const cmsUInt32Number channels = isGrey ? kGrey : kRgb;
  Transform toSrgb = transformToSrgb(from, channels);
  if (!toSrgb || looksLikeSrgb(toSrgb, isGrey, tolerance)) return;
  const bool isDeep = image.format() == QImage::Format_Grayscale16 || image.depth() > 32;
  if (isDeep) toSrgb = transformToSrgb(from, channels, 2);
  if (image.hasAlphaChannel())
    image.convertTo(isDeep ? QImage::Format_RGBA64 : QImage::Format_RGBA8888);
  else
    image.convertTo(isDeep ? QImage::Format_RGBX64 : QImage::Format_RGBX8888);
  if (toSrgb) convert(image, toSrgb);
}

void convertInksToSrgb(QImage& inks, const QByteArray& profile) {
  inks.depth() > 32 ? convertInks<std::uint16_t>(inks, profile) : convertInks<std::uint8_t>(inks, profile);
}

void convertLabToSrgb(QImage& lab) {
  if (const Transform toSrgb = transformToSrgb({cmsCreateLab4Profile(nullptr), cmsCloseProfile}, kLab, 2))
    convert(lab, toSrgb);
}
