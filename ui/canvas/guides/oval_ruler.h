#pragma once
// The ellipse. A finger on its radius line stretches that axis; elsewhere on the body fingers move, scale and turn it.

#include "ui/canvas/guides/body_grip.h"
#include "ui/canvas/guides/quadratic_ruler.h"

class QuilloraOvalRuler : public QuilloraQuadraticRuler {
 public:
  struct Layout {
    QPointF origin;
    QPointF radius, tangent;  // the semi-axes: the one that can be stretched, and the other
    Layout mapped(const QTransform& t) const {
      return {t.map(origin), mappedVector(t, radius), mappedVector(t, tangent)};
    }
    QList<QPointF> grips() const { return {origin, origin - radius * 0.9, origin + radius * 0.9}; }
  };
  explicit QuilloraOvalRuler(QuilloraView& canvas);

  const Layout& layout() const { return layout_; }
  QPointF snappedRadius() const;  // nearly a circle is a circle

  bool hitTest(QPointF point) const override;
  bool isActive() const override { return stretching_ || body_.isHeld(); }
  void touchesBegan(const Touches& touches) override;
  void touchesMoved(const Touches& touches) override;
  void touchesEnded(const Touches& touches) override;
  bool scaleAndTurn(double scale, double turn) override;
  void drawRect(QPainter& painter) const override;
  RulerHelp help() const override;

 private:
  void buildPathsFromRect(QRectF rect) override;
  void follow(const QTransform& frameChange) override { layout_ = layout_.mapped(frameChange); }
  bool isOnAxis(QPointF point) const;
  bool isOnEnd(QPointF point) const;  // of its radius, where that is seen
  void move(QPointF shift, double scale, double turn);
  void stretch();

  Layout layout_;
  BodyGrip body_;
  Ref<Touch> stretching_;
  QPointF projection_;  // from the stretching finger to the end of the radius line
};
