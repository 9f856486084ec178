// Pictures survive every way in and out, upright and unchanged; damaged ones change nothing.

#include <gtest/gtest.h>
#include <png.h>
#include <unistd.h>
#include <zlib.h>

#include <filesystem>
#include <fstream>
#include <random>

#include "engine/gl/png.h"
#include "engine/gl/texture.h"
#include "engine/layers/layer.h"
#include "tests/engine/compare.h"
#include "tests/engine/drawing.h"

namespace {

using Pixels = std::vector<std::uint8_t>;
constexpr int kWidth = Drawing::kWidth, kHeight = Drawing::kHeight;

// No symmetry at all: each pixel tells where it is.
Pixels Picture(int width = kWidth, int height = kHeight) {
  Pixels rgba;
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x)
      for (int channel : {x, y, x * 7 + y * 3, 255}) rgba.push_back(std::uint8_t(channel));
  return rgba;
}
Pixels UpsideDown(const Pixels& picture) {
  Pixels flipped;
  for (int y = kHeight - 1; y >= 0; --y)
    flipped.insert(flipped.end(), picture.begin() + y * kWidth * 4, picture.begin() + (y + 1) * kWidth * 4);
  return flipped;
}

class Pictures : public testing::Test {
 protected:
  Pixels LayerPixels(int index, int width = 0, int height = 0) {
    Pixels pixels;
    int answers = 0;
    Engine_GetLayerCurrentRawData(index,
                                  hostAnswer("onLayerRawDataReady",
                                             [&](int layer, Bytes rgba) {
                                               EXPECT_EQ(layer, index);
                                               ++answers;
                                               if (rgba) pixels = *rgba;
                                             }),
                                  width, height, 0);
    drawing.Frame();
    EXPECT_EQ(answers, 1);
    return pixels;
  }
  Drawing drawing;
  const Pixels picture = Picture();
};

TEST_F(Pictures, EveryWayInComesOutUpright) {
  const Bytes upright = makeBytes(picture), bottomFirst = makeBytes(UpsideDown(picture));
  const Bytes png = makeBytes(engine::Png_EncodeRGBA(kWidth, kHeight, picture.data()));
  Engine_SetCurrentLayerIndex(1);
  const std::pair<const char*, std::function<void()>> ways[]{
      {"raw", [&] { Engine_SetLayerBaseRawData(1, upright, nullptr); }},
      {"PNG", [&] { Engine_SetLayerBasePNG(1, png, nullptr); }},
      {"blended", [&] { Engine_BlendLayerWithRawData(1, upright, 0, GL_ONE_MINUS_SRC_ALPHA, 1, 0, 0); }},
      {"multiplied", [&] { Engine_BlendLayerWithRawData(1, upright, 1, GL_ZERO, 0, kWidth, kHeight); }},
      {"rendered", [&] {
         Engine_SetRenderLayerWithRawData(bottomFirst, 0, nullptr, 0, 0);
         Engine_ApplyStrokeToMainLayer();
       }}};
  for (const auto& [name, send] : ways) {
    Engine_EraseLayer(1, 0);
    drawing.Frame();
    EXPECT_EQ(LayerPixels(1), Pixels()) << name;
    send();
    drawing.Frame();
    EXPECT_EQ(LayerPixels(1), picture) << name;
    EXPECT_EQ(drawing.Pixels(), picture) << name;
    Pixels preview;
    Engine_GetPreviewRawData(hostAnswer("onPreviewRawDataReady", [&](Bytes rgba) { preview = *rgba; }), 0, 0, 0, 0);
    drawing.Frame();
    EXPECT_EQ(preview, picture) << name;
  }
}

TEST_F(Pictures, SmallOnesAreMeansOfTheLargeOne) {
  Engine_SetLayerBaseRawData(1, makeBytes(picture), nullptr);
  const Pixels small = LayerPixels(1, kWidth / 8, kHeight / 8);
  ASSERT_EQ(small.size(), picture.size() / 64);
  for (int y = 0; y < kHeight / 8; ++y)
    for (int x = 0; x < kWidth / 8; ++x) {
      EXPECT_NEAR(small[(y * kWidth / 8 + x) * 4], x * 8 + 3.5, 1.5);
      EXPECT_NEAR(small[(y * kWidth / 8 + x) * 4 + 1], y * 8 + 3.5, 1.5);
    }
}

