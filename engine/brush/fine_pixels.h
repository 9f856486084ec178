#pragma once
// A layer's pixels for as long as a stroke changes them again and again. Bytes would round each time, and in the end
// every channel by its own amount: grey turns pink.

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "engine/geometry.h"

namespace engine {

class Layer;

class FinePixels {
 public:
  using Pixel = std::array<std::uint16_t, 4>;  // premultiplied, 256 steps to one of a byte
  using Square = std::vector<Pixel>;           // bottom row first, as the layer

  static Pixel Mix(const Pixel& a, const Pixel& b, unsigned share) {  // so much of `a`, of 256
    Pixel mixed;
    for (std::size_t c = 0; c < 4; ++c) mixed[c] = std::uint16_t((a[c] * share + b[c] * (256 - share) + 128) >> 8);
    return mixed;
  }

  void Take(const Layer&);  // which nobody else changes until the next one is taken
  int width() const { return width_; }
  int height() const { return height_; }

  // A square with its lowest pixel on the left at x, y. Beyond the layer its edge goes on.
  void Read(int x, int y, int side, Square&);
  Rect Write(int x, int y, int side, const Square&);  // gives the layer's pixels that have changed
  void PutBack(Layer&, const Rect& pixels) const;

 private:
  // The layer is read where a stroke comes; unused memory is never touched. What an earlier stroke left stays where the
  // layer still has the same bytes: so the errors of many short strokes don't add up either.
  enum class Tile : std::uint8_t { Unused, Earlier, Current };
  void Refresh(int left, int bottom, int right, int top);  // up to and with the last pixel
  void RefreshTile(int column, int row, const std::uint8_t* bytes, int bytesInRow);
  void PutBack(Layer&, int left, int bottom, int right, int top) const;

  const Layer* layer_ = nullptr;
  int width_ = 0, height_ = 0, tilesInRow_ = 0;
  std::unique_ptr<Pixel[]> pixels_;
  std::vector<Tile> tiles_;
};

}  // namespace engine
