#pragma once
// Colour ramps, and the ways to paint them. Each fills the painter's whole clip.

#include <QPainter>
#include <functional>
#include <optional>

double easeIn(int exponent, double t);
double easeOut(int exponent, double t);
double easeInOut(int exponent, double t);
QColor interpolateColor(const QColor& first, const QColor& second, double weight);

class Gradient {
 public:
  enum Style { ExtendsBeforeStart = 1, ExtendsAfterEnd = 2, ExtendsBothWays = 3 };  // bits

  // None, and a line in the log, when something is missing. Locations ascend from 0 to 1.
  static std::optional<Gradient> gradientWithColors(const QList<QColor>& colors, const QList<double>& locations);
  static std::optional<Gradient> gradientUsingInterpolationBlock(const std::function<double(double)>& weightAt,
                                                                 const QColor& first, const QColor& second);
  static Gradient gradientFrom(const QColor& first, const QColor& second);
  static Gradient rainbow();
  static Gradient linearGloss(const QColor& color);
  static Gradient easeInGradientBetween(const QColor& first, const QColor& second);
  static Gradient easeInOutGradientBetween(const QColor& first, const QColor& second);
  static Gradient easeOutGradientBetween(const QColor& first, const QColor& second);

  const QGradientStops& gradient() const { return stops_; }

  void drawFrom(QPainter& painter, QPointF start, QPointF end, int style = ExtendsBothWays) const;
  void drawLeftToRight(QPainter& painter, QRectF rect) const;
  void drawTopToBottom(QPainter& painter, QRectF rect) const;
  void drawBottomToTop(QPainter& painter, QRectF rect) const;
  void drawAlongAngle(QPainter& painter, double radians, QRectF rect) const;
  // `radii`: x at the start, y at the end.
  void drawRadialFrom(QPainter& painter, QPointF start, QPointF end, QPointF radii, int style) const;
  void drawRadialFrom(QPainter& painter, QPointF center, QPointF onTheRim) const;
  void drawBasicRadial(QPainter& painter, QRectF rect) const;

 private:
  explicit Gradient(QGradientStops stops) : stops_(std::move(stops)) {}
  static Gradient sampled(const std::function<QColor(double)>& colorAt);
  void draw(QPainter& painter, QGradient shape, int style) const;
  QGradientStops stops_;
};
