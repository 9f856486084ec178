#include "services/data/compression.h"

#define ZLIB_CONST
#include <zlib.h>

#include <QScopeGuard>
#include <limits>

namespace {

constexpr int kZlib = MAX_WBITS, kGzip = MAX_WBITS + 16, kEither = MAX_WBITS + 32;
constexpr int kMemoryLevel = 8;

// Calls `step` until the stream ends.
template <class Step>
std::optional<QByteArray> run(z_stream& stream, const QByteArray& data, qsizetype largest, Step step) {
  if (data.isEmpty()) return data;
  if (data.size() > std::numeric_limits<uInt>::max()) return {};
  stream.next_in = reinterpret_cast<const Bytef*>(data.constData());
  stream.avail_in = uInt(data.size());
  QByteArray output;
  int status = Z_OK;
  while (status == Z_OK) {
    char chunk[1 << 14];
    stream.next_out = reinterpret_cast<Bytef*>(chunk);
    stream.avail_out = sizeof chunk;
    status = step();
    output.append(chunk, qsizetype(sizeof chunk - stream.avail_out));
    if (output.size() > largest) return {};
  }
  return status == Z_STREAM_END ? std::optional(output) : std::nullopt;
}

std::optional<QByteArray> deflated(const QByteArray& data, int wrapper) {
  z_stream stream{};
  if (deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, wrapper, kMemoryLevel, Z_DEFAULT_STRATEGY) != Z_OK)
    return {};
  const QScopeGuard end([&] { deflateEnd(&stream); });
  return run(stream, data, std::numeric_limits<qsizetype>::max(), [&] { return deflate(&stream, Z_FINISH); });
}

std::optional<QByteArray> inflated(const QByteArray& data, int wrapper, qsizetype largest) {
  z_stream stream{};
  if (inflateInit2(&stream, wrapper) != Z_OK) return {};
  const QScopeGuard end([&] { inflateEnd(&stream); });
  return run(stream, data, largest, [&] { return inflate(&stream, Z_SYNC_FLUSH); });
}

}  // namespace

std::optional<QByteArray> zlibDeflate(const QByteArray& data) { return deflated(data, kZlib); }
std::optional<QByteArray> gzipDeflate(const QByteArray& data) { return deflated(data, kGzip); }
std::optional<QByteArray> zlibInflate(const QByteArray& data, qsizetype largest) {
  return inflated(data, kZlib, largest);
}
std::optional<QByteArray> gzipInflate(const QByteArray& data, qsizetype largest) {
  return inflated(data, kEither, largest);
}

quint32 crc32(const QByteArray& data) {
  return quint32(crc32_z(0, reinterpret_cast<const Bytef*>(data.constData()), size_t(data.size())));
}
