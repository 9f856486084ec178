#pragma once
// Stands at the bottom of the screen while a layer or a cut-out floats, and says what can be done with it. A tap beside
// the sticker lays it down as well, but nobody sees that, and a layer may leave no room beside it.

#include "kit/view.h"

class StickerBar : public View {
 public:
  StickerBar(QRectF frame, std::function<void()> cancel, std::function<void()> layDown);
  void setShown(bool shown);
};
