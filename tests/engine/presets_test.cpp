// Every brush that ships is drawn with, as the application does it.

#include <gtest/gtest.h>

#include <map>

#include "engine/brush/brush.h"
#include "engine/engine.h"
#include "engine/renderer.h"
#include "tests/engine/compare.h"
#include "tests/engine/drawing.h"

namespace {

using Picture = std::vector<std::uint8_t>;  // RGBA

std::vector<std::string> ShippedBrushes() {
  std::vector<std::string> names;
  for (const auto& file : std::filesystem::directory_iterator(Offscreen::Assets() + "/xmls")) {
    const std::string name = file.path().stem();
    if (!name.starts_with("fill") && !name.starts_with("cutter")) names.push_back(name);
  }
  std::ranges::sort(names);
  return names;
}

struct Report {
  bool loaded = false, driedPaint = false;
  float opacity = 0, size = 0;
};

class Sheet : public Drawing {
 public:
  Sheet() {
    engine::Renderer().context.random.seed();  // whichever tests ran before
    const std::array white{1.f, 1.f, 1.f, 1.f};
    Engine_SetPaper("papers/finegrain.paper.png", white.data(), "", "", nullptr, 0);
    Engine_AddLayer(0);
    Frame();
    Engine_SetCurrentLayerIndex(1);
    // Stripes with gaps, so that erasers and smudges find something to do.
    Picture stripes(4 * kWidth * kHeight);
    for (int i = 0; i < kWidth * kHeight; ++i)
      if (i % kWidth % 24 < 12) stripes[4 * i] = 200, stripes[4 * i + 2] = 40, stripes[4 * i + 3] = 255;
    Engine_SetLayerBaseRawData(1, makeBytes(stripes.data(), stripes.size()), nullptr);
    Frame();
  }

  Report Load(const std::string& brush) {
    Report report;
    Engine_LoadPreset("xmls/" + brush + ".xml",
                      hostAnswer("onPresetLoaded", [&](bool ok, float, float opacity, float size, int, bool dried) {
                        report = {ok, dried, opacity, size};
                      }));
    Frame();
    Engine_SetColor(0.1f, 0.5f, 0.2f);
    Engine_SetOpacity(report.opacity);
    if (!brush.starts_with("pixelator")) Engine_SetSize(report.size);
    return report;
  }

