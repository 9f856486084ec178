#pragma once
// A scrolling sheet of drawings. Pictures are read in the background when they come near the screen and let go when
// they are a screen away. What fingers do with a drawing is GridTouches' business; what of that is allowed, and what it
// does to the drawing's package, the delegate's.

#include <QSet>

#include "kit/animate.h"
#include "kit/controls/scroll.h"
#include "ui/grid/grid_delegate.h"
#include "ui/grid/grid_image_view.h"

class GridControlledAnimation;
class GridTouches;
struct GridMovement;

class QuilloraGridView : public ScrollView, public ScrollDelegate {
 public:
  explicit QuilloraGridView(const GridParameters& parameters);
  ~QuilloraGridView() override;
  Delegate<QuilloraGridViewDelegate> gridDelegate;
  GridParameters parameters;  // a change shows with the next new size, or layoutForcing()

  // Its drawings
  bool isReady() const { return !laidOutFor_.isEmpty(); }  // they have their places
  int numberOfElements() const { return int(views_.size()); }
  int numberOfFiles() const;  // without copies that have no package yet
  QuilloraGridImageView* elementAtIndex(int index) const { return views_.value(index).get(); }
  const GridEntry& fileAtIndex(int index) const { return views_[index]->entry; }
  int indexOfElement(const View* element) const;  // −1: not there
  int indexOfKey(const QString& key) const;
  bool isFileDownloaded(int index) const { return !views_[index]->iCloudIconVisible(); }
  bool isFilePreviewDisplayed(int index) const { return !views_[index]->iCloudPreviewVisible(); }
  bool isElementSync(int index) const { return isFileDownloaded(index) && isFilePreviewDisplayed(index); }
  void addMoreContent(const QList<GridEntry>& files);
  void changeFileWithImage(const Image& image, int index);  // as it was drawn; it keeps its turn and its cell
  void removeAccessoryViewsOfElement(QuilloraGridImageView& element);
  void removeShadowOfElement(QuilloraGridImageView& element) { element.removeShadow(); }
  void removeShadowOfElementAtIndex(int index);
  void removeElements(const QStringList& keys, QPointF towards);  // they vanish there, in the window
  void removeNewCopies();                                         // they couldn't be made
  void reset();                                                   // empty, and as if it were new

  // Changes of their order. Both answer false and change nothing unless the sheet is still.
  bool reorderAnimated(const QList<int>& order);            // old indexes; drawings that aren't named go
  bool updateFilesAnimated(const QList<GridEntry>& files);  // known drawings move, others come and go
  bool isStill() const;                                     // nothing is held, nothing is animated
  void whenStill(Object* owner, const char* name, std::function<void()> call);  // once; replaces one of this name

  // Their places and pictures
  void layoutForcing();  // every drawing goes to its place, from wherever it is; animated inside animate()
  void updateViews();
  void loadDelayedViews();
  void unloadHiddenViews(QRectF kept);  // lets go of the pictures outside
  bool isElementInsideBounds(const View& element) const;
  bool isShadowedElementInsideBounds(const View& element) const;

  // Leafing through a large sheet. A column is a row where the sheet moves down.
  bool leafsByNotch = false;  // of a mouse's wheel
  bool leafByKey(int key);    // Page Up and Down, Home, End; whether it was of use

  // The drawing that fingers hold
  bool selectionScrollEnabled = true;  // up and down, while it is dragged
  QMarginsF selectionInsets;           // of the area whose edges scroll then
  int selectionIndex() const;          // −1: none
  int modifiedIndex = -1;              // where the last copy was dropped
  void finishSelection();              // it goes to its place, and the delegate hears what has become of it

  // Coming and going (grid_animations.cpp). Only drawings on the screen move; those that move together start `delay`
  // after one another, and the answer is how long all of it takes.
  void fadeInElementAtIndex(int index, double seconds);
  void fadeOutElementAtIndex(int index, double seconds);
  void animateElementAtIndex(int index, double seconds, QRectF frame,
                             Orientation orientation);  // from a canvas like this
  double animateAllElementsWithDuration(double seconds, double delay, const QSet<int>& except);  // from off the screen
  double animateAllElementsFromCenter(double seconds, double delay, const QSet<int>& except, QPointF center,
                                      const QTransform& transform);
  double animateAllElementsToCenter(double seconds, double delay, const QSet<int>& except, QPointF center,
                                    const QTransform& transform);
  double animateAllElementsFromRect(double seconds, double delay, const QSet<int>& except, QRectF area,
                                    const QTransform& transform);
  double animateAllElementsToRect(double seconds, double delay, const QSet<int>& except, QRectF area,
                                  const QTransform& transform);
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

