// Where paint may go and how much of it arrives: regions, locks, translucent layers, mirrors and dots.
#include <gtest/gtest.h>

#include "engine/renderer.h"
#include "tools/src/player.h"

namespace {

constexpr int kSide = 120;
using Pixels = std::vector<std::uint8_t>;

int LargestDifference(const Pixels& a, const Pixels& b) {
  int most = 0;
  for (std::size_t i = 0; i < a.size(); ++i) most = std::max(most, std::abs(a[i] - b[i]));
  return most;
}

class PaintRules : public testing::Test {
 protected:
  PaintRules() { Play("canvas 120 120"); }
  ~PaintRules() override {
    Engine_SetRuler(nullptr);
    ShaderProgram_SetFolder("");
  }

  void Play(std::string script) {
    std::ranges::replace(script, ';', '\n');
    player.Play(script);
  }
  void TakeTestTool(const std::string& name) {
    player.Load(Offscreen::Assets() + "/../tests/engine/tools/" + name + ".xml");
  }
  Pixels Layer(int index = 1) {
    Pixels pixels = player.LayerPixels(index);
    pixels.resize(4 * kSide * kSide);
    return pixels;
  }
  static int Alpha(const Pixels& pixels, int x, int y) { return pixels[4 * (y * kSide + x) + 3]; }
  static int Count(const std::function<bool(int x, int y)>& counts) {
    int count = 0;
    for (int i = 0; i < kSide * kSide; ++i) count += counts(i % kSide, i / kSide);
    return count;
  }
  int Painted(int left = 0, int right = kSide) {
    const Pixels pixels = Layer();
    return Count([&](int x, int y) { return x >= left && x < right && Alpha(pixels, x, y) > 40; });
  }
  // Red, premultiplied, as strong as told.
  static Bytes Red(const std::function<double(int x, int y)>& strength) {
    Pixels pixels(4 * kSide * kSide);
    for (int i = 0; i < kSide * kSide; ++i)
      pixels[4 * i] = pixels[4 * i + 3] = std::uint8_t(255 * std::clamp(strength(i % kSide, i / kSide), 0., 1.));
    return makeBytes(pixels);
  }
  void Lay(const Bytes& picture) {
    Engine_SetLayerBaseRawData(1, picture, nullptr);
    Play("frame");
  }
  void Mask(const Bytes& mask) {
    ShaderProgram_SetFolder("shaders~coloring/");
    Engine_SetMaskPixels(mask);
    Play("frame");
  }
  const Bytes everywhere = Red([](int, int) { return 1; }), leftHalf = Red([](int x, int) { return x < 60; });

