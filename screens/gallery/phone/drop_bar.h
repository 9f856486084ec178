#pragma once
// On the phone the desk toolbar waits below the screen, and comes up while a drawing is dragged: its buttons are only
// dropped on. Meanwhile the bar lies in the grid, so that it covers the other drawings and not the dragged one.

#include "screens/gallery/desk_toolbar.h"

class QuilloraGridView;

class DropBar : public View {
 public:
  DropBar(QRectF screen, QuilloraDeskToolbarController& toolbar);

  void follow(QuilloraGridView& grid, View& drawing, QPointF finger);  // in the grid, at each step of a drag
  void leave();

 private:
  void slide(bool up);

  Ref<View> bar_;
  Weak<QuilloraGridView> grid_;  // while it is up
};
