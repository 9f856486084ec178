#pragma once
// The bar at the left edge that holds the tools. Its content can be slid out of sight and back: by a swipe, with a
// finger, or by the hide-all button. A request that comes during a slide is carried out when the slide ends.

#include "kit/gesture.h"
#include "ui/common/look.h"
#include "ui/tools/host.h"

class QuilloraPaletteView;

struct QuilloraPaletteViewDelegate {
  virtual ~QuilloraPaletteViewDelegate() = default;
  virtual void paletteViewDidHide(QuilloraPaletteView&) {}
  virtual void paletteViewDidBecomeVisible(QuilloraPaletteView&) {}
};

class QuilloraPaletteView : public View, public GestureDelegate {
 public:
  enum State { Hiding = 0, Hidden = 1, Showing = 2, Shown = 3, Released = 4 };
  explicit QuilloraPaletteView(QRectF frame);

  Delegate<QuilloraPaletteViewDelegate> delegate;
  View& contentView() { return *contentView_; }  // what slides; put the tools here

  void hide(std::function<void()> done = {}, double seconds = 0.3) { go(Hidden, std::move(done), seconds); }
  void hideAnimated(bool animated) { hide({}, animated ? 0.3 : 0); }
  void show(std::function<void()> done = {}) { go(Shown, std::move(done), 0.3); }
  bool isContentHidden() const { return state_ == Hiding || state_ == Hidden; }
  // After a drag the screen's toggle has to go where the finger wanted.
  State animationState() const { return state_; }
  State requiredState() const { return required_; }

  View* hitTest(QPointF point) override;

 protected:
  void touchesBegan(const Touches&, const TouchEvent&) override;
  void touchesMoved(const Touches&, const TouchEvent&) override;
  void touchesEnded(const Touches&, const TouchEvent&) override;
  void touchesCancelled(const Touches&, const TouchEvent&) override;
  bool gestureRecognizerShouldBegin(Gesture&) override;

 private:
  double shownX() const { return width() / 2; }
  void go(State end, std::function<void()> done, double seconds);
  void slide(State end, double seconds);
  void arrived(State end);
  void moveWithOffset(QPointF point);
  void animateToRequired();
  void release();
  void tidyScreen();

  Ref<View> contentView_;
  Weak<View> eventView_;
  State state_ = Shown, required_ = Shown;
  QPointF offset_;
  std::function<void()> hidden_, shown_;
};

// Holds the tool boxes; where no box is, touches reach what lies below.
using QuilloraBoxContainerView = PassThrough;
