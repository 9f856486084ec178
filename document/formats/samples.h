#pragma once
// Other programs keep pictures with samples of up to 32 bits. They are read as 16, because dark tones of linear light
// need more than the eight of a canvas. Floating-point samples are such light, in which 1 is white.

#include <cstdint>
#include <span>

inline constexpr int kWhiteSample = 0xffff;

inline std::uint16_t toSample(std::uint8_t value) { return std::uint16_t(value * 257); }
inline std::uint16_t toSample(std::uint16_t value) { return value; }
inline std::uint16_t toSample(std::uint32_t value) { return std::uint16_t(value >> 16); }
std::uint16_t toSample(float light);  // in the canvas's tones

void makeGrey(std::span<std::uint16_t> rgba);  // of the first sample of each four
