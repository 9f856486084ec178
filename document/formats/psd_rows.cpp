#include "document/formats/psd_rows.h"

#define ZLIB_CONST
#include <zlib.h>

#include <algorithm>
#include <numeric>

#include "document/formats/pack_bits.h"

namespace psd {
namespace {

class Inflater {
 public:
  explicit Inflater(ByteSpan data) {
    stream_.next_in = data.data();
    stream_.avail_in = uInt(data.size());
    inflateInit(&stream_);  // after a failure every inflate() fails
  }
  ~Inflater() { inflateEnd(&stream_); }
  Inflater(const Inflater&) = delete;

  bool fill(std::span<std::uint8_t> row) {
    stream_.next_out = row.data();
    stream_.avail_out = uInt(row.size());
    const int result = inflate(&stream_, Z_SYNC_FLUSH);
    return (result == Z_OK || result == Z_STREAM_END) && stream_.avail_out == 0;
  }

 private:
  z_stream stream_{};
};

}  // namespace

bool forEachRow(const Plane& plane, const std::function<void(int, ByteSpan)>& visit) {
  BigEndianReader data(plane.data), lengths(plane.rowLengths);
  Inflater inflater(plane.data);
  ByteBuffer row(std::size_t(plane.box.width));
  const auto readRow = [&] {
    switch (plane.compression) {
      case Compression::Raw:
        std::ranges::copy(data.bytes(row.size()), row.begin());
        return !data.failed();
      case Compression::PackBits:
        return unpackBits(data.bytes(lengths.u16()), row);
      case Compression::Zip:
        return inflater.fill(row);
      case Compression::ZipWithPrediction:  // each byte is its difference from the one before
        if (!inflater.fill(row)) return false;
        std::partial_sum(row.begin(), row.end(), row.begin());
        return true;
    }
    return false;
  };
  for (int y = 0; y < plane.box.height; ++y) {
    if (!readRow()) return false;
    visit(plane.box.top + y, row);
  }
  return true;
}

}  // namespace psd
