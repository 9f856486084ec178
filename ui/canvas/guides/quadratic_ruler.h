#pragma once
// The base of the guides whose line is a curve. A stroke that begins near the curve follows it; another one does while
// it crosses the body. Samples lie apart, so every dab between them is pulled onto the curve as well.

#include "ui/canvas/guides/ruler.h"

class QuilloraQuadraticRuler : public QuilloraRuler {
 public:
  using QuilloraRuler::QuilloraRuler;

  QList<DrawOption> allowedOptions() const override;
  bool hitTest(QPointF point) const override;
  QPointF closestPointToPoint(QPointF point) const { return linePath_.nearestPoint(point); }

  bool shouldHandleBrushForTouch(const QuilloraTouch&) override { return isUpdateAllowed(); }
  bool leadsStroke() const override { return isUpdateAllowed() && hasLed_; }
  QPointF handledPosition(QPointF point) override;
  QPolygonF onRenderAtPoint(QPointF point) override { return QList<QPointF>{handledPosition(point)}; }

 protected:
  static constexpr double kEvenThreshold = 50;  // a stroke that begins this near follows the curve
  static constexpr double kOddThreshold = 30;   // a touch in the body this near to the curve draws
  // Half the width of a new guide. It fits the screen, with this much room at each side for its handles.
  double standardRadius(double beside = kTick) const;

  virtual bool catches(QPointF point) const { return isInBody(point); }  // a stroke that comes from elsewhere

 private:
  QPointF bend(QPointF point, bool begins) override;
  bool followsCurve_ = false, hasLed_ = false;  // the whole stroke; a part of it
};
