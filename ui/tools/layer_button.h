#pragma once
// One row of the layers panel: the layer's picture, and small buttons for what people change most.

#include "kit/control.h"

class DrawingPimmButton;

class QuilloraLayerButton : public Control {
 public:
  static constexpr QSizeF kSize{300, 86}, kThumbnail{93, 70};
  QuilloraLayerButton();

  std::function<void(QuilloraLayerButton&)> settingsHandler, blendModeHandler, hiddenHandler, alphaLockHandler;
  Image image() const { return imageView_->image(); }
  void setImage(const Image& image) { imageView_->setImage(image); }
  void setCurrent(bool current);
  void show(int blendMode, bool hidden, bool alphaLocked, double opacityPercent);
  void setOpacity(bool hidden, double opacity);

  // Lift and put down, while the layer is dragged; merged: about to become one with the dragged layer.
  void selected();
  void unselected();
  void merged();
  void unmerged();

 protected:
  void touchesBegan(const Touches&, const TouchEvent&) override;
  void touchesMoved(const Touches&, const TouchEvent&) override;
  void touchesEnded(const Touches&, const TouchEvent&) override;
  void touchesCancelled(const Touches&, const TouchEvent&) override;

 private:
  // A touch and a lift may both hold the highlight; it goes when both have let go.
  void holdHighlight();
  void dropHighlight();
  void fadeAround(double alpha);
  QList<Ref<View>> around_;  // what fades while the layer is lifted
  Ref<View> selectedView_, containerView_;
  Ref<ImageView> imageView_;
  Ref<DrawingPimmButton> settingsButton_, blendModeButton_, hiddenButton_, alphaLockButton_;
  double selectedViewAlpha_ = 0;
  int highlightHolders_ = 0;
  bool merged_ = false;
};
