#pragma once
// The sheet of drawings in an open folder. Pictures are read in the background when they come near the screen and let
// go when they are a screen away. A drawing can be tapped, pinched open, lifted and dragged, copied with two fingers
// and turned (grid_touches.cpp); what of that is allowed and what it does is the delegate's business.

#include <QSet>

#include "kit/animate.h"
#include "kit/scroll.h"
#include "ui/gallery/grid_image_view.h"
#include "ui/gallery/grid_layout.h"

class QuilloraGridView;

// Drawings are told by their place on the sheet.
struct QuilloraGridViewDelegate {
  virtual ~QuilloraGridViewDelegate() = default;
  // Its parameters can still be changed now. False: drawings that have a place stay there.
  virtual bool gridViewShouldLayoutSubviews(QuilloraGridView&) { return true; }
  virtual void gridViewContentSizeWasUpdated(QuilloraGridView&) {}
  virtual QPointF gridViewContentOffset(QuilloraGridView&) { return {}; }  // that a new sheet is shown at

  virtual bool gridViewShouldSelectElementAtIndex(QuilloraGridView&, int) { return true; }
  virtual bool gridViewShouldIndicateDownStateForElementAtIndex(QuilloraGridView&, int) { return false; }
  virtual bool gridViewShouldPinchElementAtIndex(QuilloraGridView&, int) { return true; }
  virtual bool gridViewShouldMoveElementAtIndex(QuilloraGridView&, int) { return true; }
  virtual bool gridViewShouldCopyElementAtIndex(QuilloraGridView&, int) { return true; }
  virtual bool gridViewShouldRotateElementAtIndex(QuilloraGridView&, int) { return true; }
  // Whether the others make room for a dragged drawing, and where.
  virtual bool gridViewShouldHandleElementPositionChange(QuilloraGridView&, QuilloraGridImageView&) { return true; }
  virtual bool gridViewShouldMoveElementToIndex(QuilloraGridView&, int) { return true; }
  // False: the delegate has taken the drawing over, and calls finishSelection() or removes it.
  virtual bool gridViewSelectionShouldFinish(QuilloraGridView&, int) { return true; }

  virtual void gridViewDidSelectElementAtIndex(QuilloraGridView&, int) {}
  virtual void gridViewSelectionDidStart(QuilloraGridView&, int) {}
  virtual void gridViewElementPositionDidChange(QuilloraGridView&, QuilloraGridImageView&, QPointF /*inWindow*/) {}
  virtual void gridViewSelectionDidFinish(QuilloraGridView&) {}
  virtual void gridViewDidMoveElementAtIndex(QuilloraGridView&, int /*from*/, int /*to*/) {}
  virtual void gridViewWillCopyElementAtIndex(QuilloraGridView&, int) {}
  virtual void gridViewDidCopyElementAtIndex(QuilloraGridView&, int /*from*/, int /*to*/) {}
  virtual void gridViewDidRotateElementAtIndex(QuilloraGridView&, int, int /*orientation*/) {}
};

class QuilloraGridView : public ScrollView, public ScrollDelegate, public GestureDelegate {
 public:
  QuilloraGridView(QRectF frame, const GridParameters& parameters);
  ~QuilloraGridView() override;
  Delegate<QuilloraGridViewDelegate> gridDelegate;
  GridParameters parameters;
  bool selectionScrollEnabled = true;  // up and down, while a drawing is dragged
  QMarginsF selectionInsets;           // of the area whose edges scroll then

  void setEntries(const QList<GridEntry>& entries);
  // Drawings that stay move to their new places, others come and go. False, and nothing happens, while one is held
  // or they go by percent.
  bool reorderAnimated(const QList<GridEntry>& entries);
  int numberOfElements() const { return int(elements_.size()); }
  QuilloraGridImageView* elementAtIndex(int index) const { return elements_.value(index).get(); }
  int indexOfElement(const View* element) const;  // −1: not there
  int indexOfKey(const QString& key) const;

  int selectionIndex() const;                                     // the drawing being dragged or turned; −1: none
  void finishSelection();                                         // it goes back to its place
  void removeElements(const QStringList& keys, QPointF towards);  // they vanish there, in the window

  // How far the drawings on screen have gathered into a pile in the middle: 0 in their places, 1 all the way.
  void gather(double share);