  Player player;
};

TEST_F(PaintRules, FillingATranslucentLayerLeavesItsOtherPixelsAlone) {
  Lay(Red([](int x, int) { return x < 40 || x > 80; }));
  Play("layeropacity 1 0.5; color 0 0 1");
  Engine_SetStrokeCompositingMode(5);
  Play("bucket 1 20 60");
  EXPECT_EQ(Alpha(Layer(), 100, 60), 255);
  Engine_BlendLayerWithRawData(1, leftHalf, 1, GL_ONE_MINUS_SRC_ALPHA, 0, 0, 0);
  EXPECT_EQ(Alpha(Layer(), 100, 60), 255);

  const Pixels shown = player.Pixels();
  Engine_StartFillAnimation(5, 5);
  Play("bucket 1 60 60");
  EXPECT_LE(LargestDifference(player.Pixels(), shown), 2);
}

TEST_F(PaintRules, TheBucketKeepsToTheLock) {
  Lay(leftHalf);
  Play("lock 1 1; color 0 0 1; bucket 1 100 60; bucket 1 20 60");
  EXPECT_EQ(Painted(60), 0);
  EXPECT_EQ(Layer()[4 * (60 * kSide + 20) + 2], 255);
}

TEST_F(PaintRules, APictureArrivesWholeWhereverTheLastStrokeWasAndAlsoWithTheEraserOn) {
  for (const bool maskStays : {true, false}) {
    Mask(leftHalf);
    Play("clear 1; preset pen.03; stroke 10,10 40,40; preset cutter; erase 1");
    if (!maskStays) Mask(nullptr);
    Engine_SetRenderLayerWithRawData(everywhere, 0, nullptr, 0, 0);
    Engine_ApplyStrokeToMainLayer();
    EXPECT_EQ(Painted(), kSide * kSide) << maskStays;
  }
}

TEST_F(PaintRules, ErasersAndSmudgesStayInTheirRegion) {
  Mask(leftHalf);
  for (const std::string tool : {"eraser.02", "smudge.01"}) {
    Lay(Red([](int x, int) { return x / 8 % 2; }));
    const Pixels before = Layer();
    Play("preset " + tool + "; stroke 10,60 110,60");
    const Pixels after = Layer();
    const auto changed = [&](int x, int y) { return Alpha(before, x, y) != Alpha(after, x, y); };
    EXPECT_GT(Count(changed), 200) << tool;
    EXPECT_EQ(Count([&](int x, int y) { return x >= 60 && changed(x, y); }), 0) << tool;
  }
}

TEST_F(PaintRules, ErasingAndSmudgingWhereNothingIsLeavesUndoAndRedoAsTheyWere) {
  const auto corners = Red([](int x, int y) { return (x < 30 && y < 30) || (x > 90 && y > 90); });
  for (const std::string stroke :
       {"preset eraser.02; stroke 10,110 110,10", "preset eraser.02; tap 60 60",
        "preset smudge.01; stroke 10,110 110,10", "preset pen.03; erase 1; stroke 10,110 110,10"})
    for (const auto& there : {Bytes(), corners}) {
      SCOPED_TRACE(stroke + (there ? ", between paint" : ""));
      Play("erase 0; clear 1");
      if (there) Lay(there);
      Play("preset pen.03; stroke 20,20 25,25; stroke 10,110 110,10");
      const Pixels painted = Layer();
      Play("undo");
      const Pixels before = Layer();
      Play(stroke + "; redo");
      EXPECT_TRUE(Layer() == painted);
      Play(stroke);
      EXPECT_FALSE(Layer() == painted);
      Play("undo");
      EXPECT_TRUE(Layer() == painted) << "where something is it is a step";
      Play("undo");
      EXPECT_TRUE(Layer() == before) << "and the only one";
    }
}

TEST_F(PaintRules, AStrokeFromBesideTheSheetTakesTheRegionWhereItEnters) {
  Pixels regions(4 * kSide * kSide, 255);  // yellow on the left, magenta on the right
  for (int i = 0; i < kSide * kSide; ++i) regions[4 * i + (i % kSide < 60 ? 2 : 1)] = 0;
  Mask(makeBytes(regions));
  const struct {
    std::string way;
    bool left;
  } cases[] = {{"-40,60,1 110,60,1", true},
               {"160,60,1 10,60,1", false},
               {"30,-50,1 30,40,1 110,60,1", true},
               {"-40,-30,1 90,-30,1 90,60,1 10,60,1", false}};
  for (const auto& [way, left] : cases) {
    Play("clear 1; preset penbrush.01; stroke " + way);
    EXPECT_GT(left ? Painted(0, 60) : Painted(60), 50) << way;
    EXPECT_EQ(left ? Painted(61) : Painted(0, 59), 0) << way;
  }
}

TEST_F(PaintRules, PaintFadesAtASmoothEdgeOfItsRegion) {
  Mask(Red([](int x, int) { return x == 60 ? 0.5 : x < 60; }));
  Play("preset penbrush.01; stroke 10,60,1 110,60,1");
  const Pixels pixels = Layer();
  EXPECT_EQ(Alpha(pixels, 59, 60), 255);
  EXPECT_NEAR(Alpha(pixels, 60, 60), 127, 2);
  EXPECT_EQ(Alpha(pixels, 61, 60), 0);
}

TEST_F(PaintRules, ABrushThatErasesTheBackgroundBringsThePaperBack) {
  Play("paper papers/canvas.paper.png; current 0");
  const Pixels paper = Layer(0), shown = player.Pixels();
  Play("preset pen.01; stroke 30,60 90,60; preset penbrush.01; erase 1");
  Play("down 9000 5 60 1; move 9010 60 60 1; move 9020 110 60 1; move 9200 115 60 1; move 9400 116 60 1");
  EXPECT_LE(LargestDifference(player.Pixels(), shown), 2);
  Play("up 9410 116 60 1; frame");
  EXPECT_LE(LargestDifference(Layer(0), paper), 2);
}

TEST_F(PaintRules, AMirrorImageIsAsBroadAsItsStroke) {
  Engine_SetRuler([](ViewPoint at) { return std::vector<ViewPoint>{at, {kSide - at.x, at.y}}; });
  for (const std::string tool : {"paint.01", "marker.01", "ink.02", "pixelator.01"}) {
    Play("clear 1; preset " + tool + "; stroke 17,21 42,75");
    EXPECT_GT(Painted(0, 60), 50) << tool;
    EXPECT_NEAR(Painted(60), Painted(0, 60), Painted(0, 60) / 20) << tool;
  }
}

// There it is quick along the line, though its own way is short.
TEST_F(PaintRules, ALineOnARoundGuideIsWholeWhereTheFingerCutsAcross) {
  constexpr double kMiddle = kSide / 2., kRadius = 45;
  Engine_SetRuler([](ViewPoint at) {
    const double x = at.x - kMiddle, y = at.y - kMiddle, stretch = kRadius / std::hypot(x, y);
    return std::vector<ViewPoint>{{float(kMiddle + stretch * x), float(kMiddle + stretch * y)}};
  });
  TakeTestTool("dots");
  Play("stroke 20,55,1 100,55,1");
  const Pixels layer = Layer();
  for (double angle = 0.5; angle < 2.6; angle += 0.02)
    EXPECT_GT(Alpha(layer, int(kMiddle + kRadius * std::cos(angle)), int(kMiddle - kRadius * std::sin(angle))), 200)
        << angle;
}

// Whatever a finger does to two paints, only mixtures of them can come of it.
TEST_F(PaintRules, SmudgingMakesNoNewColours) {
  using Paint = std::array<double, 4>;
  const Paint blue{40, 80, 200, 255}, peach{250, 200, 170, 255}, grey{153, 153, 153, 255}, nothing{};
  const Paint veil{60, 30, 10, 100};
  const struct {
    const char* name;
    Paint left, right;
    bool locked;
  } cases[]{{"blue into peach", blue, peach, false},
            {"grey into nothing", grey, nothing, false},
            {"a veil into nothing", veil, nothing, false},
            {"blue into a veil", blue, veil, false},
            {"blue into peach, locked", blue, peach, true}};
  for (const std::string tool : {"smudge.01", "smudge.02", "smudge.03"})
    for (const auto& [name, left, right, locked] : cases) {
      Pixels picture(4 * kSide * kSide);
      for (int i = 0; i < kSide * kSide; ++i)
        for (int c = 0; c < 4; ++c) picture[4 * i + c] = std::uint8_t((i % kSide < 60 ? left : right)[c]);
      Play("lock 1 0");
      Lay(makeBytes(picture));
      Play("lock 1 " + std::to_string(locked) + "; preset " + tool);
      for (int i = 0; i < 12; ++i) Play("stroke 30,60 100,62 30,58 110,60");
      double farthest = 0, length = 0;
      for (int c = 0; c < 4; ++c) length += std::pow(right[c] - left[c], 2);
      const Pixels pixels = Layer();
      int mixtures = 0;
      for (int i = 0; i < kSide * kSide; ++i) {
        double share = 0;
        for (int c = 0; c < 4; ++c) share += (pixels[4 * i + c] - left[c]) * (right[c] - left[c]) / length;
        mixtures += share > 0.2 && share < 0.8;
        for (int c = 0; c < 4; ++c)
          farthest = std::max(farthest, std::abs(left[c] + share * (right[c] - left[c]) - pixels[4 * i + c]));
      }
      EXPECT_LE(farthest, 1.5) << tool << ", " << name;
      EXPECT_GT(mixtures, 50) << tool << ", " << name;
    }
}

TEST_F(PaintRules, AMirroredFingerSmudgesAsWell) {
  Engine_SetRuler([](ViewPoint at) { return std::vector<ViewPoint>{at, {kSide - at.x, at.y}}; });
  for (const std::string tool : {"smudge.01", "smudge.03"}) {
    Lay(Red([](int, int y) { return y / 12 % 2; }));
    const Pixels before = Layer();
    Play("preset " + tool + "; stroke 20,15 40,100");
    const Pixels after = Layer();
    const auto at = [&](int x, int y) { return Alpha(after, x, y); };
    EXPECT_GT(Count([&](int x, int y) { return x < 60 && std::abs(at(x, y) - Alpha(before, x, y)) > 20; }), 300);
    EXPECT_LT(Count([&](int x, int y) { return x < 60 && std::abs(at(x, y) - at(kSide - 1 - x, y)) > 20; }), 20)
        << tool << ": both halves are the same";
    Play("undo");
    EXPECT_EQ(Layer(), before) << tool;
  }
}

TEST_F(PaintRules, AMarkerReachesItsOwnColourAndStaysThere) {
  const int ink[]{77, 153, 51};
  const auto seen = [this](int c) { return int(player.Pixels()[4 * (60 * kSide + 60) + c]); };
  for (const std::string tool : {"marker.01", "marker.02", "marker.03"})
    for (const std::string layer : {"0", "1"}) {
      Play("clear 0; clear 1; current " + layer + "; preset " + tool + "; color 0.302 0.6 0.2");
      for (int i = 0; i < 8; ++i) Play("stroke 10,60,1 110,60,1");
      for (int c = 0; c < 3; ++c) EXPECT_NEAR(seen(c), ink[c], 6) << tool << " on layer " << layer;
      Play("color 0.9 0.4 0.1; stroke 10,60,1 110,60,1; stroke 10,60,1 110,60,1");
      EXPECT_LT(seen(1), ink[1] - 20) << tool << " darkens another colour";
      EXPECT_LE(seen(0), ink[0] + 6) << tool << " covers nothing";
    }
}

// A flick of 75 points within 60 ms.
TEST_F(PaintRules, AQuickStrokeReachesFromWhereThePenWasSetToWhereItLeft) {
  for (const std::string tool : {"pen.01", "pencil.01", "ink.01"})
    for (const bool frames : {false, true}) {
      Play("clear 1; preset " + tool + "; down 9000 20 60 0.8");
      for (int i = 1; i < 8; ++i) {
        Play("move " + std::to_string(9000 + 8 * i) + " " + std::to_string(20 + 10 * i) + " 60 0.8");
        if (frames) Play("frame");
      }
      Play("up 9062 95 60 0.8; frame");
      const Pixels pixels = Layer();
      int first = kSide, last = 0;
      for (int i = 0; i < kSide * kSide; ++i)
        if (pixels[4 * i + 3] > 25) first = std::min(first, i % kSide), last = std::max(last, i % kSide);
      EXPECT_NEAR(first, 20, 2.5) << tool;
      EXPECT_NEAR(last, 95, 2.5) << tool;
    }
}

// The end of a mouse's line is drawn again when it has gone on. Nothing of what was shown before may stay.
TEST_F(PaintRules, AMouseDrawsTheSameLineHoweverOftenItWasShown) {
  for (const std::string tool :
       {"pen.01", "penbrush.01", "marker.01", "pencil.01", "pastel.01", "paint.02", "eraser.01"}) {
    Pixels seen[2];
    for (const bool frames : {false, true}) {
      Play("clear 1; preset pen.01; color 0.8 0.2 0.1" + std::string(tool == "eraser.01" ? "; bucket 1 5 5" : ""));
      Play("preset " + tool + "; color 0.1 0.2 0.8");
      auto& renderer = engine::Renderer();
      renderer.preset.brush().SetStrokeState(engine::StrokeState(2, 7));  // the same grains and jitters
      renderer.context.random.seed(7);
      for (int i = 0; i < 50; ++i) {
        const int x = 12 + 2 * i, y = int(60 + 40 * std::sin(i * 0.2));
        Play((i == 0   ? "down "
              : i < 49 ? "move "
                       : "up ") +
             std::to_string(9000 + 8 * i) + " " + std::to_string(x) + " " + std::to_string(y) +
             (frames ? "; frame" : ""));
      }
      Play("frame");
      seen[frames] = Layer();
    }
    EXPECT_LE(LargestDifference(seen[0], seen[1]), 3) << tool;
  }
}

TEST_F(PaintRules, EveryMirrorImageStaysInTheRegionWhereItBegan) {
  Pixels page(4 * kSide * kSide);  // regions side by side, 30 pixels wide; the last begins with a line
  for (int i = 0; i < kSide * kSide; ++i)
    if (const int x = i % kSide; x < 90 || x > 92) page[4 * i] = std::uint8_t(60 * (1 + x / 30)), page[4 * i + 3] = 255;
  Engine_SetRuler([](ViewPoint at) { return std::vector<ViewPoint>{at, {kSide - at.x, at.y}}; });
  const auto painted = [this](int region) { return Painted(30 * region, 30 * region + 30); };
  for (const std::string tool : {"paint.01", "watercolor.01", "pixelator.01"}) {
    Mask(makeBytes(page));
    Play("clear 1; preset " + tool + "; stroke 20,20 40,100; dry; frame");
    EXPECT_GT(painted(0), 50) << tool;
    EXPECT_GT(painted(3), 50) << tool;
    EXPECT_EQ(painted(1) + painted(2), 0) << tool;
    Play("clear 1; stroke 28,60 20,60 28,60; dry; frame");  // the image begins on the line
    EXPECT_GT(painted(0), 50) << tool;
    EXPECT_EQ(painted(1) + painted(2) + painted(3), 0) << tool;
  }
  Engine_SetRuler(nullptr);
  Play("clear 1; stroke 20,20 110,100");
  EXPECT_EQ(painted(3), 0) << "the page has its own regions again";
}

TEST_F(PaintRules, AMirrorImageStaysOutOfTheRegionOfItsStroke) {
  Pixels page(4 * kSide * kSide);  // a chessboard: below the two lies, for each, the region of the other
  for (int i = 0; i < kSide * kSide; ++i) {
    const bool left = i % kSide < 60, above = i / kSide < 60;
    page[4 * i] = left == above ? 60 : 120, page[4 * i + 3] = 255;
  }
  Mask(makeBytes(page));
  Engine_SetRuler([](ViewPoint at) { return std::vector<ViewPoint>{at, {kSide - at.x, at.y}}; });
  Play("clear 1; preset pen.03; stroke 30,30 30,90; dry; frame");
  const Pixels pixels = Layer();
  for (const int x : {30, 90}) {
    EXPECT_GT(Alpha(pixels, x, 45), 200) << x;
    EXPECT_EQ(Alpha(pixels, x, 75), 0) << x;
  }
}

TEST_F(PaintRules, EveryTouchLeavesADot) {
  for (const std::string tool : {"watercolor.01", "penbrush.03", "ink.04", "paint.05.chinese", "ink.01", "ink.05",
                                 "penbrush.02.taper", "watercolor.chinese.ink"}) {
    Play("clear 1; preset " + tool + "; erase 1; stroke 10,10 30,10; erase 0; tap 60 60; dry");
    const int tap = Painted();
    EXPECT_GT(tap, 8) << tool;
    for (const std::string way : {"60,60,0.5", "60,60,0.5 62,60,0.5"}) {
      Play("clear 1; stroke " + way + "; dry");
      EXPECT_GT(Painted(), tap / 2) << tool << " " << way;
    }
  }
}

TEST_F(PaintRules, AnEraserThatLeavesPaintWetTakesOnlyThat) {
  Play("preset pen.03; stroke 40,10 40,110; preset watercolor.01; stroke 10,60,1 110,60,1");
  const Pixels wet = Layer();
  TakeTestTool("wet-eraser");
  Play("stroke 20,60 100,60");
  EXPECT_EQ(Alpha(Layer(), 70, 60), 0);
  EXPECT_GT(Alpha(Layer(), 40, 60), 200);
  Play("undo");
  EXPECT_LE(LargestDifference(Layer(), wet), 3);
  Play("dry; stroke 20,60 100,60");
  EXPECT_EQ(Alpha(Layer(), 40, 60), 0);
}

TEST_F(PaintRules, AStrokeIsTheSameAfterAnyPause) {
  const auto flickAt = [&](int time) {
    Play("clear 1; down " + std::to_string(time) + " 10 60");
    for (int i = 1; i <= 8; ++i)
      Play("move " + std::to_string(time + 8 * i) + " " + std::to_string(10 + 12 * i) + " 60");
    Play("up " + std::to_string(time + 72) + " 112 60; frame");
    return Layer();
  };
  Play("preset penbrush.01");
  flickAt(1000);
  const Pixels atOnce = flickAt(1073);
  EXPECT_LE(LargestDifference(flickAt(60000), atOnce), 2);
}

TEST_F(PaintRules, ASprayThatRestsPaintsByTheClock) {
  TakeTestTool("spray");
  for (const int interval : {5, 50}) {
    const int start = 1000 * interval;
    Play("clear 1; down " + std::to_string(start) + " 60 60");
    for (int time = interval; time < 500; time += interval) Play("move " + std::to_string(start + time) + " 60 60");
    Play("up " + std::to_string(start + 500) + " 60 60; frame");
    EXPECT_NEAR(Alpha(Layer(), 70, 60), 255 * (1 - std::pow(0.98, 50)), 5) << interval;
  }
  EXPECT_NEAR(engine::Renderer().preset.GetBrushRotation(), 4 - 2 * std::numbers::pi, 1e-5);
}

TEST_F(PaintRules, AWallpaperBrushFillsItsStrokeOrTheTappedRegion) {
  Lay(Red([](int x, int) { return x >= 58 && x < 62; }));
  TakeTestTool("wallpaper");
  const auto isPaper = [&](int x, int y) { return Layer()[4 * (y * kSide + x) + 1] > 128; };
  Play("stroke 10,30 45,30");
  EXPECT_TRUE(isPaper(25, 30));
  EXPECT_EQ(Alpha(Layer(), 25, 60), 0);
  Play("tap 90 60");
  EXPECT_TRUE(isPaper(115, 5));
  EXPECT_EQ(Alpha(Layer(), 25, 60), 0);
  Play("undo");
  EXPECT_EQ(Painted(62), 0);
}

}  // namespace
