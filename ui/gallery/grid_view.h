#pragma once
// The sheet of drawings in an open folder. Pictures are read in the background when they come near the screen and let
// go when they are a screen away. A drawing can be tapped, pinched open, lifted and dragged, copied with two fingers
// and turned; what of that is allowed and what it does is the delegate's business.

#include "document/drawing_entry.h"
#include "kit/animate.h"
#include "kit/control.h"
#include "kit/scroll.h"
#include "ui/gallery/grid_layout.h"

class QuilloraGridView;

struct GridEntry {
  QString path;  // tells drawings apart, also after a change of their order; empty: the new-drawing tile
  DrawingEntry drawing;
  Image image;  // shown at once, instead of the drawing's own thumbnail
};

// One drawing.
class QuilloraGridImageView : public View {
 public:
  explicit QuilloraGridImageView(GridEntry entry);
  GridEntry entry;
  QSizeF shape() const;  // restrained, as it is shown: turned drawings are turned
  bool isTile() const { return entry.path.isEmpty(); }
  void setImage(const Image& image);
  bool hasImage() const { return !picture_->image().isNull(); }
  void setChecked(bool checked);
  Ref<View> corner;  // a button in its lower right corner
  void layoutSubviews() override;

 private:
  friend class QuilloraGridView;
  Ref<ImageView> picture_, check_;
  int request_ = 0;  // a picture that arrives for an earlier one is dropped
  bool waiting_ = false;
};

struct QuilloraGridViewDelegate {
  virtual ~QuilloraGridViewDelegate() = default;
  enum Manipulation { Select, Enlarge, Move, Copy, Turn };
  virtual bool gridViewShouldManipulate(QuilloraGridView&, int /*element*/, Manipulation) { return true; }
  virtual void gridViewDidSelectElementAtIndex(QuilloraGridView&, int) {}
  virtual void gridViewSelectionDidStart(QuilloraGridView&, int) {}
  virtual void gridViewElementPositionDidChange(QuilloraGridView&, QuilloraGridImageView&, QPointF /*inWindow*/) {}
  // False: the delegate has taken the drawing over, and calls finishSelection() or removes it.
  virtual bool gridViewSelectionShouldFinish(QuilloraGridView&, int) { return true; }
  virtual void gridViewSelectionDidFinish(QuilloraGridView&) {}
  virtual void gridViewWillCopyElementAtIndex(QuilloraGridView&, int) {}
  virtual void gridViewDidCopyElementAtIndex(QuilloraGridView&, int /*from*/, int /*to*/) {}
  virtual void gridViewDidRotateElementAtIndex(QuilloraGridView&, int, int /*orientation*/) {}
};

class QuilloraGridView : public ScrollView, public ScrollDelegate, public GestureDelegate {
 public:
  QuilloraGridView(QRectF frame, const GridParameters& parameters);
  ~QuilloraGridView() override;
  Delegate<QuilloraGridViewDelegate> gridDelegate;

  void setEntries(const QList<GridEntry>& entries);
  // Drawings that stay move to their new places, others come and go.
  void updateEntries(const QList<GridEntry>& entries);
  void setParameters(const GridParameters& parameters);
  int numberOfElements() const { return int(elements_.size()); }
  QuilloraGridImageView* elementAtIndex(int index) const { return elements_.value(index).get(); }
  int indexOfElement(const View* element) const;  // −1: not there
  int indexOfPath(const QString& path) const;

  int selectionIndex() const;  // the drawing being dragged or turned; −1: none
  void finishSelection();      // it goes back to its place

  // Drawings on screen gather at a point or spread from it. The scrubbed forms follow a finger.
  void spreadFrom(QPointF centre, double scale, double seconds);
  std::unique_ptr<Scrub> scrubbedSpread(QPointF centre, double scale);
  std::unique_ptr<Scrub> scrubbedGathering(QPointF centre, double scale);
  void animateElementFrom(int index, QRectF frame, double seconds);

  void layoutSubviews() override;
  bool touchesShouldCancelInContentView(View*) override { return true; }

 private:
  struct Held {
    Weak<Gesture> gesture;
    Ref<QuilloraGridImageView> element;
    QuilloraGridViewDelegate::Manipulation kind;
    QPointF offset;        // from the finger to its centre
    bool follows = false;  // not while it is being lifted
    bool opens = false;    // a pinch that made it larger
    double started = 0;
  };
  void place(bool animated);
  void updateViews();
  void load(QuilloraGridImageView& element);
  QList<Ref<QuilloraGridImageView>> visibleElements() const;
  QuilloraGridImageView* elementUnder(const View* view) const;

  void scrollViewDidScroll(ScrollView&) override { updateViews(); }
  bool gestureRecognizerShouldReceiveTouch(Gesture& gesture, Touch& touch) override;
  bool gestureRecognizerShouldRecognizeSimultaneously(Gesture& a, Gesture& b) override;
  void tapped(Gesture& gesture);
  void pressed(Gesture& gesture);
  void pinched(Gesture& gesture);
  void turned(Gesture& gesture);
  void held(Gesture& gesture, QuilloraGridViewDelegate::Manipulation kind);
  bool hold(Gesture& gesture, QuilloraGridViewDelegate::Manipulation kind);
  void letGo(Gesture& gesture);
  void follow();
  void scrollAtEdge(QPointF finger);

  GridParameters parameters_;
  QList<Ref<QuilloraGridImageView>> elements_;
  QSizeF laidOutFor_;
  Ref<Tap> tap_;
  Ref<LongPress> press_, copyPress_, downPress_;
  Ref<Pan> copyPan_;
  Ref<Pinch> pinch_;
  Ref<Rotation> rotation_;
  std::optional<Held> held_;
};
