// A frame always returns, does what was queued, and draws in parts what it would draw as a whole.

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "engine/renderer.h"
#include "tests/engine/compare.h"
#include "tests/engine/drawing.h"

namespace {

constexpr int kWidth = Drawing::kWidth, kHeight = Drawing::kHeight;

class Frame : public testing::Test {
 protected:
  Frame() {
    drawing.Take("ink.01");
    Engine_SetCurrentLayerIndex(1);
  }
  // How many answers come in the next frame; none of them may be lost later.
  int AnswersInNextFrame() {
    auto answers = std::make_shared<int>(0);
    Engine_GetPreviewRawData(hostAnswer("onPreviewRawDataReady", [answers](Bytes) { ++*answers; }), 8, 8, 0, 0);
    drawing.Frame();
    return *answers;
  }
  Drawing drawing;
};

TEST_F(Frame, FlushEndsWhateverIsGoingOn) {
  const auto lift = [&] {
    drawing.Stroke(30, 30, 150, 120);
    Engine_CreateStickerFromLayer(1);
    drawing.Frame();
    ASSERT_TRUE(Engine_HasSticker());
  };
  const struct {
    const char* what;
    std::function<void()> begin;
  } cases[]{{"stroke", [&] { drawing.Begin(20, 20), drawing.Move(90, 60, 0.5f); }},
            {"stroke that was drawn", [&] { drawing.Begin(20, 20), drawing.Move(90, 60, 0.5f), drawing.Frame(); }},
            {"tap", [&] { Engine_Tap(50, 50); }},
            {"tap on a sticker", [&] { lift(), Engine_Tap(90, 75); }},
            {"sticker gesture", [&] { lift(), Engine_OnTouchBegan(drawing.time += 8, 90, 75), drawing.Frame(); }},
            {"lasso without an answer", [&] {
               drawing.Take("cutter");
               Engine_SetTesselationListener(hostAnswer("onTesselationNeeded", [](Bytes) {}));
               drawing.Begin(20, 20), drawing.Move(90, 60, 0.5f), drawing.Move(20, 90, 0.5f);
             }}};
  for (const auto& test : cases) {
    test.begin();
    Engine_GetLayerCurrentRawData(1, nullptr, 0, 0, 0);  // queued; nobody waits for it
    EXPECT_TRUE(Engine_RequestFlush()) << test.what;
    EXPECT_EQ(AnswersInNextFrame(), 1) << test.what;
    EXPECT_FALSE(Engine_RequestFlush()) << test.what;
    Engine_CommitSticker();
    drawing.Take("ink.01");
  }
  Engine_SetTesselationListener(nullptr);
}

TEST_F(Frame, EventsWaitForTheStroke) {
  drawing.Begin(20, 20);
  EXPECT_EQ(AnswersInNextFrame(), 0);
  drawing.End(90, 60);
  EXPECT_EQ(AnswersInNextFrame(), 1);
}

TEST_F(Frame, EventsWaitForTheStickerOnlyWhileItIsHeld) {
  for (const bool cancelled : {false, true}) {
    drawing.Stroke(30, 30, 150, 120);
    Engine_CreateStickerFromLayer(1);
    drawing.Frame();
    Engine_OnTouchBegan(++drawing.time, 90, 75);
    EXPECT_EQ(AnswersInNextFrame(), 0);
    if (cancelled)
      Engine_CancelStroke();
    else
      Engine_OnTouchEnded(++drawing.time, 95, 80);
    EXPECT_EQ(AnswersInNextFrame(), 1) << cancelled;
    Engine_CommitSticker();  // or the next stroke would move it
    drawing.Frame();
  }
}

TEST_F(Frame, WhatAPreviewHasSeenIsShownAsWell) {
  drawing.Begin(20, 20), drawing.Move(90, 60, 0.5f);
  Engine_OnStylusTouchEnded(drawing.time += 8, 150, 120, 1, 1.2f, 1, 0);
  EXPECT_EQ(AnswersInNextFrame(), 1);
  const auto shown = drawing.Pixels();
  engine::Renderer().DamageEverything();
  drawing.Frame();
  ExpectSamePicture(shown, drawing.Pixels(), kWidth, "stroke and preview in one frame", 1);
}

TEST_F(Frame, CallbacksMayCallTheEngine) {
  int answers = 0;
  Engine_GetLayerCurrentRawData(
      0,
      hostAnswer("onLayerRawDataReady",
                 [&](int, Bytes) {
                   ++answers;
                   Engine_OnDrawFrame();  // only asks for another one
                   Engine_AddLayer(0);
                   Engine_GetPreviewRawData(hostAnswer("onPreviewRawDataReady", [&](Bytes) { ++answers; }), 8, 8, 0, 0);
                 }),
      8, 8, 0);
  drawing.Frame();
  EXPECT_EQ(answers, 2);
  EXPECT_EQ(Engine_GetLayerCount(), 3);
}

TEST_F(Frame, ResetDropsWhatBelongedToTheOldDrawing) {
  drawing.Begin(20, 20), drawing.Move(90, 60, 0.5f);
  Engine_EraseLayer(0, 0);
  Engine_Reset();
  Engine_OnDrawFrame();  // there is nothing to draw into
  EXPECT_FALSE(Engine_RequestFlush());
  EXPECT_EQ(Engine_GetLayerCount(), 0);
  EXPECT_FALSE(Engine_CanUndo());
}

TEST_F(Frame, ErasingOnTheBackgroundBringsItsPaperBack) {
  const float color[]{1, 0.9f, 0.8f, 1};
  Engine_SetPaper("papers/canvas.paper.png", color, "", "", nullptr, 0);
  Engine_SetCurrentLayerIndex(0);
  drawing.Frame();
  const auto paper = drawing.Pixels();
  drawing.Stroke(30, 30, 150, 120);
  drawing.Tap(150, 30);
  ASSERT_NE(drawing.Pixels(), paper);
  drawing.Take("eraser.02");
  Engine_SetSize(1);
  drawing.Stroke(30, 30, 150, 120, 12, 3);
  drawing.Tap(150, 30);
  ExpectSamePicture(drawing.Pixels(), paper, kWidth, "erased", 1);
}

// The same drawing with and without the pieces in which it was shown.
TEST_F(Frame, PartsAreTheWhole) {
  const auto whole = [&] {
    engine::Renderer().Damage(engine::Renderer().WholeCanvas());
    drawing.Frame();
    return drawing.Pixels();
  };
  const struct {
    int x, y, width, height;
  } views[]{{0, 0, kWidth, kHeight}, {-40, -20, kWidth * 2, kHeight * 2}, {30, 25, 95, 80}, {35, 30, 45, 37}};
  Engine_AddLayer(0);
  Engine_SetLayerCompositingMode(2, 1);
  for (const char* tool : {"pencil.01", "marker.02", "watercolor.01", "watercolor.02", "penbrush.02.taper", "pastel.03",
                           "eraser.02", "smudge.01"})
    for (const auto& view : views) {
      drawing.Take(tool);
      Engine_SetFrame(view.x, view.y, view.width, view.height);
      Engine_SetColor(0.2f, 0.4f, 0.8f);
      drawing.Begin(40, 40);
      for (int i = 1; i < 14; ++i) {
        drawing.Move(40 + 8 * float(i), 40 + float(i * i) / 3, 0.6f);
        drawing.Frame();
      }
      const std::string what = std::string(tool) + " at " + std::to_string(view.width);
      const auto parts = drawing.Pixels();
      ExpectSamePicture(parts, whole(), kWidth, what + ", drawing", 1);
      drawing.End(160, 110);
      const auto ended = drawing.Pixels();
      ExpectSamePicture(ended, whole(), kWidth, what + ", done", 3);  // laying it down rounds
    }
}

// A screen of another size than the view, or turned, gets only what frames have changed.
TEST_F(Frame, AnyScreenShowsTheWholeInParts) {
  struct Screen {
    int width, height;
    std::array<float, 6> place;
  };
  const Screen half{kWidth / 2, kHeight / 2, {0.5f, 0, 0, 0.5f, 0, 0}};
  const Screen turned{kHeight / 2, kWidth / 2, {0, 0.5f, -0.5f, 0, kHeight / 2, 0}};
  const Screen screens[]{half,
                         turned,
                         {24, 20, {0.125f, 0, 0, 0.125f, 0, 0}},
                         {134, 112, {0.7f, 0, 0, 0.7f, 0, 0}},
                         {288, 240, {1.5f, 0, 0, 1.5f, 0, 0}}};
  const auto show = [](const Screen& screen, const engine::Layer& shown, const ViewPart& part) {
    const auto& [a, b, c, d, e, f] = screen.place;
    const float x[]{a * float(part.x) + c * float(part.y) + e,
                    a * float(part.x + part.width) + c * float(part.y + part.height) + e};
    const float y[]{b * float(part.x) + d * float(part.y) + f,
                    b * float(part.x + part.width) + d * float(part.y + part.height) + f};
    const int left = int(std::min(x[0], x[1])) - 1, top = int(std::min(y[0], y[1])) - 1;
    shown.BindFramebuffer();
    EXPECT_TRUE(
        Engine_DrawView({screen.width,
                         screen.height,
                         screen.place,
                         {left, top, int(std::max(x[0], x[1])) + 2 - left, int(std::max(y[0], y[1])) + 2 - top}}));
  };
  const ViewPart all{0, 0, kWidth, kHeight};
  const auto frame = [] {
    Engine_OnDrawFrame();
    return Engine_TakeChangedPart();
  };
  for (const Screen& screen : screens)
    for (const int moved : {0, 13}) {
      const float scale = std::hypot(screen.place[0], screen.place[1]);
      Engine_SetShownScale(scale);
      Engine_SetFrame(moved, -moved, kWidth, kHeight);
      const engine::Layer parts(screen.width, screen.height), whole(screen.width, screen.height);
      show(screen, parts, frame());
      drawing.Begin(40, 40);
      for (int i = 1; i < 14; ++i) {
        drawing.Move(40 + 8 * float(i), 40 + float(i * i) / 3, 0.6f);
        show(screen, parts, frame());
      }
      Engine_OnStylusTouchEnded(drawing.time += 8, 160, 110, 0, 1.2f, 1, 0);
      show(screen, parts, frame());
      Engine_SetShownScale(scale);  // nothing that frames have left out stays so
      show(screen, whole, all);
      ExpectSamePicture(parts.ReadPicture(), whole.ReadPicture(), screen.width,
                        "a screen of " + std::to_string(screen.width) + ", moved by " + std::to_string(moved));
    }

  const engine::Layer upright(half.width, half.height), side(turned.width, turned.height);
  Engine_SetShownScale(0.5f);
  frame();
  show(half, upright, all);
  show(turned, side, all);
  const auto a = upright.ReadPicture(), b = side.ReadPicture();
  for (int y = 0; y < half.height; ++y)
    for (int x = 0; x < half.width; ++x)
      ASSERT_EQ(a[4 * (y * half.width + x)], b[4 * (x * turned.width + turned.width - 1 - y)]) << x << ", " << y;
  Engine_SetShownScale(1);
}

// It has a context of its own. Where another one deletes what it has drawn with, Mesa's next pictures there end in a
// crash.
TEST_F(Frame, AWindowOutlivesItsDrawings) {
  const EGLDisplay display = eglGetCurrentDisplay();
  const EGLContext own = eglGetCurrentContext();
  EGLint wanted[] = {EGL_CONFIG_ID, 0, EGL_NONE}, found = 0;
  const EGLint version[] = {EGL_CONTEXT_CLIENT_VERSION, 2, EGL_NONE};
  EGLConfig config;
  eglQueryContext(display, own, EGL_CONFIG_ID, &wanted[1]);
  eglChooseConfig(display, wanted, &config, 1, &found);
  const EGLContext window = eglCreateContext(display, config, own, version);
  ASSERT_NE(window, EGL_NO_CONTEXT);
  const auto use = [&](EGLContext context) { eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, context); };

