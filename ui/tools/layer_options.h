#pragma once
// The sheet with one layer's options. It only displays and reports; its tag is the layer's index. While the opacity is
// dragged it fades away, so that the drawing can be seen.

#include "ui/common/sliders.h"

class DrawingPimmButton;

class QuilloraLayerOptionsView : public View, public HorizontalLinearSliderDelegate {
 public:
  using Handler = std::function<void(QuilloraLayerOptionsView&)>;
  static Ref<QuilloraLayerOptionsView> layerOptionsView();
  explicit QuilloraLayerOptionsView(QRectF frame);

  Handler closeHandler, normalHandler, multiplyHandler, screenHandler, opacityHandler, notifyOpacityHandler,
      hideHandler, alphaLockHandler, deleteHandler, transformHandler, duplicateHandler, flipHandler;

  void setThumbnail(const Image& image) { thumbnail_->setImage(image); }
  void showBlendMode(int mode);  // 1 and 5 multiply, 2 screen, all others normal
  void showHidden(bool hidden);
  void showAlphaLocked(bool locked);
  void setDeletable(bool deletable);
  double opacity() const { return slider_->value(); }  // 0 to 1
  void setOpacity(double opacity);

 private:
  class Mode;
  void horizontalLinearSliderDidStartUpdating(HorizontalLinearSlider&) override;
  void horizontalLinearSliderDidEndUpdating(HorizontalLinearSlider&) override;
  Ref<DrawingPimmButton> action(QPointF place, const QString& title, const QString& icon,
                                Handler QuilloraLayerOptionsView::*);

  Ref<View> dialogView_, selectedBlendModeView_;
  Ref<ImageView> thumbnail_;
  Ref<Mode> modes_[3];
  Ref<Label> opacityLabel_;
  Ref<HorizontalLinearSlider> slider_;
  Ref<DrawingPimmButton> hideButton_, alphaLockButton_, deleteButton_;
};
