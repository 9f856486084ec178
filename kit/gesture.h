#pragma once
// Recognisers. Those of the hit view and of its superviews take part, deepest first, if shouldReceiveTouch agrees;
// a tap on a control is the control's alone.
//  - One that is ready waits while another that it requires to fail is undecided.
//  - It fails if another on the same touch was faster, unless either delegate lets them run together or the other
//    never prevents.
//  - When it begins, the undecided others on its touches fail (same exceptions), and the touched view is cancelled if
//    cancelsTouchesInView.
//  - Switching a running recogniser off sends its action "Cancelled" at once. Switched on, it waits for new touches.

#include "kit/touch.h"

struct GestureDelegate {
  virtual ~GestureDelegate() = default;
  virtual bool gestureRecognizerShouldBegin(Gesture&) { return true; }
  virtual bool gestureRecognizerShouldReceiveTouch(Gesture&, Touch&) { return true; }
  virtual bool gestureRecognizerShouldRecognizeSimultaneously(Gesture&, Gesture&) { return false; }
};

class Gesture : public Object {
 public:
  enum State { Possible, Began, Changed, Ended, Cancelled, Failed };
  State state() const { return state_; }
  View* view() const { return view_.get(); }
  bool enabled() const { return enabled_; }
  void setEnabled(bool enabled);
  bool cancelsTouchesInView = true;
  Delegate<GestureDelegate> delegate;

  // Can be read between events, too.
  int numberOfTouches() const { return int(touches_.size()); }
  QPointF locationInView(const View* view) const;  // the middle of its touches
  QPointF locationOfTouchInView(int touch, const View* view) const;

  // Called at began, changed, ended and cancelled; for a tap or a swipe once, ended.
  void on(Object* owner, const char* name, std::function<void(Gesture&)> action);
  void requireGestureRecognizerToFail(Gesture* other);
  virtual bool canPreventGestureRecognizer(Gesture&) { return true; }

 protected:
  // A kind of gesture overrides these and moves on with setState().
  virtual void touchesBegan(const Touches&, const TouchEvent&) {}
  virtual void touchesMoved(const Touches&, const TouchEvent&) {}
  virtual void touchesEnded(const Touches&, const TouchEvent&) {}
  virtual void touchesCancelled(const Touches&, const TouchEvent&);
  virtual void reset() {}  // everything is over, new touches may come
  void setState(State state);
  const Touches& touches() const { return touches_; }

 private:
  friend class View;
  friend class Touching;  // window_touch.cpp
  State state_ = Possible, wanted_ = Possible;
  bool enabled_ = true;
  Weak<View> view_;
  Touches touches_;
  QPointF lastLocation_;
  std::vector<Weak<Gesture>> mustFail_;
  Signal<Gesture&> action_;
};

class Tap : public Gesture {
 public:
  int numberOfTapsRequired = 1, numberOfTouchesRequired = 1;

 protected:
  void touchesBegan(const Touches&, const TouchEvent&) override;
  void touchesMoved(const Touches&, const TouchEvent&) override;
  void touchesEnded(const Touches&, const TouchEvent&) override;
  void reset() override;

 private:
  int taps_ = 0, most_ = 0;
  QPointF start_;
};

class LongPress : public Gesture {
 public:
  double minimumPressDuration = 0.5, allowableMovement = 10;
  int numberOfTouchesRequired = 1;

 protected:
  void touchesBegan(const Touches&, const TouchEvent&) override;
  void touchesMoved(const Touches&, const TouchEvent&) override;
  void touchesEnded(const Touches&, const TouchEvent&) override;
  void reset() override;

 private:
  QPointF start_;
};

class Pan : public Gesture {  // begins after 10 points
 public:
  int minimumNumberOfTouches = 1, maximumNumberOfTouches = 1000;
  QPointF translationInView(const View* view) const;
  void setTranslationInView(QPointF translation, const View* view);
  QPointF velocityInView(const View* view) const;  // points a second

 protected:
  void touchesBegan(const Touches&, const TouchEvent&) override;
  void touchesMoved(const Touches&, const TouchEvent&) override;
  void touchesEnded(const Touches&, const TouchEvent&) override;
  void reset() override;

 private:
  void measure();
  QPointF translation_, velocity_, last_;
  double lastTime_ = 0;
  int lastCount_ = 0;
};

class Pinch : public Gesture {
 public:
  double scale() const { return scale_; }
  void setScale(double scale);
  double velocity() const { return velocity_; }  // scale a second

 protected:
  void touchesBegan(const Touches&, const TouchEvent&) override;
  void touchesMoved(const Touches&, const TouchEvent&) override;
  void touchesEnded(const Touches&, const TouchEvent&) override;
  void reset() override;

 private:
  double scale_ = 1, velocity_ = 0, reference_ = 0, lastTime_ = 0;
};

class Rotation : public Gesture {
 public:
  double rotation() const { return rotation_; }  // radians
  void setRotation(double rotation);
  double velocity() const { return velocity_; }

 protected:
  void touchesBegan(const Touches&, const TouchEvent&) override;
  void touchesMoved(const Touches&, const TouchEvent&) override;
  void touchesEnded(const Touches&, const TouchEvent&) override;
  void reset() override;

 private:
  double rotation_ = 0, velocity_ = 0, lastAngle_ = 0, lastTime_ = 0;
};

class Swipe : public Gesture {  // 40 points within half a second
 public:
  enum Direction { Right = 1, Left = 2, Up = 4, Down = 8 };
  int direction = Right;
  int numberOfTouchesRequired = 1;

 protected:
  void touchesBegan(const Touches&, const TouchEvent&) override;
  void touchesMoved(const Touches&, const TouchEvent&) override;
  void touchesEnded(const Touches&, const TouchEvent&) override;
  void reset() override;

 private:
  QPointF start_;
  double startTime_ = 0;
};