TEST_F(Pictures, ThatDontFitChangeNothingAndAreStillAnswered) {
  Engine_SetLayerBaseRawData(1, makeBytes(picture), nullptr);
  int answers = 0;
  const auto count = [&](int) { ++answers; };
  Engine_SetLayerBaseRawData(1, makeBytes("short", 5), hostAnswer("onLayerBaseRawDataSet", count));
  Engine_BlendLayerWithRawData(1, makeBytes("short", 5), 0, 0, 0, 70000, 70000);
  Engine_SetRenderLayerWithRawData(makeBytes("short", 5), 0, nullptr, 0, 0);
  Engine_ApplyStrokeToMainLayer();
  EXPECT_EQ(LayerPixels(1), picture);
  // Opening a drawing waits for the answer, also when its picture is damaged: the layer is empty then.
  Engine_SetLayerBasePNG(1, makeBytes("damaged", 7), hostAnswer("onLayerBasePNGSet", count));
  EXPECT_EQ(LayerPixels(1), Pixels());
  EXPECT_EQ(answers, 2);
}

TEST_F(Pictures, HostsMayPaintTheStrokeThemselves) {
  Engine_SetCurrentLayerIndex(1);
  int texture = 0;
  Engine_SetRenderLayerWithRawData(nullptr, 0,
                                   hostAnswer("onRender",
                                              [&](int layer, int framebuffer, int) {
                                                texture = layer;
                                                glBindFramebuffer(GL_FRAMEBUFFER, GLuint(framebuffer));
                                                glEnable(GL_SCISSOR_TEST);
                                                glScissor(0, kHeight - 10, 20, 10);
                                                glClearColor(1, 0, 0, 1);
                                                glClear(GL_COLOR_BUFFER_BIT);
                                              }),
                                   0, 0);
  Engine_ApplyStrokeToMainLayer();
  const Pixels pixels = LayerPixels(1);
  EXPECT_GT(texture, 0);
  ASSERT_FALSE(pixels.empty());
  const auto at = [&](int x, int y) {
    return Pixels(&pixels[4 * (y * kWidth + x)], &pixels[4 * (y * kWidth + x)] + 4);
  };
  EXPECT_EQ(at(19, 9), (Pixels{255, 0, 0, 255}));
  EXPECT_EQ(at(19, 10), (Pixels{0, 0, 0, 0}));
  EXPECT_EQ(at(20, 9), (Pixels{0, 0, 0, 0}));
}

TEST_F(Pictures, AHostThatPaintsNothingChangesNothing) {
  drawing.Take("watercolor.01");
  drawing.Stroke(30, 30, 150, 120);
  const Pixels wet = drawing.Pixels();
  drawing.Stroke(30, 120, 150, 30);
  Engine_SetRenderLayerWithRawData(nullptr, 0, nullptr, 0, 0);
  Engine_ApplyStrokeToMainLayer();
  Engine_Undo();
  drawing.Frame();
  EXPECT_TRUE(Engine_HasWetPaint());
  ExpectSamePicture(drawing.Pixels(), wet, kWidth, "wet again", 3);
}

TEST_F(Pictures, PaperComesBackWithUndo) {
  const float white[]{1, 1, 1, 1}, sand[]{1, 0.9f, 0.7f, 1};
  Engine_SetPaper("", white, "", "", nullptr, 0);
  Engine_SetLayerBaseRawData(0, makeBytes(picture), nullptr);
  drawing.Frame();
  Engine_SetPaper("papers/canvas.paper.png", sand, "", "", nullptr, 1);
  drawing.Frame();
  const Pixels paper = LayerPixels(0);
  EXPECT_NE(paper, picture);
  for (int i = 0; i < 3; ++i) {
    Engine_Undo();
    EXPECT_EQ(LayerPixels(0), picture);
    Engine_Redo();
    EXPECT_EQ(LayerPixels(0), paper);
  }
  Engine_EraseLayer(0, 0);  // the paper is there still
  EXPECT_EQ(LayerPixels(0), paper);
}

TEST(Paper, IsToldFromPaint) {
  const float white[]{1, 1, 1, 1}, sand[]{1, 0.9f, 0.7f, 1};
  for (const char* paper : {"", "papers/canvas.paper.png", "papers/paper.pattern.dot.png", "hidden"})
    for (const float* color : {white, sand}) {
      SCOPED_TRACE(testing::Message() << '"' << paper << '"' << (color == sand ? " in sand" : ""));
      Drawing drawing;
      const bool hidden = std::string(paper) == "hidden";
      Engine_SetPaper(hidden ? "" : paper, color, "", "", nullptr, 0);
      Engine_SetLayerHidden(0, hidden);
      drawing.Take("marker.02");
      Engine_SetCurrentLayerIndex(1);
      drawing.Stroke(30, 40, 160, 40);
      const auto painted = [] {
        int count = 0;
        for (int y = 0; y < kHeight; y += 13)
          for (int x = 0; x < kWidth; x += 13) count += Engine_IsPainted(float(x), float(y));
        return count;
      };
      const Pixels before = drawing.Pixels();
      EXPECT_TRUE(Engine_IsPainted(90, 40));
      EXPECT_FALSE(Engine_IsPainted(90, 120));
      drawing.Frame();
      EXPECT_EQ(drawing.Pixels(), before) << "it was only asked";
      Engine_Undo();
      drawing.Frame();
      EXPECT_EQ(painted(), 0);
    }
}

