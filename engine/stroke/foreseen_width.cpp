#include "engine/stroke/foreseen_width.h"

#include <algorithm>
#include <cmath>

namespace engine {
namespace {

constexpr float kAhead = 100;                    // milliseconds
constexpr float kSoaking = 55;                   // milliseconds in which two thirds of it are done
constexpr std::int64_t kRests = 40;              // milliseconds without any way
constexpr float kEven = 0.08f, kUnseen = 0.01f;  // of what speeds can change; no hand keeps its own exactly

}  // namespace

void ForeseenWidth::Append(float time, float width, std::int64_t now) {
  if (!HasBegun()) foreseen_ = now;
  if (steady_.IsEmpty() || time > steady_.Newest().time) advanced_ = now;
  steady_.Append(time, width);
}

void ForeseenWidth::Foresee(std::int64_t now) {
  const auto [time, width] = steady_.Newest();
  const float most = most_ - least_, passed = float(std::max<std::int64_t>(now - foreseen_, 0));
  foreseen_ = now;
  if (HasBegun()) {
    const float trend = now - advanced_ > kRests ? 0 : -steady_.Change() * kAhead;
    const float thinning = std::clamp(trend - kEven * most, 0.f, most);
    thinning_ = std::max(thinning, std::lerp(thinning, thinning_, std::exp(-passed / kSoaking)));
    if (thinning_ < kUnseen * most) thinning_ = 0;
  }
  if (thinning_ == 0) return;
  constexpr float kStep = SteadyWidth::kMean;
  continued_ = steady_;
  for (float ahead = kStep; ahead <= SteadyWidth::kReach; ahead += kStep)
    continued_.Append(time + ahead, std::max(least_, width - thinning_ * ahead / kAhead));
}

float ForeseenWidth::At(float time) const {
  const float steady = steady_.At(time);
  if (thinning_ == 0 || steady_.Newest().time - time >= SteadyWidth::kReach) return steady;
  return std::min(steady, continued_.At(time));
}

}  // namespace engine