  use(window);
  const GLuint buttons = glCreateProgram();
  for (const auto& [type, text] : {std::pair{GL_VERTEX_SHADER, "void main() { gl_Position = vec4(0.0); }"},
                                   std::pair{GL_FRAGMENT_SHADER, "void main() { gl_FragColor = vec4(1.0); }"}}) {
    const GLuint shader = glCreateShader(GLenum(type));
    glShaderSource(shader, 1, &text, nullptr);
    glCompileShader(shader);
    glAttachShader(buttons, shader);
  }
  glLinkProgram(buttons);
  GLuint texture = 0, framebuffer = 0;
  glGenTextures(1, &texture);
  glBindTexture(GL_TEXTURE_2D, texture);
  glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA, kWidth, kHeight, 0, GL_RGBA, GL_UNSIGNED_BYTE, nullptr);
  glGenFramebuffers(1, &framebuffer);
  glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
  glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, texture, 0);
  const auto paintButtons = [] {
    glDrawArrays(GL_TRIANGLES, 0, 3);
    glFinish();
  };
  ASSERT_TRUE(Engine_DrawView({.width = kWidth, .height = kHeight, .part = {0, 0, kWidth, kHeight}}));
  glUseProgram(buttons);
  paintButtons();
  use(own);
  drawing.Restart();
  use(window);
  for (int picture = 0; picture < 3; ++picture) paintButtons();
  EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
  use(own);
  eglDestroyContext(display, window);
}

