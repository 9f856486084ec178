#pragma once
// One row of the layers panel: the layer's picture, and small buttons for what people change most. It only displays
// and reports; its tag is the layer's index.

#include "kit/controls/control.h"

class DrawingPimmButton;
struct LayerSettings;

class QuilloraLayerButton : public Control {
 public:
  using Handler = std::function<void(QuilloraLayerButton&)>;
  static constexpr QSizeF kSize{300, 86}, kThumbnail{93, 70};
  static Ref<QuilloraLayerButton> layerButton() { return make<QuilloraLayerButton>(); }
  QuilloraLayerButton();

  Handler settingsHandler, blendModeHandler, hiddenHandler, alphaLockHandler;

  Image image() const { return imageView_->image(); }
  void setImage(const Image& image);
  void setPaper(QSizeF shape, const QColor& color);  // under the picture
  void setCurrent(bool current);
  void show(const LayerSettings& layer);

  void selected();                    // lifts the picture, to be dragged
  void unselected();                  // puts it down
  void merged() { setMerged(true); }  // about to become one with the dragged layer
  void unmerged() { setMerged(false); }

 protected:
  void touchesBegan(const Touches&, const TouchEvent&) override;
  void touchesMoved(const Touches&, const TouchEvent&) override;
  void touchesEnded(const Touches&, const TouchEvent&) override;
  void touchesCancelled(const Touches&, const TouchEvent&) override;

 private:
  Ref<DrawingPimmButton> addButton(const char* name, QRectF frame, Handler& handler);
  // A touch, a lift and a merge may all hold the highlight; it goes when the last has let go.
  void holdHighlight();
  void dropHighlight();
  void setAlphaAroundPicture(double alpha);
  void setMerged(bool merged);
  void showGround();

  Ref<View> containerView_, selectedView_, separatorView_, mergeHint_;
  Ref<ImageView> imageView_;
  Ref<DrawingPimmButton> settingsButton_, blendModeButton_, hiddenButton_, alphaLockButton_;
  QColor paper_;
  double selectedViewAlpha_ = 0;       // while nobody holds the highlight
  int selectedViewAlphaGetCount_ = 0;  // its holders
  bool merged_ = false;
};
