#pragma once
// Moves, scales and turns a floating piece, by fingers, pen, mouse and wheel. A cut-out also snaps back to where it was
// taken from, and is laid down by a touch beside it.

#include "kit/input/gesture.h"

class PieceGestures : public Object, public GestureDelegate {
 public:
  struct Actions {
    std::function<void(double step)> grow;        // about its centre
    std::function<void(bool moving)> setMoving;   // a gesture begins or ends
    std::function<bool(QPointF)> isBesideCutOut;  // in the overlay
    std::function<void()> layDown;
    std::function<void(QPointF)> tapped;
    // Two fingers that move side by side leave a copy behind. Asked for when they start; what it answers is run when
    // they have shown that they don't pinch or turn.
    std::function<std::function<void()>()> prepareCopy;
  };
  PieceGestures(View& overlay, View& piece, Actions actions);

  void restart() { currentScale_ = 1; }  // the piece was given its size anew
  void stop() { stopped_ = true; }       // it lies still from now on, also under a finger
  bool wasScaled() const;
  void snapTo(QPointF center) { snapsTo_ = center; }
  void follow(const QTransform& sheet);  // the sheet has moved on the screen, and what lies on it
  bool isInItsPlace() const { return snapsTo_ && piece_.center() == *snapsTo_; }
  void wheelMoved(const Wheel& wheel);

 private:
  void pan();
  void pinch();
  void rotate();
  void report(const Gesture& gesture);
  void scaleAbout(QPointF fixed, double step);
  void duplicate();
  bool gestureRecognizerShouldBegin(Gesture& gesture) override;
  bool gestureRecognizerShouldReceiveTouch(Gesture& gesture, Touch& touch) override;
  bool gestureRecognizerShouldRecognizeSimultaneously(Gesture& one, Gesture& other) override;

  View &overlay_, &piece_;
  Actions actions_;
  Ref<Pan> pan_ = make<Pan>();
  Ref<Pinch> pinch_ = make<Pinch>();
  Ref<Rotation> rotation_ = make<Rotation>();
  Ref<Tap> tap_ = make<Tap>();
  double currentScale_ = 1;
  std::optional<QPointF> snapsTo_;
  bool stopped_ = false;
  bool byPen_ = false;  // the other touch is its hand, whichever came first
};