  void layoutSubviews() override;
  void didMoveToSuperview() override;
  bool wheelMoved(const Wheel& wheel) override;
  bool touchesShouldCancelInContentView(View*) override { return true; }

 protected:
  virtual GridLayout layout(const QList<QSizeF>& shapes) const = 0;
  virtual QSizeF cellShape(QSizeF picture) const { return restrainSize(picture, parameters); }

 private:
  friend class GridTouches;
  using Elements = QList<Ref<QuilloraGridImageView>>;
  void insertElement(int index, const Ref<QuilloraGridImageView>& element);
  QSizeF shapeOf(const QuilloraGridImageView& element) const;
  QList<QSizeF> shapes() const;
  void placeElements();
  void placeElementsAnew();
  void slideElements();
  void updateContentSize(QSizeF size);
  QRectF visibleBounds() const;
  bool leaf(qsizetype columns);  // on, or back
  qsizetype columnsOnScreen() const;
  bool movesSideways() const;
  QList<double> columns() const;  // the offsets that bring each to the front
  QRectF nearBounds() const { return bounds().adjusted(-width(), -height(), width(), height()); }
  void scrollViewDidScroll(ScrollView&) override;

  Elements elementsOnScreen(const QSet<int>& except) const;  // from back to front
  Elements elementOnScreen(int index) const;                 // one or none
  double animateElements(const Elements& elements, double seconds, double delay, const GridMovement& movement);
  double animateAllElements(double seconds, double delay, const QSet<int>& except, const GridMovement& movement);
  void addControlledAnimation(const Elements& elements, double seconds, const GridMovement& movement);
  void standStill();  // laid out, and no longer gliding
  void countAnimation(double seconds);
  void movementDidEnd();

  Elements views_;
  QSizeF laidOutFor_;
  bool initialized_ = false;
  Ref<GridTouches> touches_;
  std::unique_ptr<GridControlledAnimation> animations_;  // while they go by percent
  int animationCount_ = 0;                               // of those that go by the clock
  Signal<> still_;
};

// A sheet of one of the kinds below. It is laid out when it has a size, with its delegate in place by then.
template <std::derived_from<QuilloraGridView> Kind>
Ref<Kind> gridViewWithFiles(const QList<GridEntry>& files, const GridParameters& parameters = {}) {
  auto grid = make<Kind>(parameters);
  grid->addMoreContent(files);
  return grid;
}

// Lanes above one another; moves sideways.
class QuilloraHorizontalGridView : public QuilloraGridView {
 public:
  using QuilloraGridView::QuilloraGridView;
  bool wheelMoved(const Wheel& wheel) override;

 protected:
  GridLayout layout(const QList<QSizeF>& shapes) const override;
};

// The same, for an owner that lets something fly to where the first drawing is going to be.
class QuilloraUpdatableHorizontalGridView : public QuilloraHorizontalGridView {
 public:
  using QuilloraHorizontalGridView::QuilloraHorizontalGridView;
  double getFisrtRowOffset() const;  // 0 without a lane
};

// Rows that fill the width; moves up and down.
class QuilloraVerticalGridView : public QuilloraGridView {
 public:
  using QuilloraGridView::QuilloraGridView;
  QPointF makePointOffscreen(QPointF point) const override;

 protected:
  GridLayout layout(const QList<QSizeF>& shapes) const override;
};

// Lanes, as many as fit into the width, of drawings in their own shapes.
class QuilloraNewVerticalGridView : public QuilloraGridView {
 public:
  using QuilloraGridView::QuilloraGridView;

 protected:
  GridLayout layout(const QList<QSizeF>& shapes) const override;
  QSizeF cellShape(QSizeF picture) const override { return picture; }
};
