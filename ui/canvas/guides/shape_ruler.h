#pragma once
// One of eight outlines. One finger moves it, two scale and turn it; it snaps to the four right angles.

#include "ui/canvas/guides/body_grip.h"
#include "ui/canvas/guides/quadratic_ruler.h"
#include "ui/canvas/guides/shape_outlines.h"

class QuilloraShapeRuler : public QuilloraQuadraticRuler {
 public:
  struct Layout {
    QPointF origin;
    double scale = 1;  // points a unit of the outline
    double angle = 0;  // as the user turned it
    Layout mapped(const QTransform& t) const { return {t.map(origin), scale * scaleOf(t), angle + turnOf(t)}; }
    QList<QPointF> grips() const { return {origin}; }
  };
  QuilloraShapeRuler(QuilloraView& canvas, RulerShape type);

  const Layout& layout() const { return layout_; }
  RulerShape type() const { return type_; }
  void setType(RulerShape type);

  bool hitTest(QPointF point) const override;
  bool isActive() const override { return body_.isHeld(); }
  void touchesBegan(const Touches& touches) override;
  void touchesMoved(const Touches& touches) override;
  void touchesEnded(const Touches& touches) override;
  bool scaleAndTurn(double scale, double turn) override;

 private:
  void buildPathsFromRect(QRectF rect) override;
  void follow(const QTransform& frameChange) override { layout_ = layout_.mapped(frameChange); }
  void move(QPointF shift, double scale, double turn);

  Layout layout_;
  RulerShape type_;
  BodyGrip body_;
  QPainterPath touchPath_;  // the outline without the rim in which a touch draws
  double size_ = 0;         // the smaller extent, points
};
