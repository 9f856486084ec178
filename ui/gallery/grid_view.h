#pragma once
// The sheet of drawings in an open folder. Pictures are read in the background when they come near the screen and let
// go when they are a screen away. A drawing can be tapped, pinched open, lifted and dragged, copied with two fingers
// and turned; what of that is allowed and what it does is the delegate's business.

#include <QDateTime>

#include "document/drawing_entry.h"
#include "kit/animate.h"
#include "kit/control.h"
#include "kit/scroll.h"
#include "ui/gallery/grid_layout.h"

class QuilloraGridView;

struct GridEntry {
  QString key;  // tells drawings apart, also after a change of their order: the package; empty: the new-drawing tile
  DrawingEntry drawing;
  Image image;  // shown at once, instead of the drawing's own thumbnail
};

// One drawing.
class QuilloraGridImageView : public View {
 public:
  explicit QuilloraGridImageView(GridEntry entry);
  GridEntry entry;
  QSizeF shape() const;  // restrained, as it is shown: turned drawings are turned
  bool isTile() const { return entry.key.isEmpty(); }
  Image image() const { return picture_->image(); }
  // As it looks when the canvas shows it in a rectangle of this size: the canvas doesn't know quarter turns, and a cell
  // cuts what isn't 4:3.
  QTransform asOnCanvas(QSizeF canvas) const;
  void setImage(const Image& image);
  void setRounded(bool rounded);  // not as a whole screen
  void setChecked(bool checked);
  Ref<View> corner;  // a button in its lower right corner
  void layoutSubviews() override;

 private:
  friend class QuilloraGridView;
  Ref<ImageView> picture_, check_;
  QDateTime read_;   // the thumbnail's date when it was
  int request_ = 0;  // a picture that arrives for an earlier one is dropped
  bool waiting_ = false;
  bool isNewCopy_ = false;  // its package is being made
};

struct QuilloraGridViewDelegate {
  virtual ~QuilloraGridViewDelegate() = default;
  enum Manipulation { Select, GiveWay, Enlarge, Move, Copy, Turn };  // GiveWay: it shows that it is pressed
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
  // Drawings that stay move to their new places, others come and go. False, and nothing happens, while one is held.
  bool updateEntries(const QList<GridEntry>& entries);
  void setParameters(const GridParameters& parameters);
  int numberOfElements() const { return int(elements_.size()); }
  QuilloraGridImageView* elementAtIndex(int index) const { return elements_.value(index).get(); }
  int indexOfElement(const View* element) const;  // −1: not there
  int indexOfKey(const QString& key) const;

  int selectionIndex() const;                                     // the drawing being dragged or turned; −1: none
  void finishSelection();                                         // it goes back to its place
  void removeElements(const QStringList& keys, QPointF towards);  // they vanish there, in the window

  // How far the drawings on screen have gathered into a pile in the middle: 0 in their places, 1 all the way.
  void setControlledAnimationPercent(double share);
  // All but one slide in from `area`, each the shortest way.
  void animateAllElementsFromRect(QRectF area, double seconds, int except);
  void animateElementAtIndex(int index, QRectF canvas, double seconds);
  void loadPreviewAtIndex(int index);  // the large picture, for a drawing that grows to the whole screen
  // Drawings go to their places, from wherever they are.
  void place(bool animated);

  void layoutSubviews() override;
  bool wheelMoved(const Wheel& wheel) override;
  bool touchesShouldCancelInContentView(View*) override { return true; }

 private:
  friend class FolderMove;
  struct Held {
    Weak<Gesture> gesture;
    Ref<QuilloraGridImageView> element;
    QuilloraGridViewDelegate::Manipulation kind;
    QPointF offset;        // from the finger to its centre
    bool follows = false;  // not while it is being lifted
    bool opens = false;    // a pinch that made it larger
    double started = 0;
  };
  void arrange();
  void updateViews();
  void load(QuilloraGridImageView& element);
  int elementAt(QPointF point) const;
  bool isOnScreen(int index) const { return homes_[index].adjusted(-18, -15, 18, 21).intersects(bounds()); }

  void scrollViewDidScroll(ScrollView&) override { updateViews(); }
  bool gestureRecognizerShouldReceiveTouch(Gesture& gesture, Touch& touch) override;
  bool gestureRecognizerShouldRecognizeSimultaneously(Gesture& a, Gesture& b) override;
  void tapped(Gesture& gesture);
  void pressed(Gesture& gesture);
  void lifted(Gesture& gesture);
  void pinched(Gesture& gesture);
  void turned(Gesture& gesture);
  bool hold(Gesture& gesture, QuilloraGridViewDelegate::Manipulation kind);
  void letGo(Gesture& gesture);
  void follow();
  void scrollAtEdge(QPointF finger);

  GridParameters parameters_;
  QList<Ref<QuilloraGridImageView>> elements_;
  QList<QRectF> homes_;  // their places
  double gathered_ = 0;
  QSizeF laidOutFor_;
  Ref<Tap> tap_;
  Ref<LongPress> press_, copyPress_, downPress_;
  Ref<Pan> copyPan_;
  Ref<Pinch> pinch_;
  Ref<Rotation> rotation_;
  Ref<QuilloraGridImageView> down_;  // the pressed one
  std::optional<Held> held_;
};
