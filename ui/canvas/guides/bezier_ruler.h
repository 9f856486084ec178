#pragma once
// A cubic curve with a handle at each end and at each control point. Its tangents run on to the edges of the screen, so
// that it has two sides.

#include <array>

#include "ui/canvas/guides/quadratic_ruler.h"

class QuilloraBezierRuler : public QuilloraQuadraticRuler {
 public:
  enum Handle { Start, StartControl, EndControl, End };
  struct Layout {
    QPointF origin;
    std::array<QPointF, 4> handles;  // as they were dragged
    Layout mapped(const QTransform& t) const;
    QList<QPointF> grips() const { return {handles.begin(), handles.end()}; }
  };
  explicit QuilloraBezierRuler(QuilloraView& canvas);

  QPointF handle(int index) const;  // in use: a tangent snaps to level and upright

  QList<DrawOption> allowedOptions() const override;
  bool hitTest(QPointF point) const override { return isUpdateAllowed() && handleAt(point) >= 0; }
  bool isHandle(QPointF) const override { return true; }
  bool isActive() const override;
  void touchesBegan(const Touches& touches) override;
  void touchesMoved(const Touches& touches) override;
  void touchesEnded(const Touches& touches) override;
  void drawRect(QPainter& painter) const override;
  QRectF extent() const override;
  RulerHelp help() const override;

 private:
  void buildPathsFromRect(QRectF rect) override;
  void follow(const QTransform& frameChange) override { layout_ = layout_.mapped(frameChange); }
  bool catches(QPointF) const override { return false; }
  int handleAt(QPointF point) const;  // −1: none
  QPointF tangentAt(Handle end) const;

  Layout layout_;
  std::array<Ref<Touch>, 4> fingers_;
  std::array<QPointF, 4> previous_;
};