// Thin lines get paler, and stay whole.
TEST_F(Frame, ALargeSheetIsShownWithAllOfItsPixels) {
  auto lines = std::make_shared<std::vector<std::uint8_t>>(std::size_t(4) * kWidth * kHeight);
  for (std::size_t pixel = 0; pixel < lines->size() / 4; pixel += 8) (*lines)[4 * pixel + 3] = 255;
  Engine_SetLayerBaseRawData(1, lines, nullptr);
  Engine_SetFrame(0, 0, kWidth / 8, kHeight / 8);
  drawing.Frame();
  const auto pixels = drawing.Pixels();
  for (int x = 0; x < kWidth / 8; ++x) EXPECT_NEAR(pixels[4 * x], 255 * 7 / 8, 2) << x;
}

// Also where the sheet would begin or end between two pixels of the screen.
TEST_F(Frame, EachEdgeOfTheSheetIsShown) {
  auto edges = std::make_shared<std::vector<std::uint8_t>>(std::size_t(4) * kWidth * kHeight);
  for (int y = 0; y < kHeight; ++y)
    for (int x = 0; x < kWidth; ++x)
      if (std::min({x, y, kWidth - 1 - x, kHeight - 1 - y}) < 3) (*edges)[4 * (std::size_t(y) * kWidth + x) + 3] = 255;
  Engine_SetLayerBaseRawData(1, edges, nullptr);
  constexpr int kScreen = 100;
  const engine::Layer screen(kScreen, kScreen);
  Engine_SetShownScale(0.5f);
  for (const int from : {20, 21})
    for (const int size : {100, 101}) {
      Engine_SetFrame(from, from, size, size);
      Engine_OnDrawFrame();
      screen.BindFramebuffer();
      ASSERT_TRUE(Engine_DrawView({kScreen, kScreen, {0.5f, 0, 0, 0.5f, 0, 0}, {0, 0, kScreen, kScreen}}));
      const auto pixels = screen.ReadPicture();
      const int first = int(std::round(from / 2.)), last = first + int(std::round(size / 2.)) - 1;
      const auto at = [&](int x, int y) { return int(pixels[4 * (std::size_t(y) * kScreen + x)]); };
      EXPECT_LT(at(first, 35), 100) << "from " << from << ", " << size << " long";
      EXPECT_NEAR(at(first, 35), at(last, 35), 3) << "from " << from << ", " << size << " long";
      EXPECT_NEAR(at(35, first), at(35, last), 3) << "from " << from << ", " << size << " long";
      EXPECT_GT(at(35, 35), 200);
    }
  Engine_SetShownScale(1);
}

