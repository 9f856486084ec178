#pragma once
// How the bristles of a flat brush lie along a stroke: across its way. But a painter who moves it to and fro doesn't
// turn it round at each end, nor for the small hook of a hand that is lifted: they turn where a new direction lasts.

#include <optional>
#include <span>
#include <vector>

#include "engine/geometry.h"

namespace engine {

struct BristleAngles {
  std::vector<Vec2> drawn;  // a unit vector for each step: the direction, or its opposite on the way back
  std::size_t decided = 0;  // so many of them stay, whatever comes next: the next call may begin behind them
};

// `steps` lead on from where the bristles were drawn in the direction `before`: none where the stroke begins. `radius`
// is half the brush's width.
BristleAngles FindBristleAngles(std::optional<Vec2> before, std::span<const Vec2> steps, float radius);

}  // namespace engine
