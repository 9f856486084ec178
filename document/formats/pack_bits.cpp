#include "document/formats/pack_bits.h"

#include <algorithm>

namespace {

constexpr std::size_t kLongestRun = 128, kLongestLiteral = 127;
constexpr int kPadding = -128;  // a packet that stands for nothing

void appendLiterals(ByteBuffer& to, ByteSpan literals) {
  if (literals.empty()) return;
  to.push_back(std::uint8_t(literals.size() - 1));
  appendBytes(to, literals);
}

}  // namespace

ByteBuffer packedBits(ByteSpan row) {
  ByteBuffer packed;
  std::size_t written = 0, at = 0;
  const auto flush = [&] {
    appendLiterals(packed, row.subspan(written, at - written));
    written = at;
  };
  while (at < row.size()) {
    std::size_t run = 1;
    while (run < kLongestRun && at + run < row.size() && row[at + run] == row[at]) ++run;
    if (run == 1) {
      if (++at - written == kLongestLiteral) flush();
      continue;
    }
    flush();
    packed.push_back(std::uint8_t(1 - int(run)));
    packed.push_back(row[at]);
    written = at += run;
  }
  flush();
  return packed;
}

bool unpackBits(ByteSpan packed, std::span<std::uint8_t> row) {
  BigEndianReader in(packed);
  while (!row.empty()) {
    const int packet = std::int8_t(in.u8());
    if (packet == kPadding) continue;
    const auto count = std::size_t(packet < 0 ? 1 - packet : packet + 1);
    if (count > row.size()) return false;
    if (packet < 0)
      std::fill_n(row.begin(), count, in.u8());
    else
      std::ranges::copy(in.bytes(count), row.begin());
    if (in.failed()) return false;
    row = row.subspan(count);
  }
  return true;
}
