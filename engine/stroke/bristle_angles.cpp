// Each way to hold the brush has its price: to be drawn askew, and to turn. The cheapest one is looked for from step to
// step, for each angle that it may end at. What all of these have in common is decided.

#include "engine/stroke/bristle_angles.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <numbers>
#include <numeric>

namespace engine {
namespace {

constexpr int kCount = 64;  // angles in half a turn
constexpr float kUnit = std::numbers::pi_v<float> / kCount;
constexpr float kSideways = std::numbers::pi_v<float> / 2;
constexpr float kTurn = 0.45f;  // the price of a radian, where that of being drawn sideways for one radius is 1
// In canvas points. A hand that holds a broader brush makes no larger hooks. And where two ways cost the same for long,
// the best one so far is taken: stamps of a broad brush are dear to draw again and again.
constexpr float kBroadest = 16, kLongest = 32, kLongestSlip = 5;

using Prices = std::array<float, kCount>;  // of the cheapest way to come to each angle
using Angles = std::array<std::uint8_t, kCount>;

int AngleOf(Vec2 direction) {
  return (int(std::lround(std::atan2(direction.y, direction.x) / kUnit)) + 2 * kCount) % kCount;
}
Vec2 DirectionOf(int angle) { return {std::cos(float(angle) * kUnit), std::sin(float(angle) * kUnit)}; }
float Between(int a, int b) { return float(std::min((a - b + kCount) % kCount, (b - a + kCount) % kCount)) * kUnit; }

// Gives the angle that the bristles best come from to each of them: mostly the same one.
Angles Turn(Prices& prices) {
  Angles from;
  std::iota(from.begin(), from.end(), std::uint8_t(0));
  for (const int side : {1, kCount - 1})  // to the next neighbour, twice round: half a turn leads to the same angle
    for (int i = 0, at = 0; i < 2 * kCount; ++i) {
      const int next = (at + side) % kCount;
      if (const float price = prices[at] + kTurn * kUnit; price < prices[next])
        prices[next] = price, from[next] = from[at];
      at = next;
    }
  return from;
}

}  // namespace

BristleAngles FindBristleAngles(std::optional<Vec2> before, std::span<const Vec2> steps, float radius) {
  radius = std::clamp(radius, 0.5f, kBroadest);
  Prices prices{};
  if (before)
    for (int i = 0; i < kCount; ++i) prices[i] = kTurn * Between(i, AngleOf(*before));
  std::vector<Angles> turns;  // after each step
  for (const Vec2 step : steps) {
    const float part = Length(step) / radius;
    for (int i = 0, own = AngleOf(step); i < kCount; ++i) prices[i] += part * std::sqrt(Between(i, own) / kSideways);
    turns.push_back(Turn(prices));
  }

  BristleAngles angles{std::vector<Vec2>(steps.size()), 0};
  auto angle = std::size_t(std::ranges::min_element(prices) - prices.begin());
  std::array<bool, kCount> open;  // that the next step may have
  open.fill(true);
  float way = 0;  // from there to the end
  for (std::size_t i = steps.size(); i-- > 0;) {
    angle = turns[i][angle];
    angles.drawn[i] = DirectionOf(int(angle));
    if (angles.decided > 0) continue;
    std::array<bool, kCount> here{};
    for (int next = 0; next < kCount; ++next)
      if (open[next]) here[turns[i][next]] = true;
    if (way >= kLongest || std::ranges::count(here, true) == 1) angles.decided = i + 1;
    open = here;
    way += Length(steps[i]);
  }
  // No bristle is like the one across from it. So each stroke is drawn with the same side of the brush ahead, also when
  // the pen slips back as it is set down. What leads farther than a slip decides, or else a broad brush would turn
  // round again and again under a hand that shades to and fro.
  const float slip = std::min(radius, kLongestSlip);
  Vec2 ahead = before.value_or(Vec2{});
  float gone = before ? kLongest : 0;
  std::size_t there = 0;
  for (; there < steps.size() && gone < kLongest && Length(ahead) < slip; ++there)
    ahead = ahead + steps[there], gone += Length(steps[there]);
  const bool isKnown = gone >= kLongest || Length(ahead) >= slip;
  if (there > 0) --there;
  if (!isKnown || angles.decided <= there) angles.decided = 0;
  const auto follow = [&](Vec2& drawn, Vec2 other) {
    if (drawn.x * other.x + drawn.y * other.y < 0) drawn = drawn * -1;
  };
  for (std::size_t i = there; i < steps.size(); ++i) follow(angles.drawn[i], i == there ? ahead : angles.drawn[i - 1]);
  for (std::size_t i = there; i-- > 0;) follow(angles.drawn[i], angles.drawn[i + 1]);
  return angles;
}

}  // namespace engine
