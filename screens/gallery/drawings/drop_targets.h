#pragma once
// Buttons that a dragged drawing can be dropped on. The one under the finger lights up, and the drawing shrinks and
// pales so that it can be seen.

#include "kit/controls/control.h"

class DropTargets {
 public:
  explicit DropTargets(QList<Ref<Button>> buttons) : buttons_(std::move(buttons)) {}

  void follow(View& drawing, QPointF finger);  // in the drawing's superview
  const Button* underFinger() const { return underFinger_; }
  void reset();

 private:
  Button* buttonAt(QPointF point, View* space) const;
  const QList<Ref<Button>> buttons_;
  Button* underFinger_ = nullptr;
};
