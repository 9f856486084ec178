#pragma once
// The arc: a circle through three handles. The outer two span a chord; the middle one stays above the chord's middle
// and sets the bulge.

#include <array>

#include "ui/canvas/guides/body_grip.h"
#include "ui/canvas/guides/quadratic_ruler.h"

class QuilloraCircleRuler : public QuilloraQuadraticRuler {
 public:
  enum Handle { Start, Middle, End };
  struct Layout {
    QPointF origin;  // the circle's centre
    double radius = 0;
    std::array<QPointF, 3> handles;  // as they were dragged
    Layout mapped(const QTransform& t) const;
    QList<QPointF> grips() const { return {origin, handles[Start], handles[Middle], handles[End]}; }
  };
  explicit QuilloraCircleRuler(QuilloraView& canvas);

  const Layout& layout() const { return layout_; }
  QPointF handle(int index) const;  // in use: the middle one snaps to a half circle

  bool hitTest(QPointF point) const override;
  bool isHandle(QPointF point) const override { return handleAt(point) >= 0; }
  bool isActive() const override { return body_.isHeld() || holdsHandle(); }
  void touchesBegan(const Touches& touches) override;
  void touchesMoved(const Touches& touches) override;
  void touchesEnded(const Touches& touches) override;
  void drawRect(QPainter& painter) const override;
  QRectF extent() const override;
  RulerHelp help() const override;

 private:
  void buildPathsFromRect(QRectF rect) override;
  void follow(const QTransform& frameChange) override { layout_ = layout_.mapped(frameChange); }
  int handleAt(QPointF point) const;  // −1: none
  bool holdsHandle() const { return fingers_[Start] || fingers_[Middle] || fingers_[End]; }
  QLineF chord() const { return {layout_.handles[Start], layout_.handles[End]}; }
  void moveHandles();
  void update();  // centre and radius, from the handles

  Layout layout_;
  BodyGrip body_;
  std::array<Ref<Touch>, 3> fingers_;
  std::array<QPointF, 3> previous_;
};
