#include "ui/common/helpers/view_styles.h"

#include "ui/common/helpers/path_drawing.h"

namespace {

void removeDecorations(View& view, const QString& name) {
  for (const Ref<View>& subview : QList(view.subviews()))
    if (auto* decoration = dynamic_cast<Decoration*>(subview.get()); decoration && decoration->name == name)
      decoration->removeFromSuperview();
}

QLineF unitLineOf(GradientLocation location) {
  if (location == GradientLocation::FromTopRightToBottomLeft) return {1, 0, 0, 1};
  return location == GradientLocation::LeftToRight ? QLineF(0, 0.5, 1, 0.5) : QLineF(0.5, 0, 0.5, 1);
}

}  // namespace

void roundCorners(View& view, double radius) {
  view.setClipsToBounds(true);
  view.setCornerRadius(radius);
}

void roundCorners(View& view, int corners, double radius) {
  view.setCornerRadius(radius);
  view.setMaskedCorners(corners);
}

void roundCornersWithLightShadow(View& view, double radius) {
  view.setCornerRadius(radius);
  setShadow(view, QColor(170, 170, 170), {0, 1}, 1, 1);
}

void makeCircular(View& view) { roundCorners(view, view.frame().height() / 2); }

void makeCircularWithShadow(View& view) {
  makeCircular(view);
  setShadow(view, Qt::black, {}, 0.4, 6);
}

bool isCornerMasked(const View& view, Corner corner) { return view.maskedCorners() & corner; }

void setCornerMasked(View& view, Corner corner, bool masked) {
  view.setMaskedCorners(masked ? view.maskedCorners() | corner : view.maskedCorners() & ~corner);
}

void setBorder(View& view, const QColor& color, double width) {
  view.setBorderWidth(width);
  view.setBorderColor(color);
}

void setShadow(View& view, QColor color, QPointF offset, double opacity, double radius) {
  view.setClipsToBounds(false);
  color.setAlphaF(color.alphaF() * opacity);
  view.setShadow({color, radius, offset});
}

double shadowOpacity(const View& view) { return view.shadow().color.alphaF() * 100; }

void setShadowOpacity(View& view, double percent) {
  Shadow shadow = view.shadow();
  shadow.color.setAlphaF(std::clamp(percent / 100, 0., 1.));
  view.setShadow(shadow);
}

void underlineTitle(Button& button) {
  StyledText title = button.titleForState(Control::Normal);
  for (TextRun& run : title.runs) run.underline = true;
  button.setTitle(title);
}

Decoration::Decoration(QString name, QRectF frame, std::function<void(QPainter&)> draw)
    : View(frame), name(std::move(name)), draw_(std::move(draw)) {
  setUserInteractionEnabled(false);
}

void addDashedBorder(View& view, const QList<double>& pattern, const QColor& color, double cornerRadius,
                     double lineWidth) {
  const double half = lineWidth / 2;  // the line lies astride the view's edge
  QPainterPath rounded;
  rounded.addRoundedRect(QRectF({half, half}, view.bounds().size()), cornerRadius, cornerRadius);
  Path outline(rounded);
  outline.style = {.lineWidth = lineWidth, .lineCap = Qt::RoundCap, .dashes = pattern};
  view.addSubview(make<Decoration>(kDashedBorderName, view.bounds().adjusted(-half, -half, half, half),
                                   [=](QPainter& painter) { stroke(painter, outline, 0, color); }));
}

void removeDashedBorder(View& view) { removeDecorations(view, kDashedBorderName); }

void addGradient(View& view, const QList<QColor>& colors, GradientLocation location, bool replacing) {
  if (replacing) removeDecorations(view, kGradientName);
  const QLineF line = unitLineOf(location);
  QLinearGradient ramp(line.p1(), line.p2());
  ramp.setCoordinateMode(QGradient::ObjectMode);
  ramp.setColorAt(0, Qt::transparent);  // without any stop it would run from black to white
  for (qsizetype i = 0; i < colors.size(); ++i)
    ramp.setColorAt(double(i) / std::max<qsizetype>(1, colors.size() - 1), colors[i]);
  const QRectF whole({}, view.bounds().size());
  auto gradient =
      make<Decoration>(kGradientName, view.bounds(), [=](QPainter& painter) { painter.fillRect(whole, ramp); });
  roundCorners(*gradient, view.cornerRadius());
  view.insertSubviewAtIndex(gradient, 0);
  if (auto* button = dynamic_cast<Button*>(&view)) button->bringSubviewToFront(&button->imageView());
}

void addGradient(View& view, const QList<QColor>& colors, bool replacing) {
  addGradient(view, colors, GradientLocation::FromTopToBottom, replacing);
}