// A layer with fewer pixels than the canvas lies over all of it, too.
TEST_F(Frame, PaintLiesUnderThePenOnLayersOfAnySize) {
  for (const char* tool : {"penbrush.01", "pixelator.01", "smudge.01"}) {
    std::vector<std::uint8_t> expected;
    for (const int part : {1, 2}) {
      drawing.Restart();
      Engine_AddLayer(kWidth / part, kHeight / part, 0);
      Engine_SetCurrentLayerIndex(2);
      drawing.Take("penbrush.01");
      drawing.Stroke(90, 30, 100, 130);
      drawing.Take(tool);
      drawing.Stroke(30, 30, 150, 120);
      const auto pixels = drawing.Pixels();
      if (part == 1) expected = pixels;
      int far = 0;
      for (std::size_t i = 0; i < pixels.size(); ++i) far += std::abs(pixels[i] - expected[i]) > 128;
      EXPECT_LT(far, 400) << tool;
    }
  }
}

// Its pictures are loaded while it is drawn, which must not disturb what is bound.
TEST_F(Frame, TheFirstWashLooksLikeAnyOther) {
  drawing.Take("watercolor.01");
  drawing.Stroke(75, 127, 55, 4);
  const auto first = drawing.Pixels();
  engine::Renderer().Damage(engine::Renderer().WholeCanvas());
  drawing.Frame();
  ExpectSamePicture(first, drawing.Pixels(), kWidth, "first wash", 3);  // laying it down rounds
}

