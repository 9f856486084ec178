// Buckets, lassos, masks and stickers, as the canvas uses them.
#include <gtest/gtest.h>

#include <cstring>
#include <fstream>
#include <set>

#include "engine/gl/png.h"
#include "engine/renderer.h"
#include "tests/engine/drawing.h"

namespace {

using Pixels = std::vector<std::uint8_t>;
constexpr int kWidth = Drawing::kWidth, kHeight = Drawing::kHeight;
struct Color {
  int r, g, b, a;
  friend bool operator==(const Color&, const Color&) = default;
  friend std::ostream& operator<<(std::ostream& out, const Color& c) {
    return out << c.r << ", " << c.g << ", " << c.b << ", " << c.a;
  }
};
constexpr Color kNone{0, 0, 0, 0}, kRed{255, 0, 0, 255}, kBlue{0, 0, 255, 255}, kLine{0, 0, 0, 255};

class Fills : public testing::Test {
 protected:
  Fills() { Engine_SetCurrentLayerIndex(1); }
  ~Fills() override {
    Engine_SetTesselationListener(nullptr);
    engine::Renderer().bucket.pixelsInFrame = pixelsInFrame_;
  }

  Pixels Layer(int index = 1) {
    Pixels pixels(std::size_t(kWidth) * kHeight * 4);  // an empty layer answers with nothing
    Engine_GetLayerCurrentRawData(index,
                                  hostAnswer("onLayerRawDataReady",
                                             [&](int, Bytes rgba) {
                                               if (rgba) pixels = *rgba;
                                             }),
                                  0, 0, 0);
    drawing.Frame();
    return pixels;
  }
  static Color At(const Pixels& pixels, int x, int y) {
    const auto* p = &pixels[(std::size_t(y) * kWidth + x) * 4];
    return {p[0], p[1], p[2], p[3]};
  }
  // Red on the left, a soft blue slope on the right, nothing between: no two places look alike.
  static Pixels Picture() {
    Pixels pixels(std::size_t(kWidth) * kHeight * 4);
    for (int y = 10; y < 70; ++y)
      for (int x = 20; x < 150; ++x) {
        auto* p = &pixels[(std::size_t(y) * kWidth + x) * 4];
        if (x < 60) p[0] = p[3] = 255;
        if (x >= 100) p[2] = p[3] = std::uint8_t((x - 99) * 5);
      }
    return pixels;
  }
  void SetLayer(const Pixels& pixels) {
    Engine_SetLayerBaseRawData(1, makeBytes(pixels), nullptr);
    drawing.Frame();
  }
  void Undo() {
    Engine_Undo();
    drawing.Frame();
  }
  void Drag(float ax, float ay, float bx, float by) {
    Engine_OnTouchBegan(++drawing.time, ax, ay);
    drawing.Frame();
    for (int i = 1; i <= 4; ++i) {
      Engine_OnTouchMoved(++drawing.time, ax + (bx - ax) * i / 4, ay + (by - ay) * i / 4);
      drawing.Frame();
    }
    Engine_OnTouchEnded(++drawing.time, bx, by);
    drawing.Frame();
  }
  // A lasso around a place, drawn by hand.
  void Circle(float x, float y, float radius) {
    auto at = [&](int i) { return std::pair{x + radius * std::cos(i * 0.2f), y + radius * std::sin(i * 0.2f)}; };
    Engine_OnTouchBegan(++drawing.time, at(0).first, at(0).second);
    for (int i = 1; i < 31; ++i) Engine_OnTouchMoved(++drawing.time, at(i).first, at(i).second);
    Engine_OnTouchEnded(++drawing.time, at(31).first, at(31).second);
    drawing.Frame();
  }
  void Bucket(float x, float y) {
    Engine_FillLayerWithColorAtPosition(1, {}, x, y, 1, 0, 1);
    drawing.Frame();
  }

  Drawing drawing;

