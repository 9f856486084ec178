#include "services/blend.h"

#include <QPainter>
#include <algorithm>
#include <array>
#include <cmath>

namespace {

using Rgb = std::array<float, 3>;

float clamped(float value) { return std::clamp(value, 0.f, 1.f); }
float multiply(float b, float s) { return b * s; }
float screen(float b, float s) { return b + s - b * s; }
float lighten(float b, float s) { return std::max(b, s); }
float darken(float b, float s) { return std::min(b, s); }
float colorBurn(float b, float s) { return b >= 1 ? 1 : s <= 0 ? 0 : 1 - std::min(1.f, (1 - b) / s); }
float linearBurn(float b, float s) { return clamped(b + s - 1); }
float colorDodge(float b, float s) { return b <= 0 ? 0 : s >= 1 ? 1 : std::min(1.f, b / (1 - s)); }
float linearDodge(float b, float s) { return clamped(b + s); }
float hardLight(float b, float s) { return s <= 0.5f ? multiply(b, 2 * s) : screen(b, 2 * s - 1); }
float overlay(float b, float s) { return hardLight(s, b); }
float softLight(float b, float s) {
  if (s <= 0.5f) return b - (1 - 2 * s) * b * (1 - b);
  return b + (2 * s - 1) * (std::sqrt(b) - b);
}
float vividLight(float b, float s) { return s <= 0.5f ? colorBurn(b, 2 * s) : colorDodge(b, 2 * s - 1); }
float linearLight(float b, float s) { return clamped(b + 2 * s - 1); }
float pinLight(float b, float s) { return s <= 0.5f ? std::min(b, 2 * s) : std::max(b, 2 * s - 1); }
float hardmix(float b, float s) { return b + s >= 1 ? 1 : 0; }
float difference(float b, float s) { return std::abs(b - s); }
float exclusion(float b, float s) { return b + s - 2 * b * s; }

float luminosity(const Rgb& c) { return 0.3f * c[0] + 0.59f * c[1] + 0.11f * c[2]; }
float saturation(const Rgb& c) { return std::max({c[0], c[1], c[2]}) - std::min({c[0], c[1], c[2]}); }

Rgb withLuminosity(Rgb c, float wanted) {
  float shift = wanted - luminosity(c);
  for (float& v : c) v += shift;
  float least = std::min({c[0], c[1], c[2]}), most = std::max({c[0], c[1], c[2]});
  for (float& v : c) {
    if (least < 0) v = wanted + (v - wanted) * wanted / (wanted - least);
    if (most > 1) v = wanted + (v - wanted) * (1 - wanted) / (most - wanted);
  }
  return c;
}

Rgb withSaturation(Rgb c, float wanted) {
  float least = std::min({c[0], c[1], c[2]}), range = saturation(c);
  for (float& v : c) v = range > 0 ? (v - least) * wanted / range : 0;
  return c;
}

Rgb hue(const Rgb& b, const Rgb& s) { return withLuminosity(withSaturation(s, saturation(b)), luminosity(b)); }
Rgb saturate(const Rgb& b, const Rgb& s) { return withLuminosity(withSaturation(b, saturation(s)), luminosity(b)); }
Rgb colour(const Rgb& b, const Rgb& s) { return withLuminosity(s, luminosity(b)); }
Rgb luminous(const Rgb& b, const Rgb& s) { return withLuminosity(b, luminosity(s)); }

template <float (*channel)(float, float)>
Rgb each(const Rgb& b, const Rgb& s) {
  return {channel(b[0], s[0]), channel(b[1], s[1]), channel(b[2], s[2])};
}

struct Pixel {
  Rgb color{};  // not premultiplied
  float alpha = 0;
  explicit Pixel(QRgb packed) : alpha(float(qAlpha(packed)) / 255) {
    if (qAlpha(packed) == 0) return;
    float scale = 1 / float(qAlpha(packed));
    color = {float(qRed(packed)) * scale, float(qGreen(packed)) * scale, float(qBlue(packed)) * scale};
  }
};

// Where the backdrop is transparent the upper colour stays as it is; where it is opaque the mode decides.
template <Rgb (*mix)(const Rgb&, const Rgb&)>
void blendWith(QImage& below, const QImage& above, float opacity) {
  int width = std::min(below.width(), above.width()), height = std::min(below.height(), above.height());
  for (int y = 0; y < height; ++y) {
    auto to = reinterpret_cast<QRgb*>(below.scanLine(y));
    auto from = reinterpret_cast<const QRgb*>(above.constScanLine(y));
    for (int x = 0; x < width; ++x) {
      if (qAlpha(from[x]) == 0) continue;
      Pixel b(to[x]), s(from[x]);
      float sourceAlpha = s.alpha * opacity, alpha = sourceAlpha + b.alpha * (1 - sourceAlpha);
      Rgb mixed = mix(b.color, s.color);
      int channels[3];
      for (size_t i = 0; i < 3; ++i) {
        float source = (1 - b.alpha) * s.color[i] + b.alpha * mixed[i];
        float sum = sourceAlpha * source + b.alpha * (1 - sourceAlpha) * b.color[i];
        channels[i] = int(std::lround(std::min(clamped(sum), alpha) * 255));
      }
      to[x] = qRgba(channels[0], channels[1], channels[2], int(std::lround(clamped(alpha) * 255)));
    }
  }
}

constexpr std::pair<BlendMode, void (*)(QImage&, const QImage&, float)> kBlenders[] = {
    {BlendMode::Multiply, blendWith<each<multiply>>},       {BlendMode::Screen, blendWith<each<screen>>},
    {BlendMode::Lighten, blendWith<each<lighten>>},         {BlendMode::Darken, blendWith<each<darken>>},
    {BlendMode::ColorBurn, blendWith<each<colorBurn>>},     {BlendMode::LinearBurn, blendWith<each<linearBurn>>},
    {BlendMode::ColorDodge, blendWith<each<colorDodge>>},   {BlendMode::LinearDodge, blendWith<each<linearDodge>>},
    {BlendMode::Overlay, blendWith<each<overlay>>},         {BlendMode::SoftLight, blendWith<each<softLight>>},
    {BlendMode::HardLight, blendWith<each<hardLight>>},     {BlendMode::VividLight, blendWith<each<vividLight>>},
    {BlendMode::LinearLight, blendWith<each<linearLight>>}, {BlendMode::PinLight, blendWith<each<pinLight>>},
    {BlendMode::Hardmix, blendWith<each<hardmix>>},         {BlendMode::Difference, blendWith<each<difference>>},
    {BlendMode::Exclusion, blendWith<each<exclusion>>},     {BlendMode::Hue, blendWith<hue>},
    {BlendMode::Saturation, blendWith<saturate>},           {BlendMode::Color, blendWith<colour>},
    {BlendMode::Luminosity, blendWith<luminous>},
};

}  // namespace

void blend(QImage& below, const QImage& above, BlendMode mode, double opacity) {
  below.convertTo(QImage::Format_ARGB32_Premultiplied);
  for (auto [known, blender] : kBlenders)
    if (known == mode)
      return blender(below, above.convertToFormat(QImage::Format_ARGB32_Premultiplied), float(opacity));
  QPainter painter(&below);  // normal, as is every number that is no mode
  painter.setOpacity(opacity);
  painter.drawImage(0, 0, above);
}
