#include "ui/grid/grid_orientation.h"

#include <cmath>

QTransform transformForOrientation(Orientation orientation) {
  return QTransform().rotate(90 * quarterTurns(orientation));
}

Orientation orientationForTransform(const QTransform& transform) {
  return orientationAfterQuarterTurns(int(std::round(std::atan2(transform.m12(), transform.m11()) / (M_PI / 2))));
}

Image turned(const Image& image, Orientation orientation) {
  return {turnImage(image.upright(), orientation), image.scale};
}
