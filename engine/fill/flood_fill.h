#pragma once
#include <cstdint>
#include <functional>
#include <vector>

// The region of one colour around a point of a picture.
// Pictures are rows of premultiplied RGBA bytes; row 0 is the bottom of the canvas.
namespace engine::flood_fill {

struct Region {
  std::vector<std::uint8_t> pixels;  // a byte for each: 255 where filled, else 0
  int bottom = 0, top = 0;           // the rows that it lies in
  bool startTransparent = false;
};

// Puts some rows of the picture there. A large one never lies in memory as a whole.
using ReadRows = std::function<void(int first, int count, std::uint8_t* rgba)>;

// (x, y) in pixels with y counted from the top, as a finger points; a point outside counts as the nearest one inside.
// `shares`: how much paint each pixel may take, a byte for each; those that take none are walls. Empty: all take all.
Region Find(const ReadRows& read, int width, int height, double x, double y,
            const std::vector<std::uint8_t>& shares = {});

}  // namespace engine::flood_fill
