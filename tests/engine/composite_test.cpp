// The picture of all layers is put together from kept parts, and looks as if it were drawn anew.

#include "engine/layers/composite.h"

#include <gtest/gtest.h>

#include <functional>
#include <random>

#include "engine/gl/gl.h"
#include "engine/renderer.h"
#include "tests/engine/compare.h"
#include "tests/engine/drawing.h"

namespace {

constexpr int kWidth = Drawing::kWidth, kHeight = Drawing::kHeight, kLayers = 7;

std::vector<std::uint8_t> Picture() { return engine::Renderer().composite.Picture().ReadPixels(); }

std::vector<std::uint8_t> PictureDrawnAnew(Drawing& drawing) {
  engine::Renderer().composite.AllowJoining(false);
  engine::Renderer().DamageEverything();
  engine::Renderer().wetPaint.Changed(engine::Renderer().WholeCanvas());
  drawing.Frame();
  const auto picture = Picture();
  engine::Renderer().composite.AllowJoining(true);
  return picture;
}

TEST(Composite, KeptPartsGiveTheSamePicture) {
  const float cream[] = {0.9f, 0.8f, 0.6f, 1};
  for (unsigned seed = 0; seed < 6 && !testing::Test::HasFailure(); ++seed) {
    Drawing drawing;
    std::mt19937 random(seed);
    const auto number = [&](int below) { return int(random() % unsigned(below)); };
    const auto stroke = [&] {
      drawing.Stroke(float(number(kWidth)), float(number(kHeight)), float(number(kWidth)), float(number(kHeight)));
    };
    const auto dot = [&] { Engine_Tap(float(number(kWidth)), float(number(kHeight))); };
    const auto slide = [&] { Engine_SetLayerOpacity(3, 1, number(2) ? 1 : 0.4f); };
    if (seed % 2) Engine_SetPaper("papers/canvas.paper.png", cream, "", "", nullptr, 0);
    drawing.Take("marker.02");
    for (int i = 1; i < kLayers; ++i) {
      if (i > 1) Engine_AddLayer(0);
      drawing.Frame();
      Engine_SetCurrentLayerIndex(i);
      Engine_SetColor(float(number(10)) / 10, float(number(10)) / 10, float(number(10)) / 10);
      stroke();
    }
    const struct {
      const char* what;
      std::function<void()> act;
    } steps[] = {
        {"stroke", stroke},
        {"stroke", stroke},
        {"slider", [&] { slide(); }},
        {"dot while a slider moves", [&] { slide(), drawing.Frame(), dot(), slide(); }},
        {"undo", [] { Engine_Undo(); }},
        {"undo", [] { Engine_Undo(); }},
        {"redo", [] { Engine_Redo(); }},
        {"another layer", [&] { Engine_SetCurrentLayerIndex(number(kLayers)); }},
        {"mode", [&] { Engine_SetLayerCompositingMode(number(kLayers), number(3) ? 0 : 1); }},
        {"hide", [&] { Engine_SetLayerHidden(number(kLayers), number(2)); }},
        {"move", [&] { Engine_MoveLayer(number(kLayers), number(kLayers)); }},
        {"erase", [&] { Engine_EraseLayer(number(kLayers), 1); }},
        {"another tool",
         [&] {
           drawing.Take(std::array{"marker.02", "watercolor.01", "smudge.01", "eraser.02", "penbrush.01"}[number(5)]);
         }},
        {"rehearsal", [&] { Engine_Rehearse(number(9)); }},
        {"idle", [] {
           while (Engine_JoinNextLayers()) continue;
         }}};
    std::string done;
    for (int i = 0; i < 200 && !testing::Test::HasFailure(); ++i) {
      const auto& step = steps[number(std::size(steps))];
      step.act();
      done += std::string(done.empty() ? "" : ", ") + step.what;
      if (number(3) == 0) continue;
      drawing.Frame();
      if (number(3)) continue;  // parts are kept over several frames
      const auto picture = Picture();
      ExpectSamePicture(picture, PictureDrawnAnew(drawing), kWidth, "seed " + std::to_string(seed), 3);
      if (testing::Test::HasFailure()) ADD_FAILURE() << done;
    }
  }
}

TEST(Composite, WhatWasLiftedOffAHiddenLayerIsSeenWhileItFloats) {
  for (const int layer : {0, 1}) {
    SCOPED_TRACE(layer);
    Drawing drawing;
    drawing.Take("marker.02");
    Engine_SetCurrentLayerIndex(layer);
    Engine_SetColor(0, 0, 1);
    drawing.Stroke(40, 75, 120, 75);
    const auto isSeen = [&] {  // blue, neither paper nor what stands for none
      drawing.Frame();
      const auto picture = Picture();
      const std::uint8_t* const pixel = &picture[4 * (75 * kWidth + 80)];
      return pixel[0] < 100 && pixel[2] > 150;
    };
    ASSERT_TRUE(isSeen());
    Engine_SetLayerHidden(layer, 1);
    ASSERT_FALSE(isSeen());
    Engine_CreateStickerFromLayer(layer);
    EXPECT_TRUE(isSeen());
    Engine_CommitSticker();
    EXPECT_FALSE(isSeen());
  }
}

TEST(Composite, AHeldViewGetsALargePictureInParts) {
  constexpr int kSide = 2048;
  Drawing drawing;
  Engine_Reset();
  Engine_OnSurfaceCreated(kSide, kSide, 1, 1);
  std::mt19937 random(1);
  std::vector<std::uint8_t> paint(std::size_t(4) * kSide * kSide, 255);
  for (std::size_t i = 0; i < paint.size(); i += 4) paint[i] = std::uint8_t(random());
  Engine_HoldView();
  drawing.Frame();
  const auto before = drawing.Pixels();
  const LayerPicture picture = Engine_NewLayerPicture(kSide, kSide);
  for (int row = 0; row < kSide; row += 500) Engine_WritePictureRows(picture, makeBytes(paint), row, 500);
  Engine_SetLayerPicture(1, picture);
  Engine_SetLayerCompositingMode(1, engine::Multiply);
  drawing.Frame();
  int parts = 0;
  while (Engine_CompositeNextPart()) ++parts;
  EXPECT_GT(parts, 1);
  EXPECT_EQ(drawing.Pixels(), before) << "nothing is shown by halves";
  drawing.Frame();
  EXPECT_NE(drawing.Pixels(), before);
  EXPECT_TRUE(engine::Renderer().composite.Picture().ReadPicture() == paint) << "over white paper";
}

TEST(Composite, ABackgroundThatNobodyPaintedOnTakesNoMemory) {
  Drawing drawing;
  const float cream[] = {0.9f, 0.8f, 0.6f, 1};
  for (const std::string paper : {"", "papers/canvas.paper.png"}) {
    Engine_Reset();
    Engine_HoldView();
    Engine_OnSurfaceCreated(kWidth, kHeight, 1, 1);
    Engine_SetPaper(paper, cream, "", "", nullptr, 0);
    drawing.Frame();
    while (Engine_CompositeNextPart()) continue;
    drawing.Frame();
    const auto seen = Picture();
    const engine::Layer& background = *engine::Renderer().layers.GetLayer(0);
    const auto small = [&] {
      engine::Layer copy(kWidth / 8, kHeight / 8);
      copy.CopyPixels(background);
      return copy.ReadPixels();
    };
    const auto preview = small();
    EXPECT_FALSE(background.HasSurface());
    EXPECT_TRUE(background.ReadPixels() == seen) << paper;
    EXPECT_TRUE(background.HasSurface());
    ExpectSamePicture(preview, small(), kWidth / 8, "preview of " + paper, 2);
  }
}

}  // namespace
