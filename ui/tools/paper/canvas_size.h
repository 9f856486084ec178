#pragma once
// The size of a canvas in pixels, and the same in inches or centimetres. Every change is tested against what a canvas
// can be, and one that is refused changes nothing.

#include <QSizeF>

class CanvasSize {
 public:
  enum Unit { Inch = 0, Centimetre = 1 };
  enum Field { UnitWidth, UnitHeight, PixelWidth, PixelHeight, Density };
  struct Refusal {
    bool tooSmall = false, sideTooLong = false, areaTooLarge = false;
    explicit operator bool() const { return tooSmall || sideTooLong || areaTooLarge; }
  };
  static constexpr double kUsualDensity = 240;

  CanvasSize() = default;
  CanvasSize(QSizeF pixels, Unit unit, double density);

  QSize pixelSize() const { return pixels_.toSize(); }
  double value(Field field) const;
  [[nodiscard]] Refusal set(Field field, double value);
  Unit unit() const { return unit_; }
  void setUnit(Unit unit) { unit_ = unit; }  // the pixels stay

 private:
  double currentRatio() const;  // pixels in a unit

  QSizeF pixels_;  // with the fractions that a size in units brings
  Unit unit_ = Inch;
  double density_ = kUsualDensity;  // pixels in an inch
};
