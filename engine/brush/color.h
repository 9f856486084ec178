#pragma once

namespace engine {

struct Color {
  float r = 0, g = 0, b = 0, a = 0;  // 0..1, not multiplied by alpha
  friend bool operator==(const Color&, const Color&) = default;
};

struct Hsl {
  float hue = 0;  // degrees, 0..360
  float saturation = 0, lightness = 0;
};
Hsl Color_RgbToHsl(const Color&);
Color Color_HslToRgb(const Hsl&, float alpha = 1);

}  // namespace engine
