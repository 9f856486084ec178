#pragma once
// A drawing that is on its way to the canvas: its picture stands where it will be, and what takes longer than a moment
// says how far it has come. Nothing is drawn or undone meanwhile.

#include "kit/view.h"

class QuilloraAlertView;
class QuilloraView;

class ComingDrawing : public Object {
 public:
  explicit ComingDrawing(QuilloraView& canvas) : canvas_(canvas) {}
  void come(const QImage& look, double part);
  void end();

 private:
  void begin();
  void show(const QImage& look);
  double secondsLeft() const;
  void tellLater();

  QuilloraView& canvas_;
  Ref<View> cover_;
  Ref<QuilloraAlertView> progress_;
  double part_ = 0, begun_ = 0, lastNews_ = 0;
};
