#pragma once
// Makes samples of touches, and tells what a finger or a pen may do on the canvas.

#include "ui/canvas/input/quillora_touch.h"

class Surface;

class TouchSampler {
 public:
  explicit TouchSampler(const Surface& view) : view_(view) {}

  // Once for each event and touch: the azimuth is carried from sample to sample, and the first pen sample after
  // initStylus() counts as began, whatever the phase.
  QuilloraTouch touchFromUITouch(const Ref<Touch>& touch);
  void initStylus();                                       // after every stroke
  void setKitPressure(double raw) { kitPressure_ = raw; }  // for the touch that a kit says is its stylus
  QPointF pointOf(const Touch& touch) const;               // drawable pixels
  QPointF startOf(const Touch& touch) const;

 private:
  const Surface& view_;
  bool stylus_ = false;
  double kitPressure_ = 0;
};

// One tenth of the way from one unit vector to another. Opposite directions have no way between them: the old one
// stays.
QPointF azimuthStep(QPointF from, QPointF to);

// What a touch does: nothing, draw, or erase. Fingers and the pen's other end follow the user's choice.
enum class FingerAction { Nothing = 0, Draw = 1, Erase = 2 };
FingerAction fingerAction(const QuilloraTouch& sample);
// Whether pressure and tilt of the sample count.
bool isStylusConnected(const QuilloraTouch& sample);
