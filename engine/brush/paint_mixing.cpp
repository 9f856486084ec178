#include "engine/brush/paint_mixing.h"

#include <algorithm>

namespace engine {
namespace {

constexpr int kLongestDelay = 99;
constexpr Color kWhite{1, 1, 1, 1};

Color Blend(Color a, Color b, float share) {  // keeps the alpha of `a`
  return {a.r + share * (b.r - a.r), a.g + share * (b.g - a.g), a.b + share * (b.b - a.b), a.a};
}

}  // namespace

void Mixing::Begin(const MixSettings& settings, Color brush) {
  carried_ = settings.withTransparency ? Color{1, 1, 1, brush.a} : brush;
  countdown_ = 0;
  takesFirstSample_ = settings.withTransparency;
  distance_ = 0;
  pending_.clear();
}

void Mixing::PickUp(const MixSettings& settings, Color brush, const ColorMap& map, Vec2 position) {
  if (distance_ < settings.startDistance || --countdown_ > 0) return;
  countdown_ = settings.period;
  const Color sample = map.Sample(position.x, position.y);
  const bool empty = sample.r < 0;
  if (takesFirstSample_) {
    takesFirstSample_ = false;
    if (!empty) carried_ = {sample.r, sample.g, sample.b, brush.a};
  } else if (empty) {
    carried_ = Blend(carried_, settings.withTransparency ? kWhite : brush, settings.rateOut);
  } else {
    carried_ = Blend(carried_, sample, settings.rateIn);
  }
}

Color Mixing::Mix(const MixSettings& settings, Color own) const {
  const Color mixed = Blend(carried_, own, settings.color * settings.color);
  return {mixed.r, mixed.g, mixed.b, own.a};
}

void Mixing::Deposit(const MixSettings& settings, ColorMap& map, Color color, Vec2 position, float diameter) {
  pending_.push_back({color, position, diameter});
  while (static_cast<int>(pending_.size()) > std::clamp(settings.writeDelay, 0, kLongestDelay)) {
    const Pending& oldest = pending_.front();
    map.Deposit(oldest.color, oldest.position.x, oldest.position.y, oldest.diameter * settings.stampScale);
    pending_.erase(pending_.begin());
  }
}

void Mixing::WritePending(const MixSettings& settings, ColorMap& map) {
  for (const Pending& p : pending_) map.Deposit(p.color, p.position.x, p.position.y, p.diameter * settings.stampScale);
  pending_.clear();
}

}  // namespace engine
