#include "ui/common/helpers/gradient.h"

#include <numbers>

#include "ui/common/geometry.h"
#include "ui/common/helpers/path_drawing.h"

namespace {

constexpr int kSteps = 24;
constexpr int kEasing = 3;
constexpr double kPi = std::numbers::pi;
constexpr double kHardEdge = 1e-3;  // a painter keeps one stop for each location, so two at one place move apart

}  // namespace

double easeIn(int exponent, double t) { return std::pow(t, exponent); }
double easeOut(int exponent, double t) { return 1 - std::pow(1 - t, exponent); }
double easeInOut(int exponent, double t) {
  return t < 0.5 ? easeIn(exponent, 2 * t) / 2 : (1 + easeOut(exponent, 2 * t - 1)) / 2;
}

QColor interpolateColor(const QColor& first, const QColor& second, double weight) {
  const auto mix = [&](float (QColor::*channel)() const) {
    return float(std::clamp(std::lerp(double((first.*channel)()), double((second.*channel)()), weight), 0., 1.));
  };
  return QColor::fromRgbF(mix(&QColor::redF), mix(&QColor::greenF), mix(&QColor::blueF), mix(&QColor::alphaF));
}

std::optional<Gradient> Gradient::gradientWithColors(const QList<QColor>& colors, const QList<double>& locations) {
  if (colors.isEmpty() || colors.size() != locations.size()) {
    qWarning(colors.isEmpty()      ? "Missing colors array"
             : locations.isEmpty() ? "Missing location array"
                                   : "Error: Unable to construct CGGradientRef");
    return {};
  }
  QGradientStops stops;
  for (qsizetype i = 0; i < colors.size(); ++i) stops.append({locations[i], colors[i]});
  return Gradient(stops);
}

Gradient Gradient::sampled(const std::function<QColor(double)>& colorAt) {
  QGradientStops stops;
  for (int i = 0; i <= kSteps; ++i) stops.append({double(i) / kSteps, colorAt(double(i) / kSteps)});
  return Gradient(stops);
}

std::optional<Gradient> Gradient::gradientUsingInterpolationBlock(const std::function<double(double)>& weightAt,
                                                                  const QColor& first, const QColor& second) {
  if (!weightAt) {
    qWarning("Must pass interpolation block");
    return {};
  }
  return sampled([&](double t) { return interpolateColor(first, second, std::clamp(weightAt(t), 0., 1.)); });
}

Gradient Gradient::gradientFrom(const QColor& first, const QColor& second) {
  return Gradient({{0, first}, {1, second}});
}

Gradient Gradient::rainbow() {
  return sampled([](double t) { return QColor::fromHsvF(t * (kSteps - 1) / kSteps, 1, 1); });
}

// White above; below, the colour drawn towards yellow, or towards blue when it is a purple.
Gradient Gradient::linearGloss(const QColor& color) {
  const double hue = std::max(0.f, color.hsvHueF());  // a grey has none
  const double reference = hue > 0.7 && hue < 0.95 ? 0.67 : 0.17;
  double angle = hue * kPi - 2 * kPi * reference;
  if (angle < 0) angle += 2 * kPi;
  const double kept = 0.7 + 0.3 * std::cos(angle);
  const double alpha = std::pow(0.299 * color.redF() + 0.587 * color.greenF() + 0.114 * color.blueF(), 0.2) / 2;
  const auto gloss = [&](double opacity) {
    return QColor::fromHsvF(std::lerp(reference, hue, kept), std::min(color.hsvSaturationF(), 0.2f),
                            std::lerp(1., double(color.valueF()), kept), opacity);
  };
  const auto white = [](double opacity) { return QColor::fromRgbF(1, 1, 1, opacity); };
  return Gradient({{0, white(alpha)}, {0.5, white(0.2)}, {0.5, gloss(0)}, {1, gloss(alpha)}});
}

Gradient Gradient::easeInGradientBetween(const QColor& first, const QColor& second) {
  return sampled([&](double t) { return interpolateColor(first, second, easeIn(kEasing, t)); });
}

Gradient Gradient::easeInOutGradientBetween(const QColor& first, const QColor& second) {
  return sampled([&](double t) { return interpolateColor(first, second, easeInOut(kEasing, t)); });
}

Gradient Gradient::easeOutGradientBetween(const QColor& first, const QColor& second) {
  return sampled([&](double t) { return interpolateColor(first, second, easeOut(kEasing, t)); });
}

void Gradient::draw(QPainter& painter, QGradient shape, int style) const {
  double least = style & ExtendsBeforeStart ? 0 : kHardEdge;
  const double most = style & ExtendsAfterEnd ? 1 : 1 - kHardEdge;
  if (least > 0) shape.setColorAt(0, Qt::transparent);
  if (most < 1) shape.setColorAt(1, Qt::transparent);
  for (const auto& [location, color] : stops_) {
    const double place = std::min(std::max(location, least), most);
    shape.setColorAt(place, color);
    least = place + kHardEdge;
  }
  drawInSavedGraphicsState(
      painter, [&] { painter.fillRect(painter.worldTransform().inverted().mapRect(QRectF(painter.window())), shape); });
}

void Gradient::drawFrom(QPainter& painter, QPointF start, QPointF end, int style) const {
  draw(painter, QLinearGradient(start, end), style);
}

void Gradient::drawLeftToRight(QPainter& painter, QRectF rect) const {
  drawFrom(painter, rectLeftCenter(rect), rectRightCenter(rect));
}

void Gradient::drawTopToBottom(QPainter& painter, QRectF rect) const {
  drawFrom(painter, rectTopCenter(rect), rectBottomCenter(rect));
}

void Gradient::drawBottomToTop(QPainter& painter, QRectF rect) const {
  drawFrom(painter, rectBottomCenter(rect), rectTopCenter(rect));
}

void Gradient::drawAlongAngle(QPainter& painter, double radians, QRectF rect) const {
  const QPointF center = rectCenter(rect);
  const QPointF way = distanceBetweenPoints(center, rectTopRight(rect)) * QPointF(std::sin(radians), std::cos(radians));
  drawFrom(painter, center + way, center - way);
}

void Gradient::drawRadialFrom(QPainter& painter, QPointF start, QPointF end, QPointF radii, int style) const {
  draw(painter, QRadialGradient(end, radii.y(), start, radii.x()), style);
}

void Gradient::drawRadialFrom(QPainter& painter, QPointF center, QPointF onTheRim) const {
  drawRadialFrom(painter, center, center, {0, distanceBetweenPoints(center, onTheRim)}, ExtendsBothWays);
}

void Gradient::drawBasicRadial(QPainter& painter, QRectF rect) const {
  drawRadialFrom(painter, rectCenter(rect), rectRightCenter(rect));
}
