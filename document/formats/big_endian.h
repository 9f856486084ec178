#pragma once
// Reading and writing the big-endian numbers of other programs' files. No Qt: the readers are fuzzed on their own.

#include <bit>
#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

using ByteSpan = std::span<const std::uint8_t>;
using ByteBuffer = std::vector<std::uint8_t>;

// Never reads beyond its bytes: what lies there reads as zero, and the reader has failed from then on.
class BigEndianReader {
 public:
  explicit BigEndianReader(ByteSpan bytes) : rest_(bytes) {}

  bool failed() const { return failed_; }
  std::size_t left() const { return rest_.size(); }

  ByteSpan bytes(std::uint64_t count) {
    if (count > rest_.size()) {
      failed_ = true;
      rest_ = {};
      return {};
    }
    const ByteSpan taken = rest_.first(count);
    rest_ = rest_.subspan(count);
    return taken;
  }
  void skip(std::uint64_t count) { bytes(count); }
  std::string_view text(std::uint64_t count) {
    const ByteSpan taken = bytes(count);
    return {reinterpret_cast<const char*>(taken.data()), taken.size()};
  }
  ByteSpan section() { return bytes(u32()); }  // its length stands before it

  std::uint8_t u8() { return std::uint8_t(number(1)); }
  std::uint16_t u16() { return std::uint16_t(number(2)); }
  std::uint32_t u32() { return number(4); }
  std::int16_t i16() { return std::int16_t(u16()); }
  std::int32_t i32() { return std::int32_t(u32()); }
  float f32() { return std::bit_cast<float>(u32()); }

 private:
  std::uint32_t number(int length) {
    std::uint32_t value = 0;
    for (const std::uint8_t byte : bytes(std::size_t(length))) value = value << 8 | byte;
    return value;
  }

  ByteSpan rest_;
  bool failed_ = false;
};

inline void appendValue(ByteBuffer& to, std::uint64_t value, int length) {
  for (int byte = length - 1; byte >= 0; --byte) to.push_back(std::uint8_t(value >> 8 * byte));
}
inline void appendText(ByteBuffer& to, std::string_view text) { to.insert(to.end(), text.begin(), text.end()); }
inline void appendBytes(ByteBuffer& to, ByteSpan bytes) { to.insert(to.end(), bytes.begin(), bytes.end()); }
