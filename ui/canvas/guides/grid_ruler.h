#pragma once
// A square grid that lies on the document. Strokes begin on a crossing, run along its lines, and turn at a crossing
// when the finger strays.

#include "ui/canvas/guides/ruler.h"

class QuilloraGridRuler : public QuilloraRuler {
 public:
  using QuilloraRuler::QuilloraRuler;

  // Both are kept for the next time.
  double angle() const;
  void setAngle(double angle);
  double size() const;  // of a cell: whole points, when the document is as wide as the screen
  void setSize(double size);
  bool leadsStroke() const override { return true; }

 private:
  void buildPathsFromRect(QRectF rect) override;
  QPointF bend(QPointF point, bool begins) override;
  QColor lineStrokeColor() const override { return QColor::fromRgbF(0.7f, 0.7f, 0.7f, 0.3f); }

  QTransform fromCells_;  // crossings are whole numbers there
  bool upright_ = false;  // the line on which the stroke runs, and its number
  double line_ = 0;
};
