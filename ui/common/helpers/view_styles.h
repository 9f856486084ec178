#pragma once
// Short ways to dress a view.

#include <optional>

#include "kit/controls/control.h"

void roundCorners(View& view, double radius);               // and clips
void roundCorners(View& view, int corners, double radius);  // bits of Corner; doesn't clip
void roundCornersWithLightShadow(View& view, double radius);
void makeCircular(View& view);
void makeCircularWithShadow(View& view);
bool isCornerMasked(const View& view, Corner corner);
void setCornerMasked(View& view, Corner corner, bool masked);
void setBorder(View& view, const QColor& color, double width);
void setShadow(View& view, QColor color, QPointF offset, double opacity, double radius);  // ends clipping
double shadowOpacity(const View& view);                                                   // percent
void setShadowOpacity(View& view, double percent);
void underlineTitle(Button& button);

// Outlines and gradients are subviews that take no touches. They keep the size that the view has now.
inline constexpr const char* kDashedBorderName = "lineDashedStroke";
inline constexpr const char* kGradientName = "customGradient";
class Decoration : public View {
 public:
  Decoration(QString name, QRectF frame, std::function<void(QPainter&)> draw);
  const QString name;

 private:
  void drawRect(QPainter& painter) override { draw_(painter); }
  std::function<void(QPainter&)> draw_;
};

void addDashedBorder(View& view, const QList<double>& pattern, const QColor& color, double cornerRadius,
                     double lineWidth);
void removeDashedBorder(View& view);

enum class GradientLocation { FromTopToBottom, FromTopRightToBottomLeft, LeftToRight };
void addGradient(View& view, const QList<QColor>& colors, GradientLocation location, bool replacing);
void addGradient(View& view, const QList<QColor>& colors, bool replacing);  // from top to bottom
