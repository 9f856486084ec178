#include "engine/brush/color.h"

#include <algorithm>
#include <cmath>

namespace engine {
namespace {
constexpr float kGrey = 0.00001f;  // chroma below which there is no hue
}

Hsl Color_RgbToHsl(const Color& c) {
  const float high = std::max({c.r, c.g, c.b}), low = std::min({c.r, c.g, c.b}), chroma = high - low;
  const float lightness = (high + low) / 2;
  if (chroma < kGrey) return {0, 0, lightness};
  float sector;
  if (high - c.r < kGrey)
    sector = (c.g - c.b) / chroma + (c.g < c.b ? 6 : 0);
  else if (high - c.g < kGrey)
    sector = (c.b - c.r) / chroma + 2;
  else
    sector = (c.r - c.g) / chroma + 4;
  return {60 * sector, chroma / (1 - std::abs(2 * lightness - 1)), lightness};
}

Color Color_HslToRgb(const Hsl& hsl, float alpha) {
  const float chroma = (1 - std::abs(2 * hsl.lightness - 1)) * hsl.saturation;
  const float low = hsl.lightness - chroma / 2, high = low + chroma;
  const float sector = hsl.hue / 60;
  const float middle = low + chroma * (1 - std::abs(std::fmod(sector, 2.0f) - 1));
  if (!(sector >= 0 && sector <= 6)) return {low, low, low, alpha};
  switch (static_cast<int>(sector)) {
    case 0:
      return {high, middle, low, alpha};
    case 1:
      return {middle, high, low, alpha};
    case 2:
      return {low, high, middle, alpha};
    case 3:
      return {low, middle, high, alpha};
    case 4:
      return {middle, low, high, alpha};
    default:
      return {high, low, middle, alpha};
  }
}

}  // namespace engine
