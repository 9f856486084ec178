#pragma once
// Other programs keep pictures with samples of up to 32 bits; a canvas has eight. Floating-point samples are linear
// light, in which 1 is white.

#include <cstdint>
#include <span>

inline std::uint8_t toByte(std::uint8_t sample) { return sample; }
inline std::uint8_t toByte(std::uint16_t sample) { return std::uint8_t((sample * 255u + 32767) / 65535); }
inline std::uint8_t toByte(std::uint32_t sample) { return toByte(std::uint16_t(sample >> 16)); }
std::uint8_t toByte(float light);

void makeGrey(std::span<std::uint8_t> rgba);  // of the first byte of each four