  // Coming and going (grid_animations.cpp). Only drawings on the screen move; those that move together start `delay`
  // after one another, and the answer is how long all of it takes.
  void fadeInElementAtIndex(int index, double seconds);
  void fadeOutElementAtIndex(int index, double seconds);
  double animateAllElementsWithDuration(double seconds, double delay, const QSet<int>& except);  // from off the screen
  double animateAllElementsFromCenter(double seconds, double delay, const QSet<int>& except, QPointF center,
                                      const QTransform& transform);
  double animateAllElementsToCenter(double seconds, double delay, const QSet<int>& except, QPointF center,
                                    const QTransform& transform);
  double animateAllElementsFromRect(double seconds, double delay, const QSet<int>& except, QRectF area,
                                    const QTransform& transform);
  double animateAllElementsToRect(double seconds, double delay, const QSet<int>& except, QRectF area,
                                  const QTransform& transform);
  void animateElementAtIndex(int index, QRectF canvas, double seconds);
  virtual QPointF makePointOffscreen(QPointF point) const;

  // The same by percent: nothing moves but by setControlledAnimationPercent(), until it is reverted or committed.
  void addAnimationController();
  void addControlledFadeInElementAtIndex(int index, double seconds);
  void addControlledFadeOutElementAtIndex(int index, double seconds);
  void addControlledAnimationOnAllElementsFromCenter(double seconds, const QSet<int>& except, QPointF center,
                                                     const QTransform& transform);
  void addControlledAnimationOnAllElementsToCenter(double seconds, const QSet<int>& except, QPointF center,
                                                   const QTransform& transform);
  void setControlledAnimationPercent(double share);  // 0 to 1
  void revertControlledAnimation();
  void commitControlledAnimation();
  void removeAnimationController();

  void unloadHiddenViews(QRectF kept);  // lets go of the pictures outside
  // Drawings go to their places, from wherever they are.
  void place(bool animated);

  void layoutSubviews() override;
  bool touchesShouldCancelInContentView(View*) override { return true; }

 protected:
  virtual GridLayout layout(const QList<QSizeF>& shapes) const = 0;

 private:
  friend class FolderMove;
  enum class Manipulation { Pinch, Move, Copy, Rotate };
  struct Selection {
    Weak<Gesture> gesture;
    Ref<QuilloraGridImageView> element;
    Manipulation kind;
    QPointF offset;  // from the finger to its centre
    int start = 0;   // its place
    double date = 0;
    bool canUpdate = false;  // it follows the finger; not while it is being lifted
    bool canSelect = false;  // a pinch that made it larger opens it
    QList<QRectF> areas;     // the frames that it would get in each place
  };
  QList<QSizeF> shapes() const;
  void arrange();
  void updateViews();
  void loadDelayedViews();
  int elementAt(QPointF point) const;
  bool isShadowedElementInsideBounds(int index) const;
  QList<Ref<QuilloraGridImageView>> elementsOnScreen(const QSet<int>& except) const;  // from back to front
  QList<Ref<QuilloraGridImageView>> elementOnScreen(int index) const;                 // one or none
  QRectF nearBounds() const { return bounds().adjusted(-width(), -height(), width(), height()); }

  void scrollViewDidScroll(ScrollView&) override { updateViews(); }
  bool gestureRecognizerShouldReceiveTouch(Gesture& gesture, Touch& touch) override;
  bool gestureRecognizerShouldRecognizeSimultaneously(Gesture& a, Gesture& b) override;
  void tap(Gesture& gesture);
  void indicateDownState(Gesture& gesture);
  void longPress(Gesture& gesture);
  void pinch(Gesture& gesture);
  void rotate(Gesture& gesture);
  bool hold(Gesture& gesture, Manipulation kind);
  void startSelection();
  void insertOriginal();
  void lift();
  void updateSelection();
  void selectionScroll(QPointF finger);
  void animateSelectionToPoint(QPointF finger);
  void finishSelectionWithRecognizer(Gesture& gesture);

  QList<Ref<QuilloraGridImageView>> elements_;
  QList<QRectF> homes_;  // their places
  double gathered_ = 0;
  struct Controls;
  std::shared_ptr<Controls> animations_;  // while they go by percent
  QSizeF laidOutFor_;
  Ref<Tap> tap_;
  Ref<LongPress> movePress_, copyPress_, downPress_;
  Ref<Pan> copyPan_;
  Ref<Pinch> pinch_;
  Ref<Rotation> rotation_;
  Ref<QuilloraGridImageView> down_;  // the pressed one
  std::optional<Selection> selection_;
};

// Lanes above one another; moves sideways.
class QuilloraHorizontalGridView : public QuilloraGridView {
 public:
  using QuilloraGridView::QuilloraGridView;
  bool wheelMoved(const Wheel& wheel) override;

 protected:
  GridLayout layout(const QList<QSizeF>& shapes) const override;
};

// Rows that fill the width; moves up and down.
class QuilloraVerticalGridView : public QuilloraGridView {
 public:
  using QuilloraGridView::QuilloraGridView;
  QPointF makePointOffscreen(QPointF point) const override;

 protected:
  GridLayout layout(const QList<QSizeF>& shapes) const override;
};
