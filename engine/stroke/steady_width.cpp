#include "engine/stroke/steady_width.h"

#include <algorithm>
#include <cmath>

namespace engine {
namespace {

constexpr float kTremble = 2;  // canvas points
constexpr float kSlow = 25;    // milliseconds for a canvas point; a hand that takes longer rests meanwhile

}  // namespace

void DrawingClock::Begin(Vec2 hand, std::int64_t time) { behind_ = hand, last_ = time, now_ = 0; }

float DrawingClock::Advance(Vec2 hand, std::int64_t time) {
  const float passed = float(std::max<std::int64_t>(time - last_, 1));
  last_ = time;
  const Vec2 leash = hand - behind_;
  const float length = Length(leash), pulled = length - kTremble;
  if (pulled <= 0) return now_;
  behind_ = behind_ + leash * (pulled / length);
  return now_ += std::min(passed, pulled * kSlow);
}

void SteadyWidth::Append(float time, float width) {
  constexpr float kUnseen = 1 / 1024.f;  // canvas points: a width settles without end, and each change is drawn anew
  width = std::round(width / kUnseen) * kUnseen;
  if (!passed_.empty() && passed_.back().time == time) {  // the hand rests
    width = std::min(width, passed_.back().width);
    passed_.pop_back();
  }
  Passed now{time, width, width};
  for (auto other = passed_.rbegin(); other != passed_.rend() && time - other->time <= kAround; ++other) {
    other->least = std::min(other->least, width);
    now.least = std::min(now.least, other->width);
  }
  passed_.push_back(now);
}

void SteadyWidth::ForgetBefore(float time) {
  while (passed_.size() > 1 && passed_[1].time < time - kReach) passed_.pop_front();
}

float SteadyWidth::Change() const {
  constexpr float kLately = 30;  // milliseconds, or else the steps of a mouse would be seen
  const Passed& last = passed_.back();
  auto since = passed_.rbegin();
  while (last.time - since->time < kLately && since + 1 != passed_.rend()) ++since;
  return (last.width - since->width) / std::max(last.time - since->time, kLately);
}

float SteadyWidth::LeastAt(float time) const {
  const auto next = std::ranges::lower_bound(passed_, time, {}, &Passed::time);
  if (next == passed_.begin()) return passed_.front().least;
  if (next == passed_.end()) return passed_.back().least;
  const Passed& before = *(next - 1);
  return std::lerp(before.least, next->least, (time - before.time) / (next->time - before.time));
}

float SteadyWidth::At(float time) const {
  constexpr int kPlaces = 16;
  const float last = passed_.back().time;
  time = std::max(std::min(time, last - kAround), std::min(kAround, last / 2));  // with as much around it at the ends
  const float from = std::max(time - kMean, passed_.front().time), to = std::min(time + kMean, passed_.back().time);
  float sum = 0;
  for (int i = 0; i < kPlaces; ++i) sum += LeastAt(std::lerp(from, to, (float(i) + 0.5f) / kPlaces));
  return sum / kPlaces;
}

}  // namespace engine
