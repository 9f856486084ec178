#include "document/formats/psd_blend_keys.h"

#include <algorithm>

namespace psd {
namespace {

struct Key {
  BlendMode mode;
  std::string_view letters;
};

using enum BlendMode;
constexpr Key kKeys[] = {{Normal, "norm"},      {Multiply, "mul "},    {Screen, "scrn"},     {Lighten, "lite"},
                         {Darken, "dark"},      {ColorBurn, "idiv"},   {LinearBurn, "lbrn"}, {ColorDodge, "div "},
                         {LinearDodge, "lddg"}, {Overlay, "over"},     {SoftLight, "sLit"},  {HardLight, "hLit"},
                         {VividLight, "vLit"},  {LinearLight, "lLit"}, {PinLight, "pLit"},   {Hardmix, "hMix"},
                         {Difference, "diff"},  {Exclusion, "smud"},   {Hue, "hue "},        {Saturation, "sat "},
                         {Color, "colr"},       {Luminosity, "lum "}};

// Two numbers that the layers panel doesn't offer, but a package may hold.
constexpr Key kWrittenOnly[] = {{BlendMode(5), "mul "}, {BlendMode(6), "diss"}};

}  // namespace

BlendMode blendModeOfKey(std::string_view key) {
  const auto found = std::ranges::find(kKeys, key, &Key::letters);
  return found == std::end(kKeys) ? Normal : found->mode;
}

std::string_view keyOfBlendMode(BlendMode mode) {
  for (const Key& key : kKeys)
    if (key.mode == mode) return key.letters;
  for (const Key& key : kWrittenOnly)
    if (key.mode == mode) return key.letters;
  return "norm";
}

}  // namespace psd
