#pragma once
// What fingers do with the drawings of a sheet. One at a time can be tapped, pinched open, lifted and dragged, copied
// with two fingers, or turned.

#include "kit/input/gesture.h"
#include "ui/grid/grid_image_view.h"

class QuilloraGridView;
struct QuilloraGridViewDelegate;

// Points a second by which a sheet scrolls under a dragged drawing, negative towards the start: faster the nearer the
// finger is to an edge. `finger` and `room` are measured inside the sheet's insets, `length` is its whole side.
double selectionScrollSpeed(double finger, double room, double length);

class GridTouches : public Object, public GestureDelegate {
 public:
  explicit GridTouches(QuilloraGridView& grid) : grid_(grid) {}
  void addRecognizersTo(QuilloraGridImageView& element);

  QuilloraGridImageView* held() const { return selection_ ? selection_->element.get() : nullptr; }
  Orientation turnOf(
      const QuilloraGridImageView& element) const;  // the orientation by which fingers have turned it so far
  void finishSelection();
  void dropSelection();  // the drawing stays as it is, and nobody is told

 private:
  enum class Role { Tap, Press, Move, Copy, Rotate, Pinch };
  struct Selection {
    Weak<Gesture> recognizer;
    Role role;
    Ref<QuilloraGridImageView> element;
    double date;
    QPointF offset;                           // from the fingers to its centre
    int startIndex, index;                    // its place then, and the one that it is given now
    Orientation turn = Orientation::Upright;  // the nearest quarter turn
    bool canUpdate = false;                   // it follows the fingers; not while it is being lifted
    QList<QRectF> areas;  // the frames that it would get in each place, at this turn; found when first needed
  };

  static Role roleOf(Gesture& recognizer);
  QuilloraGridViewDelegate& owner() const;
  bool isHeldBy(const Gesture& recognizer) const { return selection_ && selection_->recognizer == &recognizer; }
  bool gestureRecognizerShouldReceiveTouch(Gesture& recognizer, Touch& touch) override;
  bool gestureRecognizerShouldBegin(Gesture& recognizer) override;
  bool gestureRecognizerShouldRecognizeSimultaneously(Gesture& a, Gesture& b) override;

  void tap(Gesture& recognizer);
  void indicateDownState(Gesture& recognizer);
  void longPress(Gesture& recognizer);
  void rotate(Gesture& recognizer);
  void pinch(Gesture& recognizer);
  void select(int index);

  bool hold(Gesture& recognizer);
  bool startSelectionWithRecognizer(Gesture& recognizer, bool canUpdate);
  void leaveCopyBehind();
  void lift(double scale, std::function<void()> then);
  void updateSelection();
  void selectionScroll(QPointF finger);
  int placeUnder(QPointF finger);
  void animateSelectionToIndex(int index);
  void finishSelectionWithRecognizer(Gesture& recognizer);

  QuilloraGridView& grid_;
  std::optional<Selection> selection_;
  bool picksUpAtOnce_ = false;  // the right button: a click with it opens nothing
};
