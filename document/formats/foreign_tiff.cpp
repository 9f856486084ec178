#include "document/formats/foreign_tiff.h"

#include <tiffio.h>

#include <bit>
#include <cmath>
#include <memory>

#include "document/formats/color_profile.h"
#include "document/formats/samples.h"

namespace {

QIODevice& deviceOf(thandle_t handle) { return *static_cast<QIODevice*>(handle); }

toff_t seek(thandle_t handle, toff_t place, int from) {
  QIODevice& file = deviceOf(handle);
  const qint64 start = from == SEEK_CUR ? file.pos() : from == SEEK_END ? file.size() : 0;
  return file.seek(start + qint64(place)) ? toff_t(file.pos()) : toff_t(-1);
}

class Tiff {
 public:
  explicit Tiff(QIODevice& file) : device_(file), place_(file.pos()) {
    file.seek(0);
    tiff_.reset(::TIFFClientOpen(
        "", "rm", &file,  // m: not mapped
        [](thandle_t handle, void* to, tmsize_t size) {
          return tmsize_t(deviceOf(handle).read(static_cast<char*>(to), size));
        },
        [](thandle_t, void*, tmsize_t) { return tmsize_t(-1); }, seek, [](thandle_t) { return 0; },
        [](thandle_t handle) { return toff_t(deviceOf(handle).size()); }, nullptr, nullptr));
  }
  ~Tiff() {
    tiff_.reset();
    device_.seek(place_);
  }
  Tiff(const Tiff&) = delete;

  explicit operator bool() const { return !!tiff_; }

  template <class Value = std::uint16_t>
  Value value(std::uint32_t tag) const {
    Value value = 0;
    ::TIFFGetFieldDefaulted(tiff_.get(), tag, &value);
    return value;
  }
  QByteArray colorProfile() const {
    std::uint32_t length = 0;
    const char* bytes = nullptr;
    return ::TIFFGetField(tiff_.get(), TIFFTAG_ICCPROFILE, &length, &bytes) ? QByteArray(bytes, length) : QByteArray();
  }
  bool hasAlpha() const {
    std::uint16_t count = 0;
    const std::uint16_t* kinds = nullptr;
    return ::TIFFGetField(tiff_.get(), TIFFTAG_EXTRASAMPLES, &count, &kinds) && count > 0 &&
           kinds[0] == EXTRASAMPLE_UNASSALPHA;
  }
  tmsize_t rowLength() const { return ::TIFFScanlineSize(tiff_.get()); }
  bool readRow(void* to, int y, int channel) const {
    return ::TIFFReadScanline(tiff_.get(), to, std::uint32_t(y), std::uint16_t(channel)) == 1;
  }

 private:
  QIODevice& device_;
  const qint64 place_;
  std::unique_ptr<TIFF, decltype(&::TIFFClose)> tiff_{nullptr, ::TIFFClose};
};

struct Layout {
  int channels, bits, colors;
  bool areChannelsApart, isFloat;
  std::uint8_t flip;  // 255: a sample of 0 is white
};

std::uint8_t byteAt(const Layout& layout, const std::vector<std::uint32_t>& row, size_t i) {
  const void* samples = row.data();
  switch (layout.bits) {
    case 8:
      return static_cast<const std::uint8_t*>(samples)[i];
    case 16:
      return toByte(static_cast<const std::uint16_t*>(samples)[i]);
    default:
      return layout.isFloat ? std::uint8_t(std::lround(255 * std::fmin(std::fmax(std::bit_cast<float>(row[i]), 0), 1)))
                            : toByte(row[i]);
  }
}

// Each pixel's first four bytes.
bool readChannels(const Tiff& tiff, const Layout& layout, int wanted, QImage& picture) {
  const size_t channelsInRow = layout.areChannelsApart ? 1 : size_t(layout.channels);
  const size_t length = size_t(picture.width()) * channelsInRow * size_t(layout.bits / 8);
  if (tiff.rowLength() != tmsize_t(length)) return false;
  std::vector<std::uint32_t> row(length / 4 + 1);
  for (int pass = 0; pass < (layout.areChannelsApart ? wanted : 1); ++pass)
    for (int y = 0; y < picture.height(); ++y) {
      if (!tiff.readRow(row.data(), y, pass)) return false;
      uchar* to = picture.scanLine(y) + pass;
      for (size_t x = 0; x < size_t(picture.width()); ++x)
        for (size_t channel = 0; channel < (layout.areChannelsApart ? 1 : size_t(wanted)); ++channel)
          to[4 * x + channel] = byteAt(layout, row, x * channelsInRow + channel) ^ layout.flip;
    }
  return true;
}

}  // namespace

bool isForeignTiff(QIODevice& file) {
  const Tiff tiff(file);
  if (!tiff) return false;
  const int channels = tiff.value(TIFFTAG_SAMPLESPERPIXEL);
  const bool isFloat = tiff.value(TIFFTAG_SAMPLEFORMAT) == SAMPLEFORMAT_IEEEFP;
  return tiff.value(TIFFTAG_PHOTOMETRIC) == PHOTOMETRIC_SEPARATED ||
         (channels > 1 && tiff.value(TIFFTAG_PLANARCONFIG) == PLANARCONFIG_SEPARATE) ||
         (tiff.value(TIFFTAG_BITSPERSAMPLE) == 32 && (channels < 3 || !isFloat));
}

QImage readForeignTiff(QIODevice& file) {
  const Tiff tiff(file);
  if (!tiff) return {};
  const int kind = tiff.value(TIFFTAG_PHOTOMETRIC);
  const bool hasInks = kind == PHOTOMETRIC_SEPARATED, isRgb = kind == PHOTOMETRIC_RGB;
  const bool isGrey = kind == PHOTOMETRIC_MINISBLACK || kind == PHOTOMETRIC_MINISWHITE;
  const Layout layout{tiff.value(TIFFTAG_SAMPLESPERPIXEL),
                      tiff.value(TIFFTAG_BITSPERSAMPLE),
                      hasInks ? 4
                      : isRgb ? 3
                              : 1,
                      tiff.value(TIFFTAG_PLANARCONFIG) == PLANARCONFIG_SEPARATE,
                      tiff.value(TIFFTAG_SAMPLEFORMAT) == SAMPLEFORMAT_IEEEFP,
                      std::uint8_t(hasInks || kind == PHOTOMETRIC_MINISWHITE ? 255 : 0)};
  const bool isKnown = (layout.bits == 8 || layout.bits == 16 || layout.bits == 32) && (hasInks || isRgb || isGrey);
  if (!isKnown || layout.channels < layout.colors) return {};
  const bool hasAlpha = isRgb && layout.channels > 3 && tiff.hasAlpha();
  QImage picture(int(tiff.value<std::uint32_t>(TIFFTAG_IMAGEWIDTH)),
                 int(tiff.value<std::uint32_t>(TIFFTAG_IMAGELENGTH)),
                 hasAlpha ? QImage::Format_RGBA8888 : QImage::Format_RGBX8888);
  if (picture.isNull()) return {};
  picture.fill(Qt::white);
  if (!readChannels(tiff, layout, layout.colors + hasAlpha, picture)) return {};
  if (isGrey) makeGrey({picture.bits(), size_t(picture.sizeInBytes())});
  if (hasInks) convertInksToSrgb(picture, tiff.colorProfile());
  if (const QByteArray profile = tiff.colorProfile(); isRgb && !profile.isEmpty())
    convertToSrgb(picture, QColorSpace::fromIccProfile(profile));
  return picture;
}