 private:
  const int pixelsInFrame_ = engine::Renderer().bucket.pixelsInFrame;
};

TEST_F(Fills, TheBucketRecoloursPaintAndFillsAroundIt) {
  SetLayer(Picture());
  Engine_SetColor(0, 1, 0);
  Bucket(30, 30);
  Bucket(120, 30);
  const Pixels recoloured = Layer();
  EXPECT_EQ(At(recoloured, 30, 30), (Color{0, 255, 0, 255}));
  EXPECT_EQ(At(recoloured, 110, 30), (Color{0, 55, 0, 55})) << "a soft edge keeps its alpha";
  EXPECT_EQ(At(recoloured, 80, 30), kNone);
  Undo();
  Undo();
  EXPECT_EQ(Layer(), Picture());

  Bucket(80, 30);
  const Pixels around = Layer();
  EXPECT_EQ(At(around, 80, 30), (Color{0, 255, 0, 255}));
  EXPECT_EQ(At(around, 190, 150), (Color{0, 255, 0, 255}));
  EXPECT_EQ(At(around, 30, 30), kRed);
  EXPECT_EQ(At(around, 100, 30), (Color{0, 250, 5, 255})) << "no pale line along a soft edge";
}

// A large sheet is filled in parts. Whatever somebody does meanwhile, the drawing becomes what it would have become.
TEST_F(Fills, ALargeSheetEndsAsASmallOne) {
  auto& renderer = engine::Renderer();
  const struct {
    const char* what;
    std::function<void()> act;
  } cases[] = {{"nothing", [] {}},
               {"a stroke", [&] { drawing.Stroke(25, 25, 140, 60); }},
               {"a dot", [&] { drawing.Tap(30, 30); }},
               {"undo", [&] { Undo(); }},
               {"another tap", [&] { Bucket(120, 30); }},
               {"another colour, and an end of it", [] { Engine_SetColor(0, 0, 1), Engine_RequestFlush(); }},
               {"another layer", [] { Engine_SetCurrentLayerIndex(0); }},
               {"a layer less", [] { Engine_DeleteLayer(1); }},
               {"its layer turns", [] { Engine_FlipLayer(1, 1), Engine_SetLayerAlphaLocked(1, 1); }},
               {"a group of steps", [&] { Engine_OpenUndoGroup(), Bucket(120, 30), Engine_CloseUndoGroup(); }}};
  for (const bool animated : {false, true})
    for (const auto& [what, act] : cases)
      for (const int frames : {0, 1, 4}) {
        SCOPED_TRACE(std::string(what) + " after " + std::to_string(frames));
        const auto fill = [&](int pixelsInFrame) {
          drawing.Restart();
          renderer.bucket.pixelsInFrame = pixelsInFrame;
          renderer.context.random.seed(1);
          drawing.Take("pen.03");
          Engine_SetCurrentLayerIndex(1);
          SetLayer(Picture());
          Engine_SetColor(0, 1, 0);
          if (animated) Engine_StartFillAnimation(30, 30);
          Bucket(30, 30);
          if (animated) Engine_PlayFillAnimation();
          for (int i = 0; i < frames; ++i) drawing.Frame();
          act();
          do drawing.Frame();
          while (Engine_IsFillAnimationRunning());
          std::vector<Pixels> pictures{drawing.Pixels(), Layer()};
          while (Engine_CanUndo()) Undo(), pictures.push_back(Layer());
          return pictures;
        };
        const auto inParts = fill(kWidth * 30), atOnce = fill(kWidth * kHeight);
        ASSERT_EQ(inParts.size(), atOnce.size());
        for (std::size_t i = 0; i < inParts.size(); ++i) EXPECT_TRUE(inParts[i] == atOnce[i]) << "picture " << i;
      }
}

// Whatever moves the sheet or uncovers the view meanwhile.
TEST_F(Fills, ALargeSheetIsNeverSeenHalfFilled) {
  auto& renderer = engine::Renderer();
  const struct {
    const char* what;
    std::function<void()> act;
  } cases[] = {{"nothing", [] {}},
               {"the sheet moves", [] { Engine_SetFrame(-3, 0, kWidth, kHeight); }},
               {"the window grows", [] { Engine_OnSurfaceChanged(kWidth + 1, kHeight, 1, 1); }},
               {"the show is stopped", [] { Engine_StopFillAnimation(); }}};
  for (const int part : {1, 2})  // of the canvas's width: the layer's
    for (const bool animated : {false, true})
      for (const auto& [what, act] : cases)
        for (int frames = 0; frames < 8; ++frames) {
          drawing.Restart();
          renderer.bucket.pixelsInFrame = kWidth * 60 / part / part;
          Engine_AddLayer(kWidth / part, kHeight / part, 0);
          Engine_SetColor(0, 1, 0);
          if (animated) Engine_StartFillAnimation(kWidth / 2, kHeight / 2);
          Engine_FillLayerWithColorAtPosition(2, {}, 30, 30, 1, 0, 1);
          for (int i = 0; i < 10; ++i) {
            if (i == frames) act();
            drawing.Frame();
            if (animated && i == 0) Engine_PlayFillAnimation();
            const Pixels shown = drawing.Pixels();
            ASSERT_EQ(At(shown, 5, 5), At(shown, 5, kHeight - 5))
                << what << " after " << frames << ", frame " << i << (animated ? ", animated" : "") << ", 1/" << part;
          }
        }
}

TEST_F(Fills, GrainsAreTakenInTurnAtAnyScale) {
  const auto shades = [&](std::vector<FillGrain> grains, float scale) {
    Engine_EraseLayer(1, 0);
    Engine_FillLayerWithColorAtPosition(1, std::move(grains), 30, 30, 1, 0, scale);
    const Pixels filled = Layer();
    std::set<int> alphas;
    for (std::size_t i = 3; i < filled.size(); i += 4) alphas.insert(filled[i]);
    return alphas.size();
  };
  for (const float scale : {1.f, 0.01f, 0.f, -2.f, 1e30f, std::nanf("")})
    EXPECT_GT(shades({{"grains/cloud.noise.png:grains/charcoal.grain.png"}}, scale), scale > 1000 ? 0u : 20u) << scale;
  EXPECT_EQ(shades({{""}, {"grains/cloud.noise.png"}}, 1), 1u) << "none comes after a missing one";
}

TEST_F(Fills, ARegionMaskTellsTheBucketWhereToStop) {
  Pixels mask(std::size_t(kWidth) * kHeight * 4, 255);  // first row at the bottom
  for (int row = 0; row < 60; ++row)
    for (int x = 0; x < kWidth; ++x) mask[(std::size_t(row) * kWidth + x) * 4] = 0;
  Engine_SetMaskPixels(makeBytes(mask));
  Engine_SetMaskPixels(makeBytes(Pixels(100)));  // too short: ignored
  Engine_SetColor(1, 0, 0);
  Bucket(20, kHeight - 20);
  const Pixels filled = Layer();
  EXPECT_EQ(At(filled, 180, kHeight - 1), kRed);
  EXPECT_EQ(At(filled, 20, kHeight - 59), kRed);
  EXPECT_EQ(At(filled, 20, kHeight - 62), kNone);
}

// The regions of a page count whatever was painted on it. A guide only cuts what was found.
TEST_F(Fills, AGuideCutsARegionAndAPageBoundsIt) {
  const auto columns = [](const std::function<std::uint32_t(int x)>& colorAt) {
    Pixels pixels(std::size_t(kWidth) * kHeight * 4);
    for (std::size_t i = 0; i < pixels.size() / 4; ++i) {
      const std::uint32_t color = colorAt(int(i) % kWidth);
      std::memcpy(&pixels[4 * i], &color, 4);
    }
    return pixels;
  };
  constexpr std::uint32_t kBlack = 0xff000000, kOneRegion = 0xff0000ff, kOther = 0xff00ff00;
  const Pixels drawing = columns([](int x) { return x >= 88 && x < 92 ? kBlack : 0; });  // a line
  const Pixels guide = columns([](int x) { return x >= 40 && x < 150 ? kOneRegion : 0; });
  const Pixels page = columns([](int x) { return x < 120 ? kOneRegion : kOther; });
  const std::string file = testing::TempDir() + "page.png";
  const Bytes png = makeBytes(Engine_EncodePNG(kWidth, kHeight, page.data()));
  std::ofstream(file, std::ios::binary).write(reinterpret_cast<const char*>(png->data()), std::streamsize(png->size()));

  const struct {
    bool guide, page;
    int from, to;  // columns that are filled, but for the line
  } cases[] = {{false, false, 0, 88}, {true, false, 40, 88}, {false, true, 0, 120}, {true, true, 40, 120}};
  Engine_SetColor(1, 0, 0);
  for (const auto& c : cases) {
    SetLayer(drawing);
    Engine_SetMaskFileName(c.page ? file : "");
    Engine_SetMaskPixels(c.guide ? makeBytes(guide) : nullptr);
    Bucket(60, 80);
    const Pixels filled = Layer();
    for (int x = 2; x < kWidth; x += 4)
      EXPECT_EQ(At(filled, x, 80) == kRed, x >= c.from && x < c.to && !(x >= 88 && x < 92))
          << x << (c.guide ? ", guide" : "") << (c.page ? ", page" : "");

    Engine_SetEraseMode(1);
    Bucket(60, 80);
    const Pixels cleared = Layer();
    for (int x = 2; x < kWidth; x += 4)
      EXPECT_EQ(At(cleared, x, 80) == kNone, At(filled, x, 80) != kLine || (c.page && x < c.to))
          << x << (c.guide ? ", guide" : "") << (c.page ? ", page" : "");
    Engine_SetEraseMode(0);
  }
}

TEST_F(Fills, OnTheLowestLayerTheErasingBucketShowsThePaper) {
  const float cream[]{1, 0.95f, 0.8f, 1};
  Engine_SetPaper("papers/canvas.paper.png", cream, "", "", nullptr, 0);
  const Pixels paper = Layer(0);
  Pixels painted = paper;
  for (int y = 20; y < 60; ++y)
    for (int x = 30; x < 90; ++x) std::memcpy(&painted[(std::size_t(y) * kWidth + x) * 4], "\xff\0\0\xff", 4);
  Engine_SetLayerBaseRawData(0, makeBytes(painted), nullptr);
  Engine_SetEraseMode(1);
  Engine_FillLayerWithColorAtPosition(0, {}, 40, 40, 0.5f, 0, 1);
  EXPECT_EQ(Layer(0), paper);
  Undo();
  EXPECT_EQ(Layer(0), painted);
}

TEST_F(Fills, WhatALockKeepsOutIsNoStepAndIsTold) {
  const auto stroke = [&](float y) { return [this, y] { drawing.Stroke(30, y, 50, y); }; };
  const auto tap = [&](float y) { return [this, y] { drawing.Tap(40, y); }; };
  const auto bucket = [&](float y) { return [this, y] { Bucket(40, y); }; };
  constexpr float kPaint = 40, kNothing = 120;
  const struct {
    const char *name, *tool;
    std::function<void()> act;
    bool keptOut;
  } cases[] = {{"a line beside the paint", "marker.02", stroke(kNothing), true},
               {"a line on it", "marker.02", stroke(kPaint), false},
               {"wet paint", "watercolor.01", stroke(kNothing), true},
               {"a dot", "pen.01", tap(kNothing), true},
               {"a dot on it", "pen.01", tap(kPaint), false},
               {"a filling", "pen.01", bucket(kNothing), true},
               {"another colour", "pen.01", bucket(kPaint), false},
               {"a clearing", "pen.01", [&] { Engine_SetEraseMode(1), Bucket(40, kPaint); }, true},
               {"an eraser on paint", "eraser.02", stroke(kPaint), true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    SetLayer(Picture());
    Engine_ResetUndoStack();
    Engine_FlipLayer(1, 1);
    Undo();
    drawing.Take(c.tool);
    Engine_SetColor(0, 0, 1);
    Engine_SetLayerAlphaLocked(1, 1);
    c.act();
    EXPECT_EQ(Engine_TakeKeptOutByLock(), c.keptOut);
    EXPECT_EQ(Layer() == Picture(), c.keptOut);
    EXPECT_EQ(Engine_CanUndo(), !c.keptOut);
    EXPECT_EQ(Engine_CanRedo(), c.keptOut) << "nothing has happened since";
    Engine_SetLayerAlphaLocked(1, 0);
    c.act();
    EXPECT_FALSE(Engine_TakeKeptOutByLock());
    Engine_Dry();
  }
}

TEST_F(Fills, ALassoIsFilledAsTheHostAnswers) {
  drawing.Take("fill");
  Engine_SetColor(0, 0, 1);
  int questions = 0;
  std::function<void(const std::vector<float>&)> answer;
  Engine_SetTesselationListener(hostAnswer("onTesselationNeeded", [&](std::vector<float> outline) {
    ++questions;
    if (answer) answer(outline);
  }));

  Circle(60, 60, 30);  // no answer
  EXPECT_EQ(questions, 1);
  EXPECT_EQ(Layer(), Pixels(std::size_t(kWidth) * kHeight * 4));
  EXPECT_FALSE(Engine_CanUndo());

  answer = [](const std::vector<float>& outline) {
    const std::int64_t count = std::int64_t(outline.size() / 2);
    // The second path says more points than there are.
    Engine_SetTesselationResult({.pathCount = 2, .points = outline, .pathInfos = {{0, count}, {2, count}}});
  };
  Circle(60, 60, 30);
  const Pixels filled = Layer();
  EXPECT_EQ(At(filled, 60, 60), kBlue);
  EXPECT_EQ(At(filled, 60, 34), kBlue);
  EXPECT_EQ(At(filled, 60, 95), kNone);
  EXPECT_EQ(At(filled, 95, 60), kNone);

  // An edge of chalk reaches beyond the outline and leaves the inside full.
  answer = [](const std::vector<float>& outline) {
    Engine_SetTesselationResult({.clearFirst = true,
                                 .pathCount = 1,
                                 .points = outline,
                                 .pathInfos = {{0, std::int64_t(outline.size() / 2)}},
                                 .outlinePreset = "xmls/fill.pastel.xml"});
  };
  Circle(140, 90, 30);
  const Pixels chalk = Layer();
  EXPECT_EQ(At(chalk, 140, 90), kBlue);
  int beyond = 0;
  for (int y = 0; y < kHeight; ++y)
    for (int x = 0; x < kWidth; ++x) beyond += std::hypot(x - 140, y - 90) > 32 && At(chalk, x, y).b > 40 && x > 100;
  EXPECT_GT(beyond, 50);

  answer = [](const std::vector<float>& outline) { EXPECT_TRUE(outline.empty()) << "a tap has no outline"; };
  Engine_OnTouchBegan(++drawing.time, 60, 60);
  Engine_OnTouchEnded(++drawing.time, 60, 60);
  drawing.Frame();
  EXPECT_EQ(questions, 4);
  Undo();
  Undo();
  EXPECT_EQ(Layer(), Pixels(std::size_t(kWidth) * kHeight * 4));
}

TEST_F(Fills, AMaskErasesWhatIsBelowIt) {
  SetLayer(Picture());
  Pixels mask(std::size_t(kWidth) * kHeight * 4);  // first row on top
  std::memset(mask.data(), 255, std::size_t(kWidth) * 40 * 4);
  Engine_EraseLayerWithMask(1, makeBytes(mask));
  drawing.Frame();
  EXPECT_EQ(At(Layer(), 30, 39), kNone);
  EXPECT_EQ(At(Layer(), 30, 41), kRed);
  Undo();
  EXPECT_EQ(Layer(), Picture());
  Engine_EraseLayerWithMask(1, makeBytes(Pixels(12)));
  Engine_EraseLayerWithMask(9, makeBytes(mask));
  drawing.Frame();
  EXPECT_EQ(Layer(), Picture());
}

class Stickers : public Fills {
 protected:
  void Cut() {
    // Over the slope, with a hole of its own.
    Engine_EraseLayerWithPaths(1, 1, {105, 20, 145, 20, 145, 60, 105, 60}, {{0, 4}});
    drawing.Frame();
  }
  static int Difference(const Pixels& a, const Pixels& b) {
    int most = 0;
    for (std::size_t i = 0; i < a.size(); ++i) most = std::max(most, std::abs(a[i] - b[i]));
    return most;
  }
};

TEST_F(Stickers, LaidDownUnmovedLeavesNoTrace) {
  SetLayer(Picture());
  Drag(5, 5, 6, 6);
  const bool couldUndo = Engine_CanUndo();
  for (const bool cut : {false, true}) {
    SCOPED_TRACE(cut ? "cut" : "whole layer");
    const bool couldRedo = Engine_CanRedo();
    const auto lift = [&] {
      if (cut) return Cut();
      Engine_CreateStickerFromLayer(1);
      drawing.Frame();
    };
    lift();
    ASSERT_TRUE(Engine_HasSticker());
    EXPECT_TRUE(Engine_HasStickerMoved()) << "which says that it has not";
    EXPECT_NE(Layer(), Picture());
    Engine_CommitSticker();
    drawing.Frame();
    EXPECT_FALSE(Engine_HasSticker());
    EXPECT_EQ(Layer(), Picture());
    EXPECT_EQ(Engine_CanUndo(), couldUndo);
    EXPECT_EQ(Engine_CanRedo(), couldRedo) << "a redo would lift pixels that nothing holds";

    // Another step came after the lifting: that one stays, and so do the pixels.
    lift();
    Engine_SetLayerHidden(0, 1);
    Engine_CommitSticker();
    drawing.Frame();
    EXPECT_LE(Difference(Layer(), Picture()), 1);
    Undo();
    Undo();
    EXPECT_EQ(Layer(), Picture());
  }
}

TEST_F(Stickers, WhatChangesNothingLeavesUndoAndRedoAsTheyWere) {
  const auto cutAt = [](float x, float y) {
    Engine_EraseLayerWithPaths(1, 1, {x, y, x + 20, y, x + 20, y + 20, x, y + 20}, {{0, 4}});
  };
  const struct {
    const char* name;
    bool lifts;
    std::function<void()> act;
  } cases[] = {
      {"the whole layer", true, [] { Engine_CreateStickerFromLayer(1); }},
      {"a piece of it", true, [&] { cutAt(105, 20); }},
      {"a cut around nothing", false, [&] { cutAt(70, 20); }},
      {"a cut without an inside", false,
       [] {
         Engine_EraseLayerWithPaths(1, 1, {30, 20, 50, 40}, {{0, 2}});
       }},
  };
  const std::pair<const char*, void (*)()> ends[] = {
      {"laid down", Engine_CommitSticker}, {"undone", Engine_Undo}, {"cancelled", Engine_CancelSticker}};
  SetLayer(Picture());
  Engine_SetColor(0, 1, 0);
  Bucket(30, 30);
  const Pixels first = Layer();
  Bucket(120, 30);
  const Pixels second = Layer();
  Undo();
  for (const auto& [name, lifts, act] : cases)
    for (const auto& [how, end] : ends) {
      SCOPED_TRACE(std::string(name) + ", " + how);
      act();
      drawing.Frame();
      ASSERT_EQ(Engine_HasSticker(), lifts);
      if (lifts) end();
      drawing.Frame();
      EXPECT_EQ(Layer(), first);
      ASSERT_TRUE(Engine_CanRedo());
      Engine_Redo();
      drawing.Frame();
      EXPECT_EQ(Layer(), second);
      Undo();
      EXPECT_EQ(Layer(), first);
      Undo();
      EXPECT_EQ(Layer(), Picture()) << "no step is left behind";
      Engine_Redo();
      drawing.Frame();
    }

  // Once it has moved, it is a step like any other.
  Engine_CreateStickerFromLayer(1);
  drawing.Frame();
  Drag(30, 30, 60, 60);
  Engine_CommitSticker();
  drawing.Frame();
  EXPECT_FALSE(Engine_CanRedo());
  Undo();
  EXPECT_EQ(Layer(), first);

  // Cancelled, it takes nothing with it that was done while it floated.
  Engine_CreateStickerFromLayer(1);
  drawing.Frame();
  Drag(30, 30, 60, 60);
  Engine_SetLayerHidden(0, 1);
  Engine_CancelSticker();
  drawing.Frame();
  for (int step = 0; step < 2; ++step, Undo()) EXPECT_EQ(Layer(), first);
  EXPECT_EQ(Layer(), Picture());
}

TEST_F(Stickers, UndoOfAFloatingStickerIsOneStep) {
  Engine_SetColor(0, 1, 0);
  SetLayer(Picture());
  Bucket(30, 30);
  const Pixels before = Layer();
  Engine_CreateStickerFromLayer(1);
  drawing.Frame();
  Undo();
  EXPECT_EQ(Layer(), before);
  Undo();
  EXPECT_EQ(Layer(), Picture());
}

TEST_F(Stickers, MovesPixelByPixel) {
  SetLayer(Picture());
  Engine_CreateStickerFromLayer(1);
  drawing.Frame();
  EXPECT_FALSE(Engine_HitTestSticker(10, 30));
  ASSERT_TRUE(Engine_HitTestSticker(30, 30));
  Drag(30, 30, 45.4f, 80);
  EXPECT_FALSE(Engine_HasStickerMoved());
  Engine_CommitSticker();
  drawing.Frame();
  Pixels expected(Picture().size());
  const Pixels picture = Picture();
  for (int y = 0; y < kHeight - 50; ++y)
    std::memcpy(&expected[(std::size_t(y + 50) * kWidth + 15) * 4], &picture[std::size_t(y) * kWidth * 4],
                std::size_t(kWidth - 15) * 4);
  EXPECT_EQ(Layer(), expected);
  Undo();
  EXPECT_EQ(Layer(), Picture());
  Engine_Redo();
  drawing.Frame();
  EXPECT_EQ(Layer(), expected);
}

TEST_F(Stickers, TwoFingersLeaveACopy) {
  SetLayer(Picture());
  Engine_CreateStickerFromLayer(1);
  drawing.Frame();
  Engine_OnTouchBegan(++drawing.time, 30, 20);
  drawing.Frame();
  Engine_OnStickerTouchBegan(drawing.time, 50, 20);
  for (int i = 0; i <= 40; ++i) {
    Engine_OnTouchMoved(++drawing.time, 30, 20 + 2 * i);
    Engine_OnStickerTouchMoved(drawing.time, 50, 20 + 2 * i);
    drawing.Frame();
  }
  Engine_OnStickerTouchEnded(drawing.time, 50, 100);
  Engine_OnTouchEnded(++drawing.time, 30, 100);
  drawing.Frame();
  Engine_CommitSticker();
  drawing.Frame();
  const Pixels both = Layer();
  EXPECT_EQ(At(both, 30, 12), kRed);
  EXPECT_EQ(At(both, 30, 145), kRed);
  Undo();
  EXPECT_EQ(Layer(), Picture()) << "the copy is a step of its own";
}

TEST_F(Stickers, RemovedPixelsComeBackWithUndo) {
  SetLayer(Picture());
  Cut();
  EXPECT_TRUE(Engine_HitTestSticker(120, 30));
  EXPECT_FALSE(Engine_HitTestSticker(30, 30));
  Bytes png;
  Engine_GetStickerPNG(hostAnswer("onStickerPNGReady", [&](Bytes data) { png = data; }));
  Engine_RemoveSticker();
  drawing.Frame();
  ASSERT_TRUE(png);
  const auto image = engine::Png_Decode(*png);
  ASSERT_TRUE(image);
  EXPECT_NEAR(image->width, 40, 2);
  EXPECT_NEAR(image->height, 40, 2);
  EXPECT_EQ(At(Layer(), 120, 40), kNone);
  EXPECT_EQ(At(Layer(), 30, 30), kRed);
  Undo();
  EXPECT_EQ(Layer(), Picture());

  png = makeBytes("x", 1);
  Engine_GetStickerPNG(hostAnswer("onStickerPNGReady", [&](Bytes data) { png = data; }));
  drawing.Frame();
  EXPECT_FALSE(png) << "no sticker, no picture";
}

TEST_F(Stickers, AFlushEndsItsGesture) {
  SetLayer(Picture());
  Engine_CreateStickerFromLayer(1);
  drawing.Frame();
  Engine_OnTouchBegan(++drawing.time, 30, 20);
  drawing.Frame();
  Engine_OnTouchMoved(++drawing.time, 30, 80);
  bool answered = false;
  Engine_GetStickerPNG(hostAnswer("onStickerPNGReady", [&](Bytes) { answered = true; }));
  EXPECT_TRUE(Engine_RequestFlush());
  drawing.Frame();
  EXPECT_TRUE(answered);
}

TEST_F(Fills, AFillSpreadsFromItsPoint) {
  Engine_SetColor(1, 0, 0);
  Engine_StartFillAnimation(40, 40);
  Bucket(40, 40);
  const auto shown = [&](int x, int y) { return At(drawing.Pixels(), x, y); };
  EXPECT_NE(shown(40, 40), kRed) << "shown as it was until it plays";
  Engine_PlayFillAnimation();
  for (int i = 0; i < 8; ++i) drawing.Frame();
  EXPECT_TRUE(Engine_IsFillAnimationRunning());
  EXPECT_EQ(shown(40, 40), kRed);
  EXPECT_NE(shown(180, 150), kRed);
  for (int i = 0; i < 40; ++i) drawing.Frame();
  EXPECT_FALSE(Engine_IsFillAnimationRunning());
  EXPECT_EQ(shown(180, 150), kRed);

  Engine_StartFillAnimation(40, 40);
  Bucket(40, 40);
  Engine_PlayFillAnimation();
  Engine_DeleteLayer(Engine_GetCurrentLayerIndex());  // under the fill
  drawing.Frame();
  EXPECT_FALSE(Engine_IsFillAnimationRunning());
}

// It is only a show: whoever needs the picture meanwhile gets it whole.
TEST_F(Fills, NothingWaitsForASpreadingFill) {
  drawing.Take("pen.03");
  const auto fill = [&](float red) {
    Engine_SetColor(red, 0, 1 - red);
    Engine_StartFillAnimation(40, 40);
    Bucket(40, 40);
    Engine_StopFillAnimation();  // doesn't play yet, so there is nothing to stop
    Engine_PlayFillAnimation();
    drawing.Frame();
    EXPECT_TRUE(Engine_IsFillAnimationRunning());
  };
  const auto shown = [&](int x, int y) { return At(drawing.Pixels(), x, y); };

  fill(1);
  EXPECT_NE(shown(180, 150), kRed);
  Engine_StopFillAnimation();
  drawing.Frame();
  EXPECT_EQ(shown(180, 150), kRed);

  fill(0);
  Color inPreview{};
  Engine_GetPreviewRawData(hostAnswer("onPreviewRawDataReady", [&](Bytes rgba) { inPreview = At(*rgba, 180, 150); }), 0,
                           0, 0, 0);
  drawing.Frame();
  EXPECT_EQ(inPreview, kBlue);

  fill(1);
  Engine_SetColor(0, 0, 1);
  drawing.Begin(150, 60);
  for (float y = 70; y < 130; y += 10) drawing.Move(150, y, 1);
  drawing.Frame();
  EXPECT_GT(shown(150, 90).b, 200) << "the stroke is seen at once";
}

}  // namespace
