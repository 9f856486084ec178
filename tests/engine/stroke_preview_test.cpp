// A preview has a renderer of its own: the drawing's notices nothing, and nothing stays behind.

#include <GLES2/gl2.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <functional>

#include "engine/renderer.h"
#include "tests/engine/compare.h"
#include "tests/engine/drawing.h"

namespace {

void DrawPreviews() {
  for (const std::string tool : {"watercolor.01", "paint.01", "penbrush.02.taper", "smudge.01", "eraser.02"}) {
    StrokePreview preview{.width = 90, .height = 40, .scale = 1.5f, .preset = "xmls/" + tool + ".xml", .size = 12};
    preview.underpainting = makeBytes(std::vector<std::uint8_t>(90 * 40 * 4, 200));
    for (int i = 0; i < 20; ++i) preview.way.push_back({i * 6, float(10 + 3 * i), float(10 + i), 0.5f});
    ASSERT_TRUE(Engine_DrawPreview(preview)) << tool;
  }
}

// The pictures after each step of some work and of its undoing; `between` comes before each frame that counts.
std::vector<std::vector<std::uint8_t>> Work(const std::function<void()>& between) {
  engine::Renderer().context = {};  // the same chances each time
  Drawing drawing;
  std::vector<std::vector<std::uint8_t>> pictures;
  const auto look = [&] {
    between();
    drawing.Frame();
    // A sticker's outline never stands still.
    pictures.push_back(Engine_HasSticker() ? engine::Renderer().CompositeDocument(true).ReadPicture()
                                           : drawing.Pixels());
  };
  Engine_SetCurrentLayerIndex(1);
  for (const char* tool : {"paint.01", "watercolor.01"}) {  // paint that mixes, and paint that stays wet
    drawing.Take(tool);
    Engine_SetColor(0.9f, 0.2f, 0.1f);
    drawing.Stroke(30, 30, 150, 120);
    look();
    Engine_SetColor(0.1f, 0.2f, 0.9f);
    drawing.Begin(150, 30);
    for (float i = 1; i < 4; ++i) drawing.Move(150 - 30 * i, 30 + 25 * i, 0.6f), look();
    drawing.End(30, 130);
    look();
  }
  EXPECT_TRUE(Engine_HasWetPaint());
  Engine_CreateStickerFromLayer(1);
  look();
  EXPECT_TRUE(Engine_HasSticker());
  drawing.Stroke(90, 75, 120, 90);
  look();
  Engine_CommitSticker();
  look();
  while (Engine_CanUndo()) Engine_Undo(), look();
  return pictures;
}

TEST(StrokePreview, ChangesNothingOfTheWorkThatItInterrupts) {
  const auto undisturbed = Work([] {}), interrupted = Work(DrawPreviews);
  ASSERT_EQ(interrupted.size(), undisturbed.size());
  for (std::size_t i = 0; i < undisturbed.size(); ++i)
    ExpectSamePicture(interrupted[i], undisturbed[i], Drawing::kWidth, "with previews, step " + std::to_string(i));
}

TEST(StrokePreview, LeavesNoTextureFramebufferThreadOrFileOpen) {
  const Drawing drawing;
  const auto counts = [] {
    const auto entries = [](const char* folder) {
      return std::distance(std::filesystem::directory_iterator(folder), {});
    };
    std::array<long, 4> found{0, 0, entries("/proc/self/task"), entries("/proc/self/fd")};
    for (GLuint name = 1; name < 10000; ++name) found[0] += glIsTexture(name), found[1] += glIsFramebuffer(name);
    return found;
  };
  DrawPreviews();  // the driver starts threads of its own
  const auto before = counts();
  for (int i = 0; i < 3; ++i) DrawPreviews();
  const auto after = counts();  // fewer is fine: the driver may still have been writing its cache
  for (std::size_t i = 0; i < after.size(); ++i) EXPECT_LE(after[i], before[i]) << "count " << i;
}

}  // namespace
