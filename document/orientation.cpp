#include "document/orientation.h"

#include <QTransform>
#include <algorithm>
#include <array>

namespace {
constexpr std::array kByQuarterTurns{Orientation::Upright, Orientation::Clockwise, Orientation::UpsideDown,
                                     Orientation::Anticlockwise};
}

Orientation orientationFromNumber(int stored) { return Orientation(std::clamp(stored, 0, 3)); }

int quarterTurns(Orientation orientation) {
  return int(std::ranges::find(kByQuarterTurns, orientation) - kByQuarterTurns.begin());
}

Orientation orientationAfterQuarterTurns(int clockwise) { return kByQuarterTurns[size_t((clockwise % 4 + 4) % 4)]; }

Orientation orientationAfter(Orientation orientation, Orientation turn) {
  return orientationAfterQuarterTurns(quarterTurns(orientation) + quarterTurns(turn));
}

Orientation turnBetween(Orientation from, Orientation to) {
  return orientationAfterQuarterTurns(quarterTurns(to) - quarterTurns(from));
}

QImage turnImage(const QImage& image, Orientation orientation) {
  if (orientation == Orientation::Upright || image.isNull()) return image;
  return image.transformed(QTransform().rotate(90 * quarterTurns(orientation)));
}
