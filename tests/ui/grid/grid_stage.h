#pragma once
// A sheet of drawings named "a", "b", … in the tablet's two lanes, and an owner that writes down what it hears.

#include "tests/support/stage.h"
#include "ui/grid/grid_view.h"

struct GridOwner : Object, QuilloraGridViewDelegate {
  using Grid = QuilloraGridView;
  bool allows = true, opensByPinch = true, makesRoom = true, letsGo = true, laysOut = true, showsPress = false;
  int forbiddenPlace = -1;
  QPointF startOffset;

  std::string heard() { return std::exchange(notes_, {}).join(", ").toStdString(); }  // since it was last asked
  int initializations = 0, updates = 0;

 private:
  void note(QString what, QList<int> numbers = {}) {
    for (int number : numbers) what += ' ' + QString::number(number);
    notes_ << what;
  }
  bool gridViewShouldLayoutSubviews(Grid&) override { return laysOut; }
  QPointF gridViewContentOffset(Grid&) override { return startOffset; }
  void gridViewWasInitialized(Grid&) override { ++initializations; }
  void gridViewContentSizeWasUpdated(Grid&) override { ++updates; }
  bool gridViewShouldSelectElementAtIndex(Grid&, int) override { return allows; }
  bool gridViewShouldIndicateDownStateForElementAtIndex(Grid&, int) override { return showsPress; }
  bool gridViewShouldPinchElementAtIndex(Grid&, int) override { return allows && opensByPinch; }
  bool gridViewShouldMoveElementAtIndex(Grid&, int) override { return allows; }
  bool gridViewShouldCopyElementAtIndex(Grid&, int) override { return allows; }
  bool gridViewShouldRotateElementAtIndex(Grid&, int) override { return allows; }
  bool gridViewShouldHandleElementPositionChange(Grid&, QuilloraGridImageView&, QPointF) override { return makesRoom; }
  bool gridViewShouldMoveElementToIndex(Grid&, int index) override { return index != forbiddenPlace; }
  bool gridViewSelectionShouldFinish(Grid&) override { return letsGo; }
  void gridViewDidSelectElementAtIndex(Grid&, int index) override { note("select", {index}); }
  void gridViewSelectionDidStart(Grid&, int index) override { note("start", {index}); }
  void gridViewDidMoveElementAtIndex(Grid&, int from, int to) override { note("move", {from, to}); }
  void gridViewWillCopyElementAtIndex(Grid&, int index) override { note("will copy", {index}); }
  void gridViewDidCopyElementAtIndex(Grid&, int from, int to) override { note("copy", {from, to}); }
  void gridViewDidRotateElementAtIndex(Grid&, int index, Orientation to) override { note("turn", {index, int(to)}); }
  void gridViewSelectionDidFinish(Grid&) override { note("finish"); }
  QStringList notes_;
};

struct GridStage : Stage {
  Ref<GridOwner> owner = make<GridOwner>();
  Ref<QuilloraGridView> grid;

  static QList<GridEntry> named(const QString& letters) {
    QList<GridEntry> entries;
    QImage picture(40, 30, QImage::Format_RGB32);
    picture.fill(Qt::blue);
    for (QChar letter : letters) entries << GridEntry{letter, {}, picture};
    return entries;
  }
  template <class Kind = QuilloraHorizontalGridView>
  void show(const QList<GridEntry>& entries) {
    grid = gridViewWithFiles<Kind>(entries, {.rowHeight = 230});
    grid->gridDelegate = owner;
    grid->setFrame(root().bounds());
    root().addSubview(grid);
    root().layoutIfNeeded();
  }

  QuilloraGridImageView& at(int index) { return *grid->elementAtIndex(index); }
  QPointF middleOf(int index) { return grid->convertPointToView(at(index).center(), nullptr); }
  std::string order() {  // a copy without a package is a capital
    QString keys;
    for (int i = 0; i < grid->numberOfElements(); ++i)
      keys += at(i).isNewCopy ? at(i).entry.key.toUpper() : at(i).entry.key;
    return keys.toStdString();
  }
  QList<QRectF> frames() {
    QList<QRectF> all;
    for (int i = 0; i < grid->numberOfElements(); ++i) all << at(i).frame();
    return all;
  }
  bool isTidy() {  // every drawing is where a layout would put it
    const QList<QRectF> before = frames();
    grid->layoutForcing();
    return grid->isStill() && frames() == before && grid->subviews().size() == before.size();
  }
  void twoFingers(Phase phase, QPointF middle, QPointF arm = {30, 0}) {
    window().touch({{1, phase, middle - arm, {}}, {2, phase, middle + arm, {}}});
  }
};
