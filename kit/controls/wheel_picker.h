#pragma once
// One of many short values, on a wheel that is dragged, flicked, tapped or turned with the mouse wheel.
// Sends ValueChanged when the user has brought it to rest on another row. Two components are two pickers.

#include "kit/controls/control.h"
#include "kit/controls/scroll.h"

class WheelPicker : public Control, public ScrollDelegate {
 public:
  explicit WheelPicker(QRectF frame = {}, const QStringList& titles = {});

  const QStringList& titles() const { return titles_; }
  int selectedRow() const { return selectedRow_; }
  void selectRow(int row, bool animated = false);  // clamped; sends nothing

  void layoutSubviews() override;
  void drawRect(QPainter& painter) override;
  bool wheelMoved(const Wheel& wheel) override;

 private:
  void scrollViewDidScroll(ScrollView&) override;
  void scrollViewWillEndDragging(ScrollView&, QPointF velocity, QPointF& target) override;
  void scrollViewDidEndDragging(ScrollView&, bool willGlide) override;
  void scrollViewDidEndDecelerating(ScrollView&) override;
  int clampedRow(double row) const;
  double position() const;  // the row in the middle, with its fraction
  void choose(int row);

  Ref<ScrollView> roller_;  // shows nothing: it feels the finger and glides
  const QStringList titles_;
  int selectedRow_ = 0;
  double wheelRest_ = 0;  // what the mouse wheel has turned beyond whole rows, in points
};