TEST(Paper, OfAnotherDrawingNeverComesBack) {
  const float white[]{1, 1, 1, 1};
  {
    Drawing other;
    Engine_SetPaper("papers/canvas.paper.png", white, "", "", nullptr, 0);
    other.Frame();
  }
  Drawing drawing;
  const Pixels blank = drawing.Pixels();
  Engine_SetPaper("papers/finegrain.paper.png", white, "", "", nullptr, 1);
  Engine_Undo();
  Engine_EraseLayer(0, 0);
  drawing.Frame();
  EXPECT_EQ(drawing.Pixels(), blank);
}

TEST_F(Pictures, OneMayStandBehindTheCanvas) {
  Engine_SetFrame(kWidth / 4, kHeight / 4, kWidth / 2, kHeight / 2);
  drawing.Frame();
  const Pixels before = drawing.Pixels();
  Engine_SetBackgroundTexture(makeBytes(UpsideDown(picture)), kWidth, kHeight);
  drawing.Frame();
  const Pixels shown = drawing.Pixels();
  for (const auto& [x, y] : {std::pair{3, 5}, {kWidth - 9, 20}, {70, kHeight - 2}})
    for (int c = 0; c < 3; ++c) EXPECT_EQ(shown[4 * (y * kWidth + x) + c], picture[4 * (y * kWidth + x) + c]);
  EXPECT_EQ(shown[4 * (kHeight / 2 * kWidth + kWidth / 2)], 255);
  Engine_SetBackgroundTexture(nullptr, 0, 0);
  drawing.Frame();
  EXPECT_EQ(drawing.Pixels(), before);
}

TEST_F(Pictures, HiddenBackgroundShowsTheChecker) {
  Pixels dark(32 * 32 * 4, 60);
  for (std::size_t i = 3; i < dark.size(); i += 4) dark[i] = 255;
  Engine_SetCheckerTexture(makeBytes(dark), 32, 32);
  Engine_SetLayerHidden(0, 1);
  drawing.Frame();
  EXPECT_EQ(drawing.Pixels()[0], 60);
  for (const int checker : {1, 0}) {
    Pixels preview;
    Engine_GetPreviewRawData(hostAnswer("onPreviewRawDataReady", [&](Bytes rgba) { preview = *rgba; }), 0, 0, 0,
                             checker);
    drawing.Frame();
    EXPECT_EQ(preview.at(3), checker ? 255 : 0);
    EXPECT_EQ(drawing.Pixels()[0], 60);  // a question leaves the view alone
  }
}

// --- Files ---

TEST(Png, SurvivesWithItsTransparency) {
  Pixels rgba = Picture(37, 11);
  for (std::size_t i = 0; i < rgba.size(); i += 4) {
    const int alpha = int(i) % 256;
    for (int c = 0; c < 3; ++c) rgba[i + c] = std::uint8_t(rgba[i + c] * alpha / 255);
    rgba[i + 3] = std::uint8_t(alpha);
  }
  rgba[0] = 255, rgba[3] = 10;  // brighter than its alpha allows
  const auto file = engine::Png_EncodeRGBA(37, 11, rgba.data());
  const auto image = engine::Png_Decode(file);
  ASSERT_TRUE(image);
  EXPECT_EQ(image->width, 37);
  EXPECT_EQ(image->channels, 4);
  EXPECT_EQ(image->pixels[0], 10);
  for (std::size_t i = 4; i < rgba.size(); ++i) ASSERT_NEAR(image->pixels[i], rgba[i], 1) << i;
  for (const std::size_t size : {std::size_t(0), std::size_t(7), std::size_t(40), file.size() - 20})
    EXPECT_FALSE(engine::Png_Decode({file.data(), size})) << size;
}

// Nothing in such a file says how bright its numbers are meant: as in any other one.
TEST(Png, WithSixteenBitsLosesOnlyTheLowerEight) {
  Pixels file;
  png_struct* png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
  png_info* info = png_create_info_struct(png);
  png_set_write_fn(
      png, &file,
      [](png_struct* png, std::uint8_t* bytes, std::size_t size) {
        auto& out = *static_cast<Pixels*>(png_get_io_ptr(png));
        out.insert(out.end(), bytes, bytes + size);
      },
      nullptr);
  png_set_IHDR(png, info, 1, 1, 16, PNG_COLOR_TYPE_RGB, PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_DEFAULT,
               PNG_FILTER_TYPE_DEFAULT);
  png_write_info(png, info);
  const std::uint8_t row[] = {20, 20, 128, 128, 240, 240};
  png_write_row(png, row);
  png_write_end(png, info);
  png_destroy_write_struct(&png, &info);
  const auto image = engine::Png_Decode(file);
  ASSERT_TRUE(image);
  EXPECT_EQ(image->pixels, (Pixels{20, 128, 240, 255}));
}