// So is what is left when layers that show nothing come, go and move.
TEST_F(Frame, LayersComeAndGoWithoutATrace) {
  const struct {
    const char* what;
    std::function<void()> change;
  } steps[]{{"a new layer", [] { Engine_AddLayer(1); }},
            {"an empty layer moves below the painted one", [] { Engine_MoveLayer(2, 1); }},
            {"a painted layer moves to the bottom", [] { Engine_MoveLayer(2, 0); }},
            {"undone", [] { Engine_Undo(); }},
            {"an empty layer goes", [] { Engine_DeleteLayer(1); }},
            {"the painted layer goes", [] { Engine_DeleteLayer(1); }},
            {"and comes back", [] { Engine_Undo(); }}};
  for (const char* tool : {"ink.01", "watercolor.01"}) {
    drawing.Take(tool);
    drawing.Stroke(40, 40, 90, 70);
    for (const auto& step : steps) {
      step.change();
      drawing.Frame();
      const auto shown = drawing.Pixels();
      engine::Renderer().DamageEverything();
      drawing.Frame();
      ExpectSamePicture(shown, drawing.Pixels(), kWidth, std::string(tool) + ", " + step.what, 1);
    }
  }
}

// So is a sticker on its way, also half outside the canvas.
TEST_F(Frame, AMovedStickerLeavesNothingBehind) {
  for (const auto& view :
       {engine::Rect{0, 0, kWidth, kHeight}, {-40, -20, kWidth * 2, kHeight * 2}, {30, 25, kWidth / 2, kHeight / 2}}) {
    Engine_SetFrame(0, 0, kWidth, kHeight);
    Engine_EraseLayer(1, 0);
    drawing.Frame();
    drawing.Stroke(40, 40, 90, 70);
    Engine_SetFrame(int(view.x), int(view.y), int(view.width), int(view.height));
    Engine_CreateStickerFromLayer(1);
    drawing.Frame();
    Engine_SetStickerOutlineSpeed(0);
    const float zoom = view.width / kWidth, x = view.x + 65 * zoom, y = view.y + 55 * zoom;
    ASSERT_TRUE(Engine_HitTestSticker(x, y));
    drawing.Begin(x, y);
    for (int i = 0; i < 8; ++i) {
      drawing.Move(x + 20 * float(i % 5), y - 15 * float(i), 0.5f);
      drawing.Frame();
      const auto parts = drawing.Pixels();
      engine::Renderer().DamageEverything();
      drawing.Frame();
      ExpectSamePicture(parts, drawing.Pixels(), kWidth, "step " + std::to_string(i), 1);
    }
    drawing.End(x, y);
    Engine_CommitSticker();
    drawing.Frame();
  }
}

