#include "document/formats/jpeg_scans.h"

#include <array>

namespace {

constexpr int kFirstWithLength = 0xc0, kFirstRestart = 0xd0, kStart = 0xd8, kEnd = 0xd9, kScan = 0xda;
constexpr int kNone = -1;

class Bytes {
 public:
  explicit Bytes(QIODevice& file) : file_(file) {}

  int next() {
    if (at_ == end_) {
      at_ = 0;
      end_ = std::max<qint64>(file_.read(block_.data(), qint64(block_.size())), 0);
    }
    return at_ == end_ ? kNone : uchar(block_[size_t(at_++)]);
  }

  int nextMarker() {
    int byte = next();
    while (byte != kNone) {
      const bool mayFollow = byte == 0xff;
      byte = next();
      if (mayFollow && byte != 0xff && byte != 0) return byte;  // a 0 follows an FF among compressed pixels
    }
    return kNone;
  }

  void skipSegment() {  // its two bytes of length count, too
    const int high = next(), low = next();
    for (int left = high * 256 + low - 2; left > 0 && next() != kNone;) --left;
  }

 private:
  QIODevice& file_;
  std::array<char, 16 << 10> block_;
  qint64 at_ = 0, end_ = 0;
};

}  // namespace

bool hasTooManyScans(QIODevice& jpeg) {
  const qint64 place = jpeg.pos();
  Bytes bytes(jpeg);
  int scans = 0, marker = bytes.nextMarker();
  for (; marker != kNone && marker != kEnd && scans <= kMostJpegScans; marker = bytes.nextMarker()) {
    if (marker == kScan) ++scans;
    if (marker >= kFirstWithLength && (marker < kFirstRestart || marker > kStart)) bytes.skipSegment();
  }
  jpeg.seek(place);
  return scans > kMostJpegScans;
}