TEST(Png, DamagedFilesAreRefusedOrWhole) {
  const auto png = engine::Png_EncodeRGBA(40, 30, Picture(40, 30).data());
  std::mt19937 random(1);
  for (int i = 0; i < 600; ++i) {
    auto damaged = png;
    if (i % 2) damaged.resize(random() % png.size());
    for (int n = i % 3; n > 0 && !damaged.empty(); --n) damaged[random() % damaged.size()] ^= 1 << random() % 8;
    const auto image = engine::Png_Decode(damaged);
    if (!image) continue;
    EXPECT_EQ(image->pixels.size(), std::size_t(image->width) * image->height * image->channels);
  }
  auto huge = png;
  huge[18] = huge[22] = 0x3f;  // 16,000 pixels a side in some hundred bytes, with the right checksum
  const std::uint32_t sum = std::uint32_t(crc32(0, &huge[12], 17));
  for (int i = 0; i < 4; ++i) huge[29 + i] = std::uint8_t(sum >> (24 - 8 * i));
  EXPECT_FALSE(engine::Png_Decode(huge));
}

class TextureFiles : public Pictures {
 protected:
  void SetUp() override {
    std::filesystem::create_directories(folder / "inner");
    Asset_SetBaseFolder(folder.string());
  }
  void TearDown() override {
    Asset_SetBaseFolder("");
    Asset_SetSubFolder("");
    std::filesystem::remove_all(folder);
  }
  void Write(const std::string& name, int width, int height) {
    const Pixels pixels = Picture(width, height);
    const auto png = engine::Png_EncodeRGBA(width, height, pixels.data());
    std::ofstream(folder / name, std::ios::binary).write(reinterpret_cast<const char*>(png.data()), long(png.size()));
  }
  const std::filesystem::path folder = std::filesystem::temp_directory_path() / ("pictures" + std::to_string(getpid()));
};

TEST_F(TextureFiles, AreFoundInTheirFoldersAndNowhereElse) {
  using engine::Texture, engine::Wrap;
  Write("a.png", 3, 1), Write("inner/a.png", 4, 1), Write("grain.pvr", 5, 1);
  const auto width = [](const std::string& name) {
    const auto texture = Texture::Load(name, Wrap::Clamp);
    return texture ? texture->width() : 0;
  };
  EXPECT_EQ(width("a.png"), 3);
  EXPECT_EQ(width((folder / "inner/a.png").string()), 4);
  EXPECT_EQ(width("grain.png"), 5);
  EXPECT_EQ(width("grains/cloud.noise.png"), 512);
  EXPECT_EQ(width("assets/grains/cloud.noise.png"), 512);
  EXPECT_EQ(width("../" + folder.filename().string() + "/a.png"), 0);
  EXPECT_EQ(width("inner"), 0);
  Asset_SetSubFolder("inner");
  EXPECT_EQ(width("a.png"), 4);
}

TEST_F(TextureFiles, AreLoadedOnceAndMasksAreGrey) {
  using engine::Texture, engine::Wrap;
  const auto grain = Texture::Load("grains/cloud.noise.png", Wrap::Repeat);
  EXPECT_EQ(grain, Texture::Load("grains/cloud.noise.png", Wrap::Repeat));
  EXPECT_NE(grain, Texture::Load("grains/cloud.noise.png", Wrap::Clamp));  // a dab with the same picture
  EXPECT_TRUE(grain->isMask());
  EXPECT_FALSE(Texture::Load("papers/canvas.paper.png", Wrap::Repeat)->isMask());
}

TEST_F(TextureFiles, PicturesOfRegionsAreCentredWhenTheyAreTooWide) {
  Write("wide.png", 100, 80), Write("tall.png", 100, 120), Write("nearly.png", 201, 200);
  const auto layer = engine::Layer::NewFromTextureFile("wide.png", 1);
  ASSERT_TRUE(layer);
  EXPECT_EQ(layer->height(), 100);
  EXPECT_EQ(layer->ReadPixels(5, 9, 1, 1)[3], 0);
  EXPECT_EQ(layer->ReadPixels(5, 10, 1, 1)[1], 79);  // the last row lies lowest
  EXPECT_EQ(engine::Layer::NewFromTextureFile("tall.png", 1)->height(), 120);
  EXPECT_EQ(engine::Layer::NewFromTextureFile("nearly.png", 1)->height(), 200);
  EXPECT_FALSE(engine::Layer::NewFromTextureFile("none.png", 1));
}

}  // namespace
