#pragma once
#include <cstdint>
#include <vector>

// The region of one colour around a point of a picture.
// Pictures are rows of premultiplied RGBA bytes; row 0 is the bottom of the canvas.
namespace engine::flood_fill {

struct Region {
  std::vector<std::uint8_t> pixels;  // RGBA, 255 in all four bytes where filled, else 0
  bool startTransparent = false;
};

// (x, y) in pixels with y counted from the top, as a finger points; a point outside counts as the nearest one inside.
Region Mask(const std::uint8_t* rgba, int width, int height, double x, double y);

}  // namespace engine::flood_fill
