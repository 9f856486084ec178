#include "ui/grid/grid_orientation.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "document/package/flatten.h"

namespace {
constexpr std::array kClockwise{0, 2, 1, 3};  // the orientations after no, one, two and three quarter turns

int quartersOf(int orientation) { return int(std::ranges::find(kClockwise, orientation) - kClockwise.begin()) % 4; }
int orientationOf(int quarters) { return kClockwise[(quarters % 4 + 4) % 4]; }
}  // namespace

QTransform transformForOrientation(int orientation) { return QTransform().rotate(90 * quartersOf(orientation)); }

int orientationForTransform(const QTransform& transform) {
  return orientationOf(int(std::round(std::atan2(transform.m12(), transform.m11()) / (M_PI / 2))));
}

int orientationAfter(int orientation, int turn) { return orientationOf(quartersOf(orientation) + quartersOf(turn)); }

int turnBetween(int from, int to) { return orientationOf(quartersOf(to) - quartersOf(from)); }

Image turned(const Image& image, int orientation) { return {turnImage(image.upright(), orientation), image.scale}; }
