// Hosts may call anything at any time, with any numbers: the engine stays alive and goes on drawing.
// The address sanitizer sees more than the checks here: cmake --preset asan.

#include <gtest/gtest.h>

#include <functional>
#include <limits>
#include <random>

#include "engine/renderer.h"
#include "tests/engine/compare.h"
#include "tests/engine/drawing.h"

namespace {

class Chaos {
 public:
  enum class Layers { OfAnySize, OfCanvasSize };
  explicit Chaos(unsigned seed, Layers layers = Layers::OfAnySize) : random_(seed), layers_(layers) {
    Engine_SetTesselationListener(hostAnswer("onTesselationNeeded", [this](std::vector<float> outline) {
      TesselationResult answer{.clearFirst = Flag(), .alphaLocked = Flag(), .pathCount = Number(3)};
      answer.pathInfos = {{0, std::int64_t(outline.size() / 2)}, {Index(), Index()}};
      answer.points = std::move(outline);
      answer.outlinePreset = Flag() ? "xmls/fill.pastel.xml" : "";
      answer.opacity = Share(), answer.grainScale = Share();
      answer.grains = {{"grains/cloud.noise.png", Share(), Number(6)}};
      Engine_SetTesselationResult(std::move(answer));
    }));
  }
  ~Chaos() {
    Engine_SetTesselationListener(nullptr);
    Engine_SetRuler(nullptr);
  }

  void Act() { actions_[std::size_t(Number(int(actions_.size())))](); }
  int Number(int below) { return int(random_() % unsigned(below)); }

 private:
  bool Flag() { return Number(2); }
  int Index() { return Number(8) ? Number(5) : Flag() ? -1 : 1'000'000; }
  int Mode() { return Number(28) - 1; }
  int Size() { return Number(6) ? 1 + Number(200) : Flag() ? 0 : -5; }
  float Wild() {
    constexpr float values[] = {std::numeric_limits<float>::quiet_NaN(), std::numeric_limits<float>::infinity(), -1e9f,
                                1e30f, 0};
    return values[Number(std::size(values))];
  }
  float Place() { return Number(8) ? float(Number(400) - 100) : Wild(); }
  float Share() { return Number(8) ? float(Number(101)) / 100 : Wild(); }
  std::int64_t Time() { return time_ += Number(10); }  // some come twice
  Bytes Picture() {
    if (Flag()) return Flag() ? nullptr : makeBytes("short", 5);
    return makeBytes(std::vector<std::uint8_t>(Drawing::kWidth * Drawing::kHeight * 4, std::uint8_t(random_())));
  }
  std::string Preset() {
    static const char* names[] = {"pen.01", "pencil.01", "watercolor.01",     "smudge.01", "eraser.02", "cutter",
                                  "fill",   "ink.05",    "penbrush.02.taper", "pastel.01", "none"};
    return "xmls/" + std::string(names[Number(std::size(names))]) + ".xml";
  }
  EngineRuler Ruler() {
    std::vector<ViewPoint> away(std::size_t(Number(3)));
    for (ViewPoint& place : away) place = {Place(), Place()};
    return [away](ViewPoint at) {
      std::vector<ViewPoint> places = away;
      for (ViewPoint& place : places) place.x += at.x, place.y += at.y;
      return places;
    };
  }

