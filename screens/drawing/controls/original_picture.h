#pragma once
// The community's picture that the drawing on the canvas was started from, small beside the tools, so that one paints
// after its colours. The user may hide it; the drawing keeps that choice.

#include "kit/view.h"

class ScreenControls;

class OriginalPicture : public Object {
 public:
  explicit OriginalPicture(ScreenControls& controls) : controls_(controls) {}

  void drawingDidChange();
  bool exists() const;
  bool isShown() const;
  void setShown(bool shown);

 private:
  ScreenControls& controls_;
  int asked_ = 0;  // pictures of drawings that have left come too late
};
