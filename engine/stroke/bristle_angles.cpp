#include "engine/stroke/bristle_angles.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <numbers>
#include <numeric>

// Each way to hold the brush has its price: to be drawn askew, and to turn. The cheapest one is looked for from step to
// step, for each angle that it may end at. What all of these have in common is decided.

namespace engine {
namespace {

constexpr int kCount = 64;  // angles in half a turn
constexpr float kUnit = std::numbers::pi_v<float> / kCount;
constexpr float kSideways = std::numbers::pi_v<float> / 2;
constexpr float kTurn = 0.45f;  // the price of a radian, where that of being drawn sideways for one radius is 1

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

BristleAngles FindBristleAngles(std::optional<Vec2> before, std::span<const Vec2> steps, float radius, bool ended) {
  Prices prices{};
  int newest = 0;
  if (before) {
    newest = AngleOf(*before);
    for (int i = 0; i < kCount; ++i) prices[i] = kTurn * Between(i, newest);
  }
  std::vector<Angles> turns;  // after each step
  for (const Vec2 step : steps) {
    if (const float length = Length(step); length > 0) {
      newest = AngleOf(step);
      for (int i = 0; i < kCount; ++i) prices[i] += length / radius * std::sqrt(Between(i, newest) / kSideways);
    }
    turns.push_back(Turn(prices));
  }

  BristleAngles angles{std::vector<Vec2>(steps.size()), 0};
  int angle = ended ? int(std::ranges::min_element(prices) - prices.begin()) : newest;
  std::array<bool, kCount> open;  // that the next step may have
  open.fill(true);
  for (std::size_t i = steps.size(); i-- > 0;) {
    if (ended || i + 1 < steps.size()) angle = turns[i][angle];
    angles.drawn[i] = DirectionOf(angle);
    if (angles.decided > 0) continue;
    std::array<bool, kCount> here{};
    for (int next = 0; next < kCount; ++next)
      if (open[next]) here[turns[i][next]] = true;
    if (std::ranges::count(here, true) == 1) angles.decided = i + 1;
    open = here;
  }
  return angles;
}

}  // namespace engine
