#include "document/package/png.h"

#include <png.h>
#include <zlib.h>

#include <QFile>
#include <QtEndian>
#include <array>

namespace {

constexpr int kLevel = 1;  // with the SUB filter an eighth of the time for a third more bytes
constexpr char kSignature[] = "\x89PNG\r\n\x1a\n";
constexpr int kHeaderLength = 24;  // signature, and the first chunk up to the height

void appendNumber(QByteArray& file, quint32 number) {
  char bytes[4];
  qToBigEndian(number, bytes);
  file.append(bytes, 4);
}

void appendChunk(QByteArray& file, const char* type, const QByteArray& data) {
  appendNumber(file, quint32(data.size()));
  qsizetype start = file.size();
  file.append(type, 4).append(data);
  appendNumber(file,
               quint32(crc32(0, reinterpret_cast<const Bytef*>(file.constData() + start), uInt(data.size() + 4))));
}

// colour × 255 / alpha, rounded, for every pair; a colour above its alpha can't be told apart from full.
const std::array<std::array<std::uint8_t, 256>, 256>& straightColors() {
  static const auto table = [] {
    std::array<std::array<std::uint8_t, 256>, 256> t{};
    for (int alpha = 1; alpha < 256; ++alpha)
      for (int color = 0; color < 256; ++color)
        t[size_t(alpha)][size_t(color)] = std::uint8_t(std::min(255, (color * 255 + alpha / 2) / alpha));
    return t;
  }();
  return table;
}

void unpremultiply(const std::uint8_t* from, std::uint8_t* to, int pixels) {
  const auto& table = straightColors();
  for (int i = 0; i < pixels; ++i, from += 4, to += 4) {
    const auto& straight = table[from[3]];
    to[0] = straight[from[0]], to[1] = straight[from[1]], to[2] = straight[from[2]], to[3] = from[3];
  }
}

void premultiply(std::uint8_t* pixels, std::size_t bytes) {
  for (std::size_t i = 0; i < bytes; i += 4)
    if (int alpha = pixels[i + 3]; alpha != 255)
      for (std::size_t c = i; c < i + 3; ++c) pixels[c] = std::uint8_t((pixels[c] * alpha + 127) / 255);
}

}  // namespace

bool isPictureSizeAllowed(qint64 width, qint64 height) {
  return width > 0 && height > 0 && width <= kLongestPictureSide && height <= kLongestPictureSide &&
         width * height <= mostPicturePixels;
}

QByteArray encodePng(QSize size, const Bytes& pixels) {
  std::size_t rowLength = std::size_t(size.width()) * 4;
  if (!isPictureSizeAllowed(size.width(), size.height()) || !pixels ||
      pixels->size() != rowLength * std::size_t(size.height()))
    return {};

  z_stream stream{};
  if (deflateInit(&stream, kLevel) != Z_OK) return {};
  QByteArray packed(qsizetype(deflateBound(&stream, uLong((rowLength + 1) * std::size_t(size.height())))),
                    Qt::Uninitialized);
  stream.next_out = reinterpret_cast<Bytef*>(packed.data());
  stream.avail_out = uInt(packed.size());

  std::vector<std::uint8_t> straight(rowLength), row(rowLength + 1);
  row[0] = PNG_FILTER_VALUE_SUB;
  for (int y = 0; y < size.height(); ++y) {
    unpremultiply(pixels->data() + std::size_t(y) * rowLength, straight.data(), size.width());
    std::copy_n(straight.begin(), 4, row.begin() + 1);
    for (std::size_t i = 4; i < rowLength; ++i) row[i + 1] = std::uint8_t(straight[i] - straight[i - 4]);
    stream.next_in = row.data();
    stream.avail_in = uInt(row.size());
    deflate(&stream, y + 1 == size.height() ? Z_FINISH : Z_NO_FLUSH);
  }
  packed.truncate(qsizetype(stream.total_out));
  deflateEnd(&stream);

  QByteArray header;
  appendNumber(header, quint32(size.width()));
  appendNumber(header, quint32(size.height()));
  header.append("\x08\x06\0\0\0", 5);  // 8 bits, RGBA, not interlaced
  QByteArray file(kSignature, 8);
  file.reserve(packed.size() + 64);
  appendChunk(file, "IHDR", header);
  appendChunk(file, "IDAT", packed);
  appendChunk(file, "IEND", {});
  return file;
}

std::optional<Picture> decodePng(const QByteArray& file) {
  QSize size = pngSize(file);
  if (!isPictureSizeAllowed(size.width(), size.height())) return {};
  png_image image{};
  image.version = PNG_IMAGE_VERSION;
  if (!png_image_begin_read_from_memory(&image, file.constData(), size_t(file.size()))) return {};
  image.format = PNG_FORMAT_RGBA;
  std::vector<std::uint8_t> pixels(PNG_IMAGE_SIZE(image));
  if (!png_image_finish_read(&image, nullptr, pixels.data(), 0, nullptr)) return {};
  premultiply(pixels.data(), pixels.size());
  return Picture{size, makeBytes(std::move(pixels))};
}

QSize pngSize(const QByteArray& file) {
  if (file.size() < kHeaderLength || !file.startsWith(QByteArray::fromRawData(kSignature, 8))) return {};
  auto number = [&](int at) { return qFromBigEndian<quint32>(file.constData() + at); };
  quint32 width = number(16), height = number(20);
  constexpr quint32 most = 0x7fffffff;
  return width > most || height > most ? QSize() : QSize(int(width), int(height));
}

QSize pngSizeOfFile(const QString& path) {
  QFile file(path);
  return file.open(QIODevice::ReadOnly | QIODevice::Unbuffered) ? pngSize(file.read(kHeaderLength)) : QSize();
}
