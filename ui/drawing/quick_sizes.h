#pragma once
// Three dots in the phone's dock: the brush in hand thin, as it is set, and bold.

#include "ui/common/button.h"

class QuickSizesView : public View {
 public:
  explicit QuickSizesView(QRectF frame);

 private:
  void choose(Control& dot);
  void showChoice();

  QList<Ref<DrawingPimmButton>> dots_;  // by QuickSize
};
