#include "document/package/png.h"

#include <QtEndian>

#include "services/regular_file.h"

namespace {

constexpr char kSignature[] = "\x89PNG\r\n\x1a\n";
constexpr int kHeaderLength = 24;  // signature, and the first chunk up to the height

}  // namespace

QByteArray encodePng(QSize size, const Bytes& pixels) {
  std::size_t rowLength = std::size_t(size.width()) * 4;
  if (!isPictureSizeAllowed(size.width(), size.height()) || !pixels ||
      pixels->size() != rowLength * std::size_t(size.height()))
    return {};
  const auto file = Engine_EncodePNG(size.width(), size.height(), pixels->data());
  return {reinterpret_cast<const char*>(file.data()), qsizetype(file.size())};
}

std::optional<Picture> decodePng(const QByteArray& file) {
  QSize size = pngSize(file);
  if (!isPictureSizeAllowed(size.width(), size.height())) return {};
  Bytes pixels = Engine_DecodePNG({reinterpret_cast<const std::uint8_t*>(file.constData()), size_t(file.size())});
  if (!pixels) return {};
  return Picture{size, std::move(pixels)};
}

QSize pngSize(const QByteArray& file) {
  if (file.size() < kHeaderLength || !file.startsWith(QByteArray::fromRawData(kSignature, 8))) return {};
  auto number = [&](int at) { return qFromBigEndian<quint32>(file.constData() + at); };
  quint32 width = number(16), height = number(20);
  constexpr quint32 most = 0x7fffffff;
  return width > most || height > most ? QSize() : QSize(int(width), int(height));
}

QSize pngSizeOfFile(const QString& path) {
  const auto file = openRegularFile(path, kLongestFile, Links::Refuse);
  return file ? pngSize(file->read(kHeaderLength)) : QSize();
}
