// A copy behaves as one layer, also across the borders of its tiles.

#include "engine/layers/layer_copy.h"

#include <gtest/gtest.h>

#include <random>

#include "tests/engine/drawing.h"

namespace {

using engine::Layer, engine::LayerCopy;
using Box = engine::DrawState::Box;

constexpr int kSide = LayerCopy::kTileSide, kWidth = kSide + 30, kHeight = 2 * kSide + 50;
constexpr Box kWhole{0, 0, kWidth, kHeight}, kAcross{kSide - 9, kSide - 7, 20, kSide + 20};

void Scribble(Layer& layer, Box box, unsigned seed) {
  std::vector<std::uint8_t> noise(std::size_t(4) * box.width * box.height);
  std::ranges::generate(noise, [random = std::mt19937(seed)]() mutable { return std::uint8_t(random()); });
  layer.WritePixels(box.x, box.y, box.width, box.height, noise.data());
}

TEST(LayerCopy, GivesBackWhatItTook) {
  const Drawing drawing;
  LayerCopy copy;  // the same for both: it is made anew for a layer that it doesn't fit
  for (const auto depth : {Layer::Depth::Bytes, Layer::Depth::HalfFloat}) {
    Layer layer(kWidth, kHeight, {}, depth);
    const auto stored = [&](const auto& from, Box box) {
      std::vector<std::uint8_t> pixels(layer.StoredSize(box), 0xee);
      from.ReadStored(box, pixels.data());
      return pixels;
    };
    Scribble(layer, kWhole, 1);
    copy.Take(layer);
    Scribble(layer, kAcross, 2);
    copy.Take(layer, kAcross);
    const auto taken = stored(layer, kWhole);
    EXPECT_EQ(stored(copy, kWhole), taken);
    EXPECT_EQ(stored(copy, kAcross), stored(layer, kAcross));

    Scribble(layer, kAcross, 3);
    copy.PutBack(layer, kAcross);
    EXPECT_EQ(stored(layer, kWhole), taken);

    copy.TakeLater(layer);
    copy.KeepBeforeChange(kAcross);
    Scribble(layer, kAcross, 4);
    EXPECT_EQ(stored(copy, kWhole), taken);
    copy.PutBack(layer, kWhole);
    EXPECT_EQ(stored(layer, kWhole), taken);

    layer.Clear();
    copy.TakeEmpty(layer);
    EXPECT_EQ(stored(copy, kWhole), stored(layer, kWhole));
  }
}

}  // namespace
