// Merging changes the layers, never the picture.

#include "engine/renderer.h"
#include "tests/engine/compare.h"
#include "tests/engine/drawing.h"

namespace {

using namespace engine;
constexpr int Overlay = int(BlendMode::Overlay);

struct MergingTest : testing::Test {
  Drawing drawing;

  // Soft and firm paint, over each other and over what lies below.
  void Paint(int layer, const char* tool, float shift, float r, float g, float b) {
    Engine_SetCurrentLayerIndex(layer);
    drawing.Take(tool);
    Engine_SetColor(r, g, b);
    for (float y = 20; y < 140; y += 40) drawing.Stroke(20 + shift, y + shift, 150, 150 - y);
    Engine_Dry();
    drawing.Frame();
  }
  void SetUp() override {
    const float cream[] = {1, 0.95f, 0.8f, 1};
    Engine_SetPaper("papers/canvas.paper.png", cream, "", "", nullptr, 0);
    for (int i = 0; i < 3; ++i) Engine_AddLayer(0);
    drawing.Frame();
    Paint(1, "marker.02", 0, 0.9f, 0.4f, 0.2f);
    Paint(2, "watercolor.01", 15, 0.2f, 0.6f, 0.9f);
    Paint(3, "pastel.03", 30, 0.5f, 0.7f, 0.3f);
    Paint(4, "marker.02", 45, 0.1f, 0.2f, 0.3f);
  }
  std::vector<std::uint8_t> Shown() {
    Renderer().DamageEverything();
    drawing.Frame();
    return drawing.Pixels();
  }
};

}  // namespace

TEST_F(MergingTest, KeepsThePicture) {
  const struct {
    int upper, lower, merged;
    float opacity = 1;
    int layer = 3;
  } cases[] = {
      {Normal, Normal, Normal},         {Multiply, Multiply, Multiply, 0.6f}, {Screen, Screen, Screen},
      {Multiply, Normal, Normal},       {Normal, Multiply, Normal, 0.6f},     {Overlay, Overlay, Normal},
      {Multiply, Normal, Normal, 1, 1},  // onto the paper
  };
  for (const auto& c : cases) {
    const std::string name = std::to_string(c.upper) + " onto " + std::to_string(c.lower);
    Engine_SetLayerCompositingMode(c.layer, c.upper);
    Engine_SetLayerCompositingMode(c.layer - 1, c.lower);
    Engine_SetLayerOpacity(c.layer, 0, c.opacity);
    const auto before = Shown();
    Engine_MergeLayers(c.layer, c.layer - 1);
    const auto isMerged = [&](const char* how) {
      ExpectSamePicture(Shown(), before, Drawing::kWidth, name + how, 3);
      EXPECT_EQ(Engine_GetLayerCount(), 4) << name << how;
      EXPECT_EQ(Renderer().layers.GetLayer(c.layer - 1)->GetCompositingMode(), c.merged) << name << how;
    };
    isMerged("");
    Engine_Undo();
    ExpectSamePicture(Shown(), before, Drawing::kWidth, name + ", undone", 3);
    EXPECT_EQ(Renderer().layers.GetLayer(c.layer)->GetCompositingMode(), c.upper) << name;
    Engine_Redo();
    isMerged(", redone");
    Engine_Undo();
    Engine_SetLayerOpacity(c.layer, 0, 1);
  }
}

TEST_F(MergingTest, AHiddenLayerStaysOne) {
  for (const int hidden : {2, 3}) {
    Engine_SetLayerHidden(hidden, 1);
    const auto before = Shown();
    Engine_MergeLayers(3, 2);
    ExpectSamePicture(Shown(), before, Drawing::kWidth, "with a hidden layer", 3);
    EXPECT_EQ(Engine_GetLayerCount(), 5);
    Engine_Undo();  // shows it: merging was no step
    drawing.Frame();
    EXPECT_FALSE(Renderer().layers.GetLayer(hidden)->IsHidden());
  }
}
