// The 22 ways in which a layer can lie over another, against their formulas in double precision.

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>

#include "engine/layers/layer.h"
#include "tests/engine/drawing.h"

namespace {

using namespace engine;
using enum BlendMode;
using Rgb = std::array<double, 3>;

double Burn(double s, double d) { return d >= 1 ? 1 : s <= 0 ? 0 : 1 - std::min(1., (1 - d) / s); }
double Dodge(double s, double d) { return d <= 0 ? 0 : s >= 1 ? 1 : std::min(1., d / (1 - s)); }

double Separate(BlendMode mode, double s, double d) {
  switch (mode) {
    case Multiply:
      return s * d;
    case Screen:
      return s + d - s * d;
    case Lighten:
      return std::max(s, d);
    case Darken:
      return std::min(s, d);
    case ColorBurn:
      return Burn(s, d);
    case LinearBurn:
      return std::max(0., s + d - 1);
    case ColorDodge:
      return Dodge(s, d);
    case LinearDodge:
      return std::min(1., s + d);
    case Overlay:
      return d <= .5 ? 2 * s * d : 1 - 2 * (1 - s) * (1 - d);
    case SoftLight:
      return s <= .5 ? d - (1 - 2 * s) * d * (1 - d) : d + (2 * s - 1) * (std::sqrt(d) - d);
    case HardLight:
      return s <= .5 ? 2 * s * d : 1 - 2 * (1 - s) * (1 - d);
    case VividLight:
      return s <= .5 ? Burn(2 * s, d) : Dodge(2 * s - 1, d);
    case LinearLight:
      return std::clamp(d + 2 * s - 1, 0., 1.);
    case PinLight:
      return s <= .5 ? std::min(d, 2 * s) : std::max(d, 2 * s - 1);
    case Hardmix:
      return s + d >= 1;
    case Difference:
      return std::abs(s - d);
    case Exclusion:
      return s + d - 2 * s * d;
    default:
      return s;
  }
}

double Lum(const Rgb& c) { return .3 * c[0] + .59 * c[1] + .11 * c[2]; }
double Sat(const Rgb& c) { return *std::ranges::max_element(c) - *std::ranges::min_element(c); }
Rgb SetLum(Rgb c, double wanted) {
  const double move = wanted - Lum(c);
  for (double& v : c) v += move;
  const double low = *std::ranges::min_element(c), high = *std::ranges::max_element(c);
  for (double& v : c) {
    if (low < 0) v = wanted + (v - wanted) * wanted / (wanted - low);
    if (high > 1) v = wanted + (v - wanted) * (1 - wanted) / (high - wanted);
  }
  return c;
}
Rgb SetSat(Rgb c, double wanted) {
  const double low = *std::ranges::min_element(c), range = Sat(c);
  for (double& v : c) v = range > 0 ? (v - low) * wanted / range : 0;
  return c;
}

Rgb Blend(BlendMode mode, const Rgb& s, const Rgb& d) {
  if (mode == Hue) return SetLum(SetSat(s, Sat(d)), Lum(d));
  if (mode == Saturation) return SetLum(SetSat(d, Sat(s)), Lum(d));
  if (mode == BlendMode::Color) return SetLum(s, Lum(d));
  if (mode == Luminosity) return SetLum(d, Lum(s));
  return {Separate(mode, s[0], d[0]), Separate(mode, s[1], d[1]), Separate(mode, s[2], d[2])};
}

// Colours that meet every branch, side by side in one picture. Alphas are such that premultiplied bytes are exact.
const std::array<std::array<int, 4>, 12> kColors{{{0, 0, 0, 255},
                                                  {255, 255, 255, 255},
                                                  {51, 102, 204, 255},
                                                  {206, 150, 48, 255},
                                                  {255, 0, 102, 255},
                                                  {102, 255, 0, 255},
                                                  {51, 102, 102, 102},
                                                  {0, 51, 153, 153},
                                                  {204, 51, 0, 204},
                                                  {51, 51, 51, 51},
                                                  {0, 0, 0, 51},
                                                  {0, 0, 0, 0}}};
constexpr int kCount = int(kColors.size());

TEST(Blending, FollowsItsFormulas) {
  Drawing drawing;
  Image across{kCount, kCount, 4, {}}, down = across;
  for (int y = 0; y < kCount; ++y)
    for (int x = 0; x < kCount; ++x)
      for (int c = 0; c < 4; ++c) {
        across.pixels.push_back(std::uint8_t(kColors[x][c]));
        down.pixels.push_back(std::uint8_t(kColors[y][c]));
      }
  Layer source(across), backdrop(down), result(kCount, kCount);
  source.SetAuxiliaryLayer(&backdrop);
  for (const bool locked : {false, true})
    for (const int mode : {0, 1, 2, 3, 4, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 21, 22, 23, 24}) {
      source.SetCompositingMode(mode);
      source.SetCompositeAlphaLocked(locked);
      result.BindFramebuffer();
      source.Draw();
      const auto pixels = result.ReadPixels();
      for (int i = 0; i < kCount * kCount; ++i) {
        const auto &s = kColors[i % kCount], &d = kColors[i / kCount];
        const double sa = s[3] / 255., da = d[3] / 255.;
        Rgb sc{}, dc{};
        for (int c = 0; c < 3; ++c) sc[c] = sa > 0 ? s[c] / 255. / sa : 0, dc[c] = da > 0 ? d[c] / 255. / da : 0;
        const Rgb both = Blend(BlendMode(mode), sc, dc);
        double expected[4];
        for (int c = 0; c < 3; ++c)
          expected[c] = (locked ? 0 : sa * sc[c] * (1 - da)) + da * dc[c] * (1 - sa) + sa * da * both[c];
        expected[3] = locked ? da : sa + da - sa * da;
        if (mode == Erase)
          for (int c = 0; c < 4; ++c) expected[c] = d[c] / 255. * (locked ? 1 : 1 - sa);
        for (int c = 0; c < 4; ++c)
          ASSERT_NEAR(pixels[4 * i + c], 255 * expected[c], 1.5)
              << "mode " << mode << (locked ? " locked" : "") << ", colour " << i % kCount << " over " << i / kCount
              << ", channel " << c;
      }
    }
}

// However it was rounded: no file could hold such a pixel.
TEST(Blending, NoColourExceedsItsAlpha) {
  constexpr int kSide = 256;  // each alpha over each other one
  Drawing drawing;
  Image across{kSide, kSide, 4, {}}, down = across;
  for (int i = 0; i < kSide * kSide; ++i)
    for (const int share : {255, i % 251, 0, 255}) {
      across.pixels.push_back(std::uint8_t(i % kSide * share / 255));
      down.pixels.push_back(std::uint8_t(i / kSide * (255 - share % 255) / 255));
    }
  Layer source(across), backdrop(down), result(kSide, kSide);
  source.SetAuxiliaryLayer(&backdrop);
  for (const bool locked : {false, true})
    for (const float opacity : {1.f, 0.7f, 0.3f})
      for (int mode = 0; mode <= int(Luminosity); ++mode) {
        source.SetCompositingMode(mode);
        source.SetCompositeAlphaLocked(locked);
        source.SetOpacity(opacity);
        result.BindFramebuffer();
        source.Draw();
        const auto pixels = result.ReadPixels();
        int most = 0;
        for (std::size_t i = 0; i < pixels.size(); ++i) most = std::max(most, pixels[i] - pixels[i | 3]);
        EXPECT_EQ(most, 0) << "mode " << mode << (locked ? " locked" : "") << " at " << opacity;
      }
}

TEST(Blending, ALayerIsItsPixelsUnlessSomethingShapesThem) {
  Drawing drawing;
  Layer backdrop(4, 4), mask(4, 4);
  const struct {
    const char* what;
    bool shapes;
    std::function<void(Layer&)> set;
  } cases[] = {
      {"nothing", false, [](Layer&) {}},
      {"opacity", true, [](Layer& layer) { layer.SetOpacity(0.5f); }},
      {"an eraser", true, [](Layer& layer) { layer.SetEraser(true); }},
      {"a grain without strength", false, [](Layer& layer) { layer.SetGrainTexture(1, "grains/cloud.noise.png"); }},
      {"a grain without a picture", false, [](Layer& layer) { layer.grain(1).factor = 0.5f; }},
      {"a grain", true,
       [](Layer& layer) { layer.SetGrainTexture(1, "grains/cloud.noise.png"), layer.grain(1).factor = 0.5f; }},
      {"a second shape over nothing", false, [&](Layer& layer) { layer.SetAlphaMode(3, &mask); }},
      {"a second shape", true,
       [&](Layer& layer) { layer.SetAuxiliaryLayer(&backdrop), layer.SetAlphaMode(3, &mask); }}};
  for (const auto& one : cases) {
    Layer layer(4, 4);
    one.set(layer);
    EXPECT_EQ(layer.NeedsCompositing(), one.shapes) << one.what;
    EXPECT_EQ(layer.GetAlphaMode(), layer.GetAuxiliaryLayer() ? 3 : 0) << one.what;
  }
}

TEST(Blending, ARegionHoldsOnlyWhereItWasAskedFor) {
  Drawing drawing;
  ShaderProgram_SetFolder("shaders~coloring/");
  Image halves{2, 1, 4, {255, 0, 0, 255, 0, 0, 255, 255}};
  Layer paint(2, 1, {0, 1, 0, 1}), nothing(2, 1), result(2, 1);
  paint.Clear(), nothing.Clear();
  paint.SetAuxiliaryLayer(&nothing);
  paint.SetMaskLayer(std::make_shared<Layer>(halves));
  const auto reaches = [&] {
    result.BindFramebuffer();
    paint.Draw();
    const auto pixels = result.ReadPixels();
    return std::pair(pixels[3] > 0, pixels[7] > 0);
  };
  paint.SampleMaskColor({1, 0});
  EXPECT_EQ(reaches(), std::pair(false, true));
  paint.SetMaskSampling(false);
  EXPECT_EQ(reaches(), std::pair(true, true));
  paint.SampleMaskColor({1, 0});
  EXPECT_EQ(reaches(), std::pair(true, true));
  ShaderProgram_SetFolder("");
}

// Some ways of laying paint down read the very layer that they draw into.
TEST(Blending, IntoTheBackdropItselfIsTheSame) {
  Drawing drawing;
  Image picture{3, 1, 4, {200, 40, 0, 200, 10, 60, 100, 100, 0, 0, 0, 0}};
  Image below{3, 1, 4, {90, 80, 70, 255, 90, 80, 70, 128, 0, 30, 0, 40}};
  Layer source(picture), backdrop(below), apart(3, 1);
  source.SetCompositingMode(int(Overlay));
  source.SetAuxiliaryLayer(&backdrop);
  apart.BindFramebuffer();
  source.Draw();
  const auto expected = apart.ReadPixels();
  backdrop.BindFramebuffer();
  source.Draw();
  EXPECT_EQ(backdrop.ReadPixels(), expected);
}

// A small picture over a part of the layer, with each program that can show it.
TEST(Blending, AnOverlayLooksAsIfItWerePaintedIn) {
  Drawing drawing;
  const auto filled = [](int side, int first) {
    Image image{side, side, 4, {}};
    for (int i = 0; i < side * side; ++i)
      for (const int value : {first, 5 * i, 60, 120 + 7 * i}) image.pixels.push_back(std::uint8_t(value));
    return image;
  };
  Layer overlay(filled(2, 90)), backdrop(filled(4, 20)), white(4, 4, {1, 1, 1, 1}), result(4, 4);
  const struct {
    int mode;
    GLenum equation, rest;
  } ways[] = {{engine::Normal, GL_FUNC_ADD, GL_ONE_MINUS_SRC_ALPHA}, {Maximum, GL_MAX_EXT, GL_ONE}};
  for (const auto& way : ways)
    for (const bool grain : {false, true})
      for (const bool mask : {false, true}) {
        Layer source(filled(4, 40)), painted(filled(4, 40));
        painted.BindFramebuffer();
        overlay.SetBlendFactors(GL_ONE, way.rest);
        draw.BlendEquation(way.equation);
        overlay.Draw(false, painted.rect(), {1, 2, 2, 2});
        draw.BlendEquation(GL_FUNC_ADD);
        source.SetOverlay(&overlay, way.mode);
        source.SetOverlayOffset({1, 2});
        std::vector<std::uint8_t> pixels[2];
        for (Layer* layer : {&source, &painted}) {
          layer->SetAuxiliaryLayer(&backdrop);
          if (mask) layer->SetAlphaMode(2, &white);
          if (grain) layer->SetGrainTexture(0, "grains/cloud.noise.png"), layer->grain(0).factor = 0.5f;
          white.Clear();
          result.BindFramebuffer();
          layer->Draw();
          pixels[layer == &painted] = result.ReadPixels();
        }
        for (std::size_t i = 0; i < pixels[0].size(); ++i)
          ASSERT_NEAR(pixels[0][i], pixels[1][i], 1) << "mode " << way.mode << ", grain " << grain << ", mask " << mask;
      }
}

}  // namespace
