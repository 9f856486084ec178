#include "document/formats/jpeg_scans.h"

#include <algorithm>
#include <array>

namespace {

constexpr int kFirstFrame = 0xc0, kLastFrame = 0xcf, kNoFrames[] = {0xc4, 0xc8, 0xcc};  // tables have their numbers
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

  // Answers one of its bytes. The two of its length count, too.
  int readSegment(int wanted) {
    const int high = next(), low = next(), length = high * 256 + low;
    int found = 0;
    for (int i = 2; i < length; ++i) {
      const int byte = next();
      if (byte == kNone) break;
      if (i == wanted) found = byte;
    }
    return found;
  }

 private:
  QIODevice& file_;
  std::array<char, 16 << 10> block_;
  qint64 at_ = 0, end_ = 0;
};

}  // namespace

JpegOutline outlineOfJpeg(QIODevice& jpeg) {
  constexpr int kColorsInFrame = 7;
  const qint64 place = jpeg.pos();
  Bytes bytes(jpeg);
  JpegOutline outline;
  int marker = bytes.nextMarker();
  for (; marker != kNone && marker != kEnd && outline.scans <= kMostJpegScans; marker = bytes.nextMarker()) {
    if (marker == kScan) ++outline.scans;
    if (marker < kFirstWithLength || (marker >= kFirstRestart && marker <= kStart)) continue;
    const int colors = bytes.readSegment(kColorsInFrame);
    const bool isFrame = marker >= kFirstFrame && marker <= kLastFrame && !std::ranges::count(kNoFrames, marker);
    if (isFrame) outline.colors = colors;
  }
  outline.isWhole = marker == kEnd;
  jpeg.seek(place);
  return outline;
}
