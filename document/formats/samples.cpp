#include "document/formats/samples.h"

#include <array>
#include <cmath>

namespace {

constexpr int kSteps = 1 << 14;  // so many that dark tones differ by less than one of eight bits

std::array<std::uint8_t, kSteps + 1> makeTones() {
  std::array<std::uint8_t, kSteps + 1> tones{};
  for (int i = 0; i <= kSteps; ++i) {
    const double light = double(i) / kSteps;
    const double tone = light <= 0.0031308 ? 12.92 * light : 1.055 * std::pow(light, 1 / 2.4) - 0.055;
    tones[std::size_t(i)] = std::uint8_t(std::lround(255 * tone));
  }
  return tones;
}

}  // namespace

std::uint16_t toSample(float light) {
  static const auto tones = makeTones();
  const std::size_t step = light > 0 ? std::size_t(std::fmin(light, 1.0F) * kSteps + 0.5F) : 0;  // also for no number
  return toSample(tones[step]);
}

void makeGrey(std::span<std::uint16_t> rgba) {
  for (std::size_t i = 0; i < rgba.size(); i += 4) rgba[i + 1] = rgba[i + 2] = rgba[i];
}
