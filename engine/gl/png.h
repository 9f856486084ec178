#pragma once
// PNG in and out of memory. Rows are tightly packed, the first one on top.

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace engine {

struct Image {
  int width = 0, height = 0;
  int channels = 4;  // 4: premultiplied RGBA; 1: a grey picture; 2: grey with alpha
  std::vector<std::uint8_t> pixels;

  void ExpandToRGBA();  // grey becomes opaque grey
};

constexpr int kLargestImage = 16384;  // pixels a side

std::optional<Image> Png_Decode(std::span<const std::uint8_t> file);
// From premultiplied RGBA. Fast rather than small. Empty when it can't be done.
std::vector<std::uint8_t> Png_EncodeRGBA(int width, int height, const std::uint8_t* pixels);

}  // namespace engine