TEST_F(Frame, ARehearsedStrokeLeavesNoTrace) {
  drawing.Stroke(30, 30, 150, 120);
  const auto layer = [] { return engine::Renderer().layers.GetCurrentLayer()->ReadPixels(); };
  for (const char* tool : {"pencil.01", "watercolor.01", "penbrush.02.taper", "eraser.02", "smudge.01", "cutter"}) {
    drawing.Take(tool);
    const auto picture = drawing.Pixels(), pixels = layer();
    for (int made = 0; Engine_MakeNextSurface(); ++made) ASSERT_LT(made, 12) << tool;
    const auto rehearse = [&](auto next) {
      for (int programs = 1, turn = 0; programs; programs = next(programs)) ASSERT_LT(turn++, 60) << tool;
    };
    rehearse(Engine_Rehearse);
    rehearse([&](int programs) { return Engine_RehearsePreset(std::string("xmls/") + tool + ".xml", programs); });
    EXPECT_FALSE(Engine_RequestFlush()) << tool;
    EXPECT_EQ(layer(), pixels) << tool;
    Engine_SetLayerOpacity(0, 0, 1);
    drawing.Frame();
    ExpectSamePicture(drawing.Pixels(), picture, kWidth, std::string(tool) + ", rehearsed");
  }
  Engine_Undo();  // of the stroke: nothing came after it
  drawing.Frame();
  EXPECT_FALSE(Engine_CanUndo());
}

// The driver may need a tenth of a second for each.
TEST_F(Frame, AfterARehearsalNoProgramIsBuiltUnderThePen) {
  const auto programs = [] {
    int count = 0;
    for (GLuint name = 1; name < 2000; ++name) count += glIsProgram(name);
    return count;
  };
  const struct {
    const char* what;
    const char* tool;
    std::function<void()> prepare;
  } cases[] = {{"pencil", "pencil.01", [] {}},
               {"ink on a blended layer", "ink.01", [] { Engine_SetLayerCompositingMode(1, engine::Multiply); }},
               {"marker on a pale layer", "marker.02", [] { Engine_SetLayerOpacity(1, 0, 0.5f); }},
               {"watercolour on a locked layer", "watercolor.01", [] { Engine_SetLayerAlphaLocked(1, 1); }},
               {"pen that erases", "pen.01", [] { Engine_SetEraseMode(1); }},
               {"eraser on the background", "eraser.02", [] { Engine_SetCurrentLayerIndex(0); }},
               {"marker without its pattern", "marker.pattern", [] { Engine_SetFillingTextures(""); }},
               {"smudge", "smudge.01", [] {}},
               {"watercolour", "watercolor.01", [] {}},
               {"large oil brush", "paint.02", [] { Engine_SetSize(1); }}};
  for (const auto& test : cases) {
    drawing.Restart();
    Engine_SetCurrentLayerIndex(1);
    drawing.Take(test.tool);
    test.prepare();
    drawing.Frame();
    while (Engine_MakeNextSurface()) continue;
    for (int next = 1, turn = 0; next; next = Engine_Rehearse(next)) ASSERT_LT(turn++, 60) << test.what;
    const int built = programs();
    drawing.Stroke(20, 80, 150, 80);
    Engine_Dry();
    drawing.Frame();
    EXPECT_EQ(programs(), built) << test.what;
  }
}

