#include "ui/tools/paper/canvas_size.h"

#include <algorithm>
#include <cmath>

namespace {
constexpr double kLongestSide = 8000, kMostPixels = 1 << 24, kCentimetresInInch = 2.54;
}

CanvasSize::CanvasSize(QSizeF pixels, Unit unit, double density)
    : pixels_(pixels), unit_(unit), density_(std::isfinite(density) ? std::max(density, 1.0) : kUsualDensity) {}

double CanvasSize::currentRatio() const { return unit_ == Inch ? density_ : density_ / kCentimetresInInch; }

double CanvasSize::value(Field field) const {
  if (field == Density) return density_;
  const double pixels = field == UnitWidth || field == PixelWidth ? pixels_.width() : pixels_.height();
  return field == UnitWidth || field == UnitHeight ? pixels / currentRatio() : std::round(pixels);
}

CanvasSize::Refusal CanvasSize::set(Field field, double value) {
  if (std::isnan(value)) return {.tooSmall = true};
  QSizeF pixels = pixels_;
  switch (field) {
    case UnitWidth:
      pixels.setWidth(value * currentRatio());
      break;
    case UnitHeight:
      pixels.setHeight(value * currentRatio());
      break;
    case PixelWidth:
      pixels.setWidth(std::trunc(value));
      break;
    case PixelHeight:
      pixels.setHeight(std::trunc(value));
      break;
    case Density:  // the size in units stays
      pixels *= value / density_;
      break;
  }
  const double width = std::round(pixels.width()), height = std::round(pixels.height());
  if (std::min(width, height) < 1 || (field == Density && value < 1)) return {.tooSmall = true};
  const Refusal refusal{.sideTooLong = std::max(width, height) > kLongestSide,
                        .areaTooLarge = width * height > kMostPixels};
  if (refusal) return refusal;
  pixels_ = pixels;
  if (field == Density) density_ = value;
  return {};
}
