#pragma once
// The bar at the left edge that holds the tools. Its content can be slid out of sight and back: by a swipe, with a
// finger, or by the hide-all button. A request that comes during a slide is carried out when the slide ends.

#include "kit/input/gesture.h"
#include "ui/common/look.h"
#include "ui/tools/tool_host.h"

class QuilloraPaletteView;

struct QuilloraPaletteViewDelegate {  // told when it has arrived, not on its way
  virtual ~QuilloraPaletteViewDelegate() = default;
  virtual void paletteViewDidHide(QuilloraPaletteView&) {}
  virtual void paletteViewDidBecomeVisible(QuilloraPaletteView&) {}
};

class QuilloraPaletteView : public View, public GestureDelegate {
 public:
  enum State { Hiding = 0, Hidden = 1, Showing = 2, Shown = 3, Released = 4 };
  static constexpr double kFullWay = 0.3;  // seconds
  explicit QuilloraPaletteView(QRectF frame);
  Delegate<QuilloraPaletteViewDelegate> delegate;
  Weak<View> eventReceiver;  // stands beside the bar, as high as it
  void setupBounds();        // places it, after the bar has been laid out

  View& contentView() { return *contentView_; }  // what slides; put the tools here

  void hide(std::function<void()> done = {}, double seconds = kFullWay) { go(Hidden, std::move(done), seconds); }
  void hideAnimated(bool animated) { hide({}, animated ? kFullWay : 0); }
  void show(std::function<void()> done = {}) { go(Shown, std::move(done), kFullWay); }
  bool isContentHidden() const { return animationState_ == Hiding || animationState_ == Hidden; }
  // After a drag the screen's toggle has to go where the finger wanted.
  State animationState() const { return animationState_; }
  State requiredState() const { return requiredState_; }

  void allowSwipeToLeft();  // on tablets; as it is at first
  void removeAllGestureRecognizers();
  View* hitTest(QPointF point) override;
  void didMoveToWindow() override;

 protected:
  void touchesBegan(const Touches&, const TouchEvent&) override;
  void touchesMoved(const Touches&, const TouchEvent&) override;
  void touchesEnded(const Touches&, const TouchEvent&) override;
  void touchesCancelled(const Touches&, const TouchEvent&) override;
  bool gestureRecognizerShouldBegin(Gesture&) override;

 private:
  double shownX() const { return width() / 2; }
  void handleSwipeGesture();
  void go(State end, std::function<void()> done, double seconds);
  void slide(State end, double seconds);
  void arrived(State end);
  void moveWithOffset(QPointF point);
  void animate();  // goes on to where it has been sent in the meantime
  void release();
  void tidyScreen();

  Ref<View> contentView_;
  Weak<View> eventView_;
  State animationState_ = Shown, requiredState_ = Shown;
  QPointF offset_;
  bool byFinger_ = true;                  // the last touch that began
  std::function<void()> hidden_, shown_;  // completions that wait
};

// Holds tool boxes; where no box is, touches reach what lies below. While a line is drawn nothing in it can be changed.
class QuilloraBoxContainerView : public QuilloraPassthroughView {
 public:
  using QuilloraPassthroughView::QuilloraPassthroughView;
  View* hitTest(QPointF point) override;
};
