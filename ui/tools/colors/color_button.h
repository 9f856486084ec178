#pragma once
// The current colour at the foot of the tool bar, with the colour next to it in the palette.

#include "ui/common/button.h"
#include "ui/common/color_components.h"

class QuilloraColorButtonView : public DrawingPimmButton {
 public:
  explicit QuilloraColorButtonView(QRectF frame);
  void setSelectedColor(const ColorComponents& selected, const ColorComponents* adjacent);
  void setEraseColorMode();

 protected:
  void stateChanged() override;

 private:
  Ref<ImageView> addPatch(double y, double diameter);
  Ref<ImageView> selectedColorView_, adjacentColorView_;
};
