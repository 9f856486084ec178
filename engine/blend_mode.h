#pragma once
// How a picture meets what lies below it: in the engine, the layers panel, packages, and in software.

enum class BlendMode {  // the numbers are in files
  Normal = 0,
  Multiply = 1,
  Screen = 2,
  Lighten = 3,
  Darken = 4,
  ColorBurn = 7,
  LinearBurn = 8,
  ColorDodge = 9,
  LinearDodge = 10,
  Overlay = 11,
  SoftLight = 12,
  HardLight = 13,
  VividLight = 14,
  LinearLight = 15,
  PinLight = 16,
  Hardmix = 17,
  Difference = 18,
  Exclusion = 19,
  Hue = 20,
  Saturation = 21,
  Color = 22,
  Luminosity = 23,
};

// What two layers become when they are merged. These modes add up: both together, laid over anything, look as they did
// one after the other. All else becomes the picture that was seen.
constexpr BlendMode MergedMode(BlendMode upper, BlendMode lower) {
  const bool addsUp = upper == BlendMode::Multiply || upper == BlendMode::Screen || upper == BlendMode::Exclusion;
  return upper == lower && addsUp ? upper : BlendMode::Normal;
}
