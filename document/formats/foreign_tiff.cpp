#include "document/formats/foreign_tiff.h"

#include <tiffio.h>

#include <QImageReader>
#include <bit>
#include <cmath>
#include <cstring>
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
    if (tiff_ && isJpeg()) ::TIFFSetField(tiff_.get(), TIFFTAG_JPEGCOLORMODE, JPEGCOLORMODE_RGB);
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
  int firstExtraChannel() const {
    std::uint16_t count = 0;
    const std::uint16_t* kinds = nullptr;
    const bool isThere = ::TIFFGetField(tiff_.get(), TIFFTAG_EXTRASAMPLES, &count, &kinds) && count > 0;
    return isThere ? kinds[0] : EXTRASAMPLE_UNSPECIFIED;
  }
  bool isRgb() const {
    const int kind = value(TIFFTAG_PHOTOMETRIC);
    return kind == PHOTOMETRIC_RGB || (kind == PHOTOMETRIC_YCBCR && isJpeg());
  }
  // Most files come in strips of some rows, or in tiles. Some have the whole picture in one, which is in memory twice:
  // packed and unpacked.
  tmsize_t memoryForPart() const {
    const tmsize_t part = ::TIFFIsTiled(tiff_.get()) ? ::TIFFTileSize(tiff_.get()) : ::TIFFStripSize(tiff_.get());
    return part + tmsize_t(::TIFFGetStrileByteCount(tiff_.get(), 0));
  }
  tmsize_t rowLength() const { return ::TIFFScanlineSize(tiff_.get()); }
  bool readRow(void* to, int y, int channel) {
    if (!::TIFFIsTiled(tiff_.get()))
      return ::TIFFReadScanline(tiff_.get(), to, std::uint32_t(y), std::uint16_t(channel)) == 1;
    const auto row = tmsize_t(std::uint32_t(y) % value<std::uint32_t>(TIFFTAG_TILELENGTH));
    if (row == 0 && !readTiles(std::uint32_t(y), channel)) return false;
    const tmsize_t length = rowLength(), part = ::TIFFTileRowSize(tiff_.get());
    const uchar* from = tiles_.data() + row * part;
    for (tmsize_t done = 0; done < length; done += part, from += ::TIFFTileSize(tiff_.get()))
      std::memcpy(static_cast<uchar*>(to) + done, from, size_t(std::min(part, length - done)));
    return true;
  }

 private:
  bool isJpeg() const { return value(TIFFTAG_COMPRESSION) == COMPRESSION_JPEG; }

  // All that lie side by side.
  bool readTiles(std::uint32_t y, int channel) {
    constexpr tmsize_t kMostBytes = 1 << 28;
    const tmsize_t length = ::TIFFTileSize(tiff_.get());  // never 0, or the file wouldn't have opened
    const auto width = value<std::uint32_t>(TIFFTAG_TILEWIDTH), end = value<std::uint32_t>(TIFFTAG_IMAGEWIDTH);
    tiles_.clear();
    for (std::uint64_t x = 0; x < end; x += width) {
      const size_t before = tiles_.size();
      if (length > kMostBytes - tmsize_t(before)) return false;
      tiles_.resize(before + size_t(length));
      if (::TIFFReadTile(tiff_.get(), tiles_.data() + before, std::uint32_t(x), y, 0, std::uint16_t(channel)) != length)
        return false;
    }
    return true;
  }

  QIODevice& device_;
  const qint64 place_;
  std::unique_ptr<TIFF, decltype(&::TIFFClose)> tiff_{nullptr, ::TIFFClose};
  std::vector<uchar> tiles_;
};

// Its limit for a picture (photograph.cpp) may also hold for all that its library has in memory on the way.
bool isBeyondToolkit(tmsize_t bytes) {
  const tmsize_t limit = tmsize_t(QImageReader::allocationLimit()) << 20;
  return limit > 0 && bytes > limit / 2;
}

bool isGreyKind(int photometric) {
  return photometric == PHOTOMETRIC_MINISBLACK || photometric == PHOTOMETRIC_MINISWHITE;
}

struct Layout {
  int channels, bits, colors;
  bool areChannelsApart, isFloat;
  bool isZeroWhite;
  bool hasAlpha = false, isMultiplied = false;  // its colours by the alpha
};

std::uint16_t sampleAt(const Layout& layout, const std::vector<std::uint32_t>& row, size_t i) {
  const void* samples = row.data();
  switch (layout.bits) {
    case 8:
      return toSample(static_cast<const std::uint8_t*>(samples)[i]);
    case 16:
      return toSample(static_cast<const std::uint16_t*>(samples)[i]);
    default:
      if (!layout.isFloat) return toSample(row[i]);
      return std::uint16_t(std::lround(kWhiteSample * std::fmin(std::fmax(std::bit_cast<float>(row[i]), 0), 1)));
  }
}