  void Curve() { Stroke(30, 40, 150, 120, 40); }
  void Undo() {
    Engine_Undo();
    Frame();
  }
};

// How much a picture differs from another, in whole pixels.
double Difference(const Picture& a, const Picture& b) {
  double sum = 0;
  for (std::size_t i = 0; i < a.size(); ++i) sum += std::abs(a[i] - b[i]);
  return sum / 255 / 3;
}

int StrongestChange(const Picture& a, const Picture& b) {  // of 255
  int strongest = 0;
  for (std::size_t i = 0; i < a.size(); ++i) strongest = std::max(strongest, std::abs(a[i] - b[i]));
  return strongest;
}

TEST(ShippedBrushes, PaintStrokesPointsAndDotsAndAreUndone) {
  Sheet sheet;
  const Picture before = sheet.Pixels();
  for (const std::string& brush : ShippedBrushes()) {
    SCOPED_TRACE(brush);
    EXPECT_TRUE(sheet.Load(brush).loaded);
    int stroke = 0;
    const struct {
      const char* what;
      std::function<void()> draw;
    } cases[] = {{"stroke", [&] { sheet.Curve(); }},
                 {"a finger that trembles",
                  [&] {
                    Engine_OnTouchBegan(sheet.time += 8, 35, 60);
                    Engine_OnTouchMoved(sheet.time += 8, 36, 60);
                    Engine_OnTouchEnded(sheet.time += 8, 36, 60);
                    sheet.Frame();
                  }},
                 {"dot", [&] { sheet.Tap(83, 80); }}};
    for (const auto& [what, draw] : cases) {
      if (brush.starts_with("smudge") && what != std::string("stroke")) continue;  // it only moves paint
      SCOPED_TRACE(what);
      draw();
      const Picture wet = sheet.Pixels();
      EXPECT_GT(Difference(before, wet), 0.2);
      const int strongest = StrongestChange(before, wet);
      if (!stroke) stroke = strongest;
      EXPECT_GT(strongest, stroke / 10) << "it can be seen";
      Engine_Dry();
      engine::Renderer().Damage(engine::Renderer().WholeCanvas());
      sheet.Frame();
      ExpectSamePicture(sheet.Pixels(), wet, Drawing::kWidth, brush + " dries as it was seen", 3);
      EXPECT_FALSE(Engine_HasWetPaint());
      sheet.Undo();
      EXPECT_LT(Difference(before, sheet.Pixels()), 0.01) << "one step takes it back";
    }
  }
}

struct Slider {
  const char* name;
  void (*set)(float);
  float usual;
};

// What a stroke looks like with one slider after the other at this end. A new engine's random numbers come again, so
// that only the sliders make a difference; size comes last, because it changes how many numbers are drawn.
std::map<std::string, Picture> DrawnAtEnd(const std::string& brush, float end) {
  Sheet sheet;
  const Report report = sheet.Load(brush);
  std::vector<Slider> sliders{{"opacity", Engine_SetOpacity, report.opacity}, {"size", Engine_SetSize, report.size}};
  if (Engine_HasTexture())
    sliders.insert(sliders.begin(), {{"texture", Engine_SetTexture, Engine_GetTexture()},
                                     {"contrast", Engine_SetContrast, Engine_GetContrast()}});
  std::map<std::string, Picture> pictures;
  for (const Slider& slider : sliders) {
    const bool inPoints = slider.set == Engine_SetSize && brush.starts_with("pixelator");
    slider.set(inPoints ? 2 + 14 * end : end);
    sheet.Curve();
    Engine_Dry();
    sheet.Frame();
    pictures[slider.name] = sheet.Pixels();
    sheet.Undo();
    slider.set(slider.usual);
  }
  return pictures;
}

TEST(ShippedBrushes, EverySliderChangesThePicture) {
  for (const std::string& brush : ShippedBrushes()) {
    auto low = DrawnAtEnd(brush, 0), high = DrawnAtEnd(brush, 1);
    for (const auto& [slider, picture] : low)
      EXPECT_GT(Difference(picture, high[slider]), 8) << brush << ", " << slider;
  }
}

// Bristles turn with the stroke, but the first half point of a hand tells nothing of where that goes.
TEST(ShippedBrushes, APenThatSlipsAsItIsSetDownLeavesNoHook) {
  int bristles = 0;
  for (const std::string& brush : ShippedBrushes()) {
    if (brush.starts_with("roller-")) continue;  // like "roller", but for their picture
    Picture lines[2];
    bool turns = false;
    for (const int slips : {0, 1}) {
      Sheet sheet;
      sheet.Load(brush);
      turns = std::ranges::any_of(engine::Renderer().preset.brush().GetLeafBrushes(),
                                  [](const engine::Brush* leaf) { return leaf->stroke.oriented; });
      if (!turns) break;
      sheet.Begin(40, 80);
      sheet.Move(40 - 0.5f * float(slips), 80, 0.5f);
      sheet.Frame();
      for (int i = 1; i < 16; ++i) sheet.Move(40 + 6 * float(i), 80, 0.5f);
      sheet.End(136, 80);
      lines[slips] = sheet.Pixels();
    }
    if (turns) EXPECT_LT(Difference(lines[0], lines[1]), 3) << brush;
    bristles += turns;
  }
  EXPECT_GT(bristles, 5);
}

// A line that is straightened is cancelled and drawn anew whenever its end moves: it would flicker.
TEST(ShippedBrushes, DrawAfterACancelledStrokeAsIfItHadNeverBeen) {
  for (const std::string& brush : ShippedBrushes()) {
    if (brush.starts_with("roller-")) continue;  // like "roller", but for their picture
    Picture lines[2];
    for (const bool cancels : {false, true}) {
      Sheet sheet;
      sheet.Load(brush);
      if (cancels) {
        sheet.Begin(20, 80);
        for (int i = 1; i < 12; ++i) sheet.Move(20 + 13 * float(i), 80 + float(i % 3), 0.9f);
        sheet.Frame();
        Engine_CancelStroke();
      }
      sheet.Curve();
      lines[cancels] = sheet.Pixels();
    }
    const int rounding = brush.starts_with("smudge") ? 2 : 0;  // it remembers parts of a byte
    ExpectSamePicture(lines[1], lines[0], Drawing::kWidth, brush + " after a cancelled stroke", rounding);
  }
}

TEST(ShippedBrushes, LayEachStrokeElsewhereOnTheGrain) {
  for (const std::string brush : {"watercolor.03", "pastel.01", "pencil.04", "airbrush.03"}) {
    Sheet sheet;
    sheet.Load(brush);
    sheet.Curve();
    const Picture first = sheet.Pixels();
    sheet.Undo();
    sheet.Curve();
    EXPECT_GT(Difference(first, sheet.Pixels()), 20) << brush;
  }
}

}  // namespace