  std::mt19937 random_;
  const Layers layers_;
  std::int64_t time_ = 1000;
  const std::vector<std::function<void()>> actions_{
      [this] { Engine_LoadPreset(Preset(), nullptr); },
      [this] { Engine_OnTouchBegan(Time(), Place(), Place()); },
      [this] { Engine_OnStylusTouchBegan(Time(), Flag(), Place(), Place(), Share(), Share(), Share(), Share()); },
      [this] { Engine_OnTouchMoved(Time(), Place(), Place()); },
      [this] { Engine_OnStylusTouchMoved(Time(), Place(), Place(), Share(), Share(), Share(), Share()); },
      [this] { Engine_OnTouchMoved(Time(), Place(), Place()); },
      [this] { Engine_OnTouchEnded(Time(), Place(), Place()); },
      [this] { Engine_Tap(Place(), Place()); },
      [] { Engine_CancelStroke(); },
      [] { Engine_MakeNextSurface(); },
      [this] { Engine_Rehearse(Index()); },
      [] { Engine_RequestFlush(); },
      [this] { Engine_SetRuler(Flag() ? Ruler() : nullptr); },
      [this] { Engine_SetSize(Share()), Engine_SetOpacity(Share()), Engine_SetTexture(Share()); },
      [this] { Engine_SetEraseMode(Flag()), Engine_SetStrokeCompositingMode(Mode()); },
      [] { Engine_Dry(); },
      [] { Engine_ApplyStrokeToMainLayer(); },
      [] { Engine_Undo(); },
      [] { Engine_Redo(); },
      [this] { Flag() ? Engine_OpenUndoGroup() : Engine_CloseUndoGroup(); },
      [this] { layers_ == Layers::OfAnySize ? Engine_AddLayer(Size(), Size(), Flag()) : Engine_AddLayer(Flag()); },
      [this] { Engine_DeleteLayer(Index()); },
      [this] { Engine_EraseLayer(Index(), Flag()); },
      [this] { Engine_MoveLayer(Index(), Index()); },
      [this] { Engine_FlipLayer(Index(), Flag()); },
      [this] { Engine_DuplicateLayer(Index()); },
      [this] { Engine_MergeLayers(Index(), Index()); },
      [this] { Engine_SetLayerHidden(Index(), Flag()), Engine_SetLayerAlphaLocked(Index(), Flag()); },
      [this] { Engine_SetLayerOpacity(Index(), Flag(), Share()), Engine_SetLayerCompositingMode(Index(), Mode()); },
      [this] { Engine_SetCurrentLayerIndex(Index()); },
      [this] { Engine_SetLayerBaseRawData(Index(), Picture(), nullptr); },
      [this] { Engine_SetLayerBasePNG(Index(), Picture(), nullptr); },
      [this] { Engine_BlendLayerWithRawData(Index(), Picture(), Mode(), 0x303, Flag(), Size(), Size()); },
      [this] { Engine_SetRenderLayerWithRawData(Picture(), Flag(), nullptr, Size(), Size()); },
      [this] { Engine_SetMaskPixels(Picture()); },
      [this] { Engine_EraseLayerWithMask(Index(), Picture()); },
      [this] {
        Engine_EraseLayerWithPaths(Index(), 2, {9, 9, 80, 9, 60, Place()}, {{0, 3}, {Index(), Index()}});
      },
      [this] { Engine_FillLayerWithColorAtPosition(Index(), {}, Place(), Place(), Share(), Share(), Share()); },
      [this] { Engine_StartFillAnimation(Place(), Place()); },
      [] { Engine_PlayFillAnimation(); },
      [this] { Engine_CreateStickerFromLayer(Index()); },
      [this] { Flag() ? Engine_CommitSticker() : Engine_RemoveSticker(); },
      [] { Engine_CancelSticker(); },
      [this] { Engine_OnStickerTouchBegan(time_, Place(), Place()); },
      [this] { Engine_OnStickerTouchMoved(time_, Place(), Place()); },
      [this] { Engine_OnStickerTouchEnded(time_, Place(), Place()); },
      [this] { Engine_SetFrame(Number(200) - 100, Number(200) - 100, Size() * 4, Size() * 4); },
      [this] { Engine_SetClearColor(Share(), Share(), Share()); },
      [this] {
        Engine_DrawPreview(
            {.width = Size(), .height = Size(), .preset = Preset(), .way = {{0, 5, 5, 1}, {9, 50, 40, 1}}});
      },
      [this] { Engine_RehearsePreset(Preset(), Number(5)); },
      [this] {
        const auto ignore = hostAnswer("onPreviewRawDataReady", [](Bytes) {});
        Engine_GetPreviewRawData(ignore, Size(), Size(), 0, Flag());
      },
      [this] {
        const auto ignore = hostAnswer("onLayerRawDataReady", [](int, Bytes) {});
        Engine_GetLayerCurrentRawData(Index(), ignore, Size(), Size(), Flag());
      },
      [this] {
        const float color[]{Share(), Share(), Share(), 1};
        Engine_SetPaper(Flag() ? "papers/canvas.paper.png" : "", color, "", "", nullptr, Flag());
      },
      [this] {
        const Bytes picture = Picture();
        Flag() ? Engine_SetBackgroundTexture(picture, Drawing::kWidth, Drawing::kHeight)
               : Engine_SetCheckerTexture(picture, Drawing::kWidth, Drawing::kHeight);
      },
  };
};

TEST(Engine, SurvivesAnyCallsInAnyOrder) {
  for (unsigned seed = 0; seed < 8; ++seed) {
    SCOPED_TRACE("seed " + std::to_string(seed));
    Drawing drawing;
    {
      Chaos chaos(seed);
      for (int i = 0; i < 400; ++i) {
        chaos.Act();
        if (chaos.Number(3) == 0) drawing.Frame();
      }
    }
    Engine_RequestFlush();
    drawing.Frame();
    EXPECT_FALSE(Engine_RequestFlush());

    // The next stroke is drawn as if nothing had been.
    Engine_SetFrame(0, 0, Drawing::kWidth, Drawing::kHeight);
    Engine_AddLayer(0);
    drawing.Take("marker.02");
    Engine_SetCurrentLayerIndex(Engine_GetLayerCount() - 1);
    Engine_SetOpacity(1);
    drawing.Stroke(20, 20, 160, 120);
    EXPECT_FALSE(Engine_IsLayerEmpty(Engine_GetLayerCount() - 1));
  }
}

// Frames draw anew only what has changed. Whoever forgets to say so leaves an old picture standing.
TEST(Engine, ShowsWhatThereIs) {
  for (unsigned seed = 0; seed < 6; ++seed) {
    Drawing drawing;
    Chaos chaos(seed, Chaos::Layers::OfCanvasSize);
    auto& renderer = engine::Renderer();
    for (int i = 0; i < 300 && !HasFailure(); ++i) {
      chaos.Act();
      if (chaos.Number(3)) continue;
      drawing.Frame();
      Engine_SetStickerOutlineSpeed(0);
      if (Engine_IsFillAnimationRunning()) continue;
      const auto shown = drawing.Pixels();
      renderer.Damage(renderer.WholeCanvas());
      renderer.DamageEverything();
      drawing.Frame();
      ExpectSamePicture(shown, drawing.Pixels(), Drawing::kWidth,
                        "seed " + std::to_string(seed) + ", after " + std::to_string(i), 4);
    }
  }
}

}  // namespace