// The colours into each pixel's first samples.
bool readChannels(Tiff& tiff, const Layout& layout, QImage& picture, std::vector<std::uint8_t>& alphas) {
  const int wanted = layout.colors + layout.hasAlpha;
  const size_t channelsInRow = layout.areChannelsApart ? 1 : size_t(layout.channels);
  const size_t length = size_t(picture.width()) * channelsInRow * size_t(layout.bits / 8);
  if (tiff.rowLength() != tmsize_t(length)) return false;
  std::vector<std::uint32_t> row(length / 4 + 1);
  for (int pass = 0; pass < (layout.areChannelsApart ? wanted : 1); ++pass)
    for (int y = 0; y < picture.height(); ++y) {
      if (!tiff.readRow(row.data(), y, pass)) return false;
      auto* const colors = reinterpret_cast<std::uint16_t*>(picture.scanLine(y));
      const size_t width = size_t(picture.width()), first = size_t(pass);
      for (size_t x = 0; x < width; ++x)
        for (size_t i = 0; i < (layout.areChannelsApart ? 1 : size_t(wanted)); ++i) {
          const std::uint16_t sample = sampleAt(layout, row, x * channelsInRow + i);
          if (first + i < size_t(layout.colors))
            colors[4 * x + first + i] = sample;
          else
            alphas[size_t(y) * width + x] = std::uint8_t((sample + 128) / 257);
        }
    }
  return true;
}

void makeColors(const Layout& layout, std::span<std::uint16_t> pixels, std::span<const std::uint8_t> alphas) {
  for (size_t i = 0; i < pixels.size() / 4; ++i)
    for (std::uint16_t& sample : pixels.subspan(4 * i, size_t(layout.colors))) {
      if (layout.isMultiplied && alphas[i] > 0)
        sample = std::uint16_t(std::min(kWhiteSample, sample * 255 / alphas[i]));
      if (layout.isZeroWhite) sample ^= kWhiteSample;
    }
}

}  // namespace

bool isForeignTiff(QIODevice& file) {
  const Tiff tiff(file);
  if (!tiff) return false;
  const int channels = tiff.value(TIFFTAG_SAMPLESPERPIXEL), bits = tiff.value(TIFFTAG_BITSPERSAMPLE);
  const int kind = tiff.value(TIFFTAG_PHOTOMETRIC), extra = tiff.firstExtraChannel();
  const bool isFloat = tiff.value(TIFFTAG_SAMPLEFORMAT) == SAMPLEFORMAT_IEEEFP;
  const bool losesAlpha = isGreyKind(kind) && extra != EXTRASAMPLE_UNSPECIFIED;
  const bool isPlain = bits >= 8 && (tiff.isRgb() || isGreyKind(kind));
  const bool roundsColors = kind == PHOTOMETRIC_RGB && bits == 8 && extra == EXTRASAMPLE_UNASSALPHA;
  return kind == PHOTOMETRIC_SEPARATED || (channels > 1 && tiff.value(TIFFTAG_PLANARCONFIG) == PLANARCONFIG_SEPARATE) ||
         (bits == 32 && (channels < 3 || !isFloat)) || losesAlpha || roundsColors ||
         (isPlain && isBeyondToolkit(tiff.memoryForPart()));
}

QImage readForeignTiff(QIODevice& file) {
  Tiff tiff(file);
  if (!tiff) return {};
  const int kind = tiff.value(TIFFTAG_PHOTOMETRIC), extra = tiff.firstExtraChannel();
  const bool hasInks = kind == PHOTOMETRIC_SEPARATED, isRgb = tiff.isRgb(), isGrey = isGreyKind(kind);
  Layout layout{tiff.value(TIFFTAG_SAMPLESPERPIXEL),
                tiff.value(TIFFTAG_BITSPERSAMPLE),
                hasInks ? 4
                : isRgb ? 3
                        : 1,
                tiff.value(TIFFTAG_PLANARCONFIG) == PLANARCONFIG_SEPARATE,
                tiff.value(TIFFTAG_SAMPLEFORMAT) == SAMPLEFORMAT_IEEEFP,
                hasInks || kind == PHOTOMETRIC_MINISWHITE};
  layout.hasAlpha = layout.channels > layout.colors && extra != EXTRASAMPLE_UNSPECIFIED;
  layout.isMultiplied = layout.hasAlpha && extra == EXTRASAMPLE_ASSOCALPHA;
  const bool isKnown = (layout.bits == 8 || layout.bits == 16 || layout.bits == 32) && (hasInks || isRgb || isGrey);
  if (!isKnown || layout.channels < layout.colors) return {};
  QImage picture(int(tiff.value<std::uint32_t>(TIFFTAG_IMAGEWIDTH)),
                 int(tiff.value<std::uint32_t>(TIFFTAG_IMAGELENGTH)), QImage::Format_RGBX64);
  if (picture.isNull()) return {};
  picture.fill(Qt::white);
  const std::span pixels(reinterpret_cast<std::uint16_t*>(picture.bits()), size_t(picture.sizeInBytes()) / 2);
  std::vector<std::uint8_t> alphas(layout.hasAlpha ? pixels.size() / 4 : 0);
  if (!readChannels(tiff, layout, picture, alphas)) return {};
  makeColors(layout, pixels, alphas);
  if (isGrey) makeGrey(pixels);
  if (layout.bits == 8 && !hasInks) picture.convertTo(QImage::Format_RGBX8888);
  hasInks ? convertInksToSrgb(picture, tiff.colorProfile()) : convertToSrgb(picture, tiff.colorProfile());
  if (layout.hasAlpha)
    picture.setAlphaChannel(
        QImage(alphas.data(), picture.width(), picture.height(), picture.width(), QImage::Format_Alpha8));
  return picture;
}