// Memory is taken for a tool when it is taken up: not before, and not under the pen.
TEST_F(Frame, AToolHasTheLayersThatItNeedsAndNoOthers) {
  const struct {
    const char* tool;
    int layer;
    float layerOpacity;
    std::string made;
  } cases[] = {{"pen.03", 1, 1, ""},
               {"eraser.02", 1, 1, ""},
               {"eraser.02", 0, 1, "alpha "},
               {"pen.03", 1, 0.5f, "scratch picture "},
               {"watercolor.01", 1, 1, "wet alpha scratch "}};
  const auto made = [&r = engine::Renderer()] {
    return std::string(r.wetLayer->HasSurface() ? "wet " : "") + (r.alphaLayer->HasSurface() ? "alpha " : "") +
           (r.scratchLayer->HasSurface() ? "scratch " : "") + (r.composite.HasBackdrop() ? "picture " : "");
  };
  for (const auto& one : cases) {
    drawing.Restart();
    Engine_SetCurrentLayerIndex(one.layer);
    Engine_SetLayerOpacity(one.layer, 0, one.layerOpacity);
    drawing.Take(one.tool);
    while (Engine_MakeNextSurface()) continue;
    EXPECT_EQ(made(), one.made) << one.tool;
    drawing.Stroke(30, 30, 150, 120);
    EXPECT_EQ(made(), one.made) << one.tool << ", after a stroke";
  }
}

// Its first dot is drawn together with the second, a frame after it was stamped.
TEST_F(Frame, AStrokeOfDotsShowsItsFirst) {
  const std::string file = testing::TempDir() + "dots" + std::to_string(getpid()) + ".xml";
  std::ofstream(file) << R"(<Preset><Brush brushWidth="16" brushName="brushDab:0" color.a="1" flow="2"
                            shader="coloredPremultipliedAlphaOnlyShader"/></Preset>)";
  Engine_LoadPreset(file, nullptr);
  drawing.Frame();
  std::filesystem::remove(file);
  drawing.Begin(40, 60);
  for (int x = 44; x < 120; x += 4) {
    drawing.Move(float(x), 60, 0.5f);
    drawing.Frame();
  }
  const auto parts = drawing.Pixels();
  EXPECT_LT(parts[4 * (60 * kWidth + 36)], 100);
  drawing.End(120, 60);
  const auto ended = drawing.Pixels();
  EXPECT_LT(ended[4 * (60 * kWidth + 36)], 100);
}

TEST_F(Frame, PaintThatMixesDriesWithoutAStep) {
  drawing.Take("paint.02");
  EXPECT_FALSE(Engine_Dry());
  drawing.Stroke(30, 30, 150, 120);
  EXPECT_FALSE(Engine_IsColorMapClean());
  EXPECT_TRUE(Engine_NeedsDrying());
  EXPECT_FALSE(Engine_HasWetPaint());
  EXPECT_TRUE(Engine_Dry());
  EXPECT_TRUE(Engine_IsColorMapClean());
  EXPECT_FALSE(Engine_NeedsDrying());
  Engine_Undo();
  drawing.Frame();
  EXPECT_FALSE(Engine_CanUndo());
}

// Wet paint comes and goes with undo under a tool that knows nothing of it.
TEST_F(Frame, PaintThatHasDriedLeavesNoGhost) {
  drawing.Take("watercolor.01");
  drawing.Stroke(30, 30, 150, 40);
  drawing.Stroke(30, 80, 150, 90);
  drawing.Take("pen.01");
  Engine_Undo();
  drawing.Frame();
  ASSERT_TRUE(Engine_HasWetPaint());
  Engine_Redo();
  drawing.Frame();
  ASSERT_FALSE(Engine_HasWetPaint());
  drawing.Take("watercolor.02");
  drawing.Stroke(15, 10, 25, 12);
  drawing.Stroke(165, 140, 175, 145);
  const auto wet = drawing.Pixels();
  Engine_Dry();
  engine::Renderer().Damage(engine::Renderer().WholeCanvas());
  drawing.Frame();
  ExpectSamePicture(drawing.Pixels(), wet, kWidth, "dried after undo and redo", 3);
}

}  // namespace
