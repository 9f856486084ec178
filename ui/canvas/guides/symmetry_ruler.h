#pragma once
// One to four mirrors through the middle of the document. Every dab and every fill is repeated in them.

#include "ui/canvas/guides/ruler.h"

class QuilloraSymmetryRuler : public QuilloraRuler {
 public:
  static constexpr int kMostAxes = 4;
  using QuilloraRuler::QuilloraRuler;

  // Both are kept for the next time.
  double angle() const;  // of the first axis, from upright
  void setAngle(double angle);
  int axisCount() const;
  void setAxisCount(int count);

  bool shouldHandleBrushForTouch(const QuilloraTouch&) override { return true; }
  QPolygonF onRenderAtPoint(QPointF point) override;
  bool shouldEnableFillModifiers() override { return true; }
  QPainterPath modifyFillPath(const QPainterPath& path) override;
  QList<QPolygonF> modifyFillPathPoints(const QPolygonF& points) override;

 private:
  void buildPathsFromRect(QRectF rect) override;
  QColor lineStrokeColor() const override { return QColor::fromRgbF(0.2f, 0.2f, 0.2f, 0.3f); }

  QList<QTransform> mirrors_;      // on the screen
  QList<QTransform> fillMirrors_;  // in the document's own points, where fills are outlined
};
