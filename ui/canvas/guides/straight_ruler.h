#pragma once
// A straight edge across the canvas, with a body on one side. Strokes that begin near the edge run along it; those that
// begin farther away are stopped by it.

#include "ui/canvas/guides/ruler.h"

class QuilloraStraightRuler : public QuilloraRuler {
 public:
  struct Layout {
    QPointF origin;    // the centre handle
    double angle = 0;  // as the user turned it
    Layout mapped(const QTransform& t) const { return {t.map(origin), angle + turnOf(t)}; }
    QList<QPointF> grips() const { return {origin}; }
  };
  explicit QuilloraStraightRuler(QuilloraView& canvas);

  double snappedAngle() const;
  QString readout() const;  // "45°"

  QList<DrawOption> allowedOptions() const override;
  bool hitTest(QPointF point) const override;
  bool isHandle(QPointF point) const override;
  bool isActive() const override { return sliding_ || turning_; }
  void touchesBegan(const Touches& touches) override;
  void touchesMoved(const Touches& touches) override;
  void touchesEnded(const Touches& touches) override;
  void drawRect(QPainter& painter) const override;
  RulerHelp help() const override;

 private:
  enum class Side { Open, Edge, Body };  // where a stroke began

  void buildPathsFromRect(QRectF rect) override;
  void follow(const QTransform& frameChange) override { layout_.origin = frameChange.map(layout_.origin); }
  QPointF bend(QPointF point, bool begins) override;
  bool masksOutside() const override { return true; }  // "under" moves the body instead

  double distanceFromEdge(QPointF point) const;  // positive on the body's side
  QList<QPointF> rotationHandles() const;
  void takeReference();

  Layout layout_;
  Side side_ = Side::Open;
  Ref<Touch> sliding_, turning_;
  QPointF previousLocation_;  // of the sliding finger
  double previousRotation_ = 0;
  double distanceToOrigin_ = 0;  // from the edge to the middle between two fingers
};
