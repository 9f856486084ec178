#pragma once
// The current colour at the foot of the tool bar, and below it the pipette or else the colour next to it in the
// palette. In a phone's dock there is room for the colour alone.

#include "ui/common/button.h"
#include "ui/common/color_components.h"
#include "ui/common/paint_dish.h"

class QuilloraColorButtonView;

struct QuilloraColorButtonViewDelegate {
  virtual ~QuilloraColorButtonViewDelegate() = default;
  virtual void clickOnPipetteButton() {}
  virtual void updateColorButtonView(QuilloraColorButtonView&) {}
};

class QuilloraColorButtonView : public DrawingPimmButton {
 public:
  explicit QuilloraColorButtonView(QRectF frame);
  void setSelectedColor(const ColorComponents& selected, const ColorComponents* adjacent);
  void setEraseColorMode();
  void setAutoColorMode();  // a mark on the colour: it came with the tool

  void updateColorDelegate(Delegate<QuilloraColorButtonViewDelegate> delegate);
  void setPipetteColor(const QColor& color);  // invalid: none
  void setPipetteSelected(bool selected) { pipetteButton_->setSelected(selected); }
  void setPipetteButtonHidden(bool hidden);

 protected:
  void stateChanged() override;

 private:
  Ref<PaintDish> addDish(double y, double diameter);
  void showAdjacent(bool exists);

  Ref<PaintDish> selectedColorView_, adjacentColorView_;
  Ref<ImageView> autoMark_;
  Ref<DrawingPimmButton> pipetteButton_;
  Delegate<QuilloraColorButtonViewDelegate> colorDelegate_;
  bool hasAdjacent_ = false;
};
