#pragma once
#include <vector>

#include "engine/geometry.h"

// A lasso stroke ends somewhere near its start; these rules close it. All points are canvas points.
// An empty result means that the user has tapped, not drawn: fewer than three different points.
namespace engine::lasso {

using Path = std::vector<Vec2>;

// Appends a curve from the last point to the first one that leaves and arrives in the directions of the drawn line.
Path CloseSmooth(Path path);

// Leaves a line of corners open: the host knows the corner that closes it.
Path KeepCorners(Path path);

// Cuts the ends off that wandered past each other, then closes what is left.
Path TrimAndClose(const Path& path);

// Appends the cubic curve as line pieces, without its first point.
void FlattenBezier(Vec2 from, Vec2 control1, Vec2 control2, Vec2 to, Path& path);

}  // namespace engine::lasso
