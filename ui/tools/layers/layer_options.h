#pragma once
// The sheet with one layer's options. It only displays and reports; its tag is the layer's index. While the opacity is
// dragged it fades away, so that the drawing can be seen.

#include "kit/animate.h"
#include "kit/controls/widgets.h"
#include "ui/tools/layers/layer_look.h"

class DrawingPimmButton;
struct LayerSettings;

class QuilloraLayerOptionsView : public View {
 public:
  using Handler = std::function<void(QuilloraLayerOptionsView&)>;
  static constexpr Motion kOpacityFade{.seconds = 0.1, .touches = true};
  static Ref<QuilloraLayerOptionsView> layerOptionsView(QSizeF panel);  // made smaller for a panel that is too low
  explicit QuilloraLayerOptionsView(QRectF frame);

  Handler closeHandler, normalHandler, multiplyHandler, screenHandler, hideHandler, alphaLockHandler, deleteHandler,
      transformHandler, duplicateHandler, flipHandler;
  Handler opacityHandler, notifyOpacityHandler;  // while the slider moves; when it is let go

  void show(const LayerSettings& layer);
  void setThumbnail(const Image& image, QSizeF shape, const QColor& paper);
  void setDeletable(bool deletable);
  void setTransformable(bool transformable);
  double opacity() const { return opacitySlider_->value(); }  // 0 to 1
  bool isEditingOpacity() const { return editingOpacity_; }

 private:
  class BlendButton;
  void addHeading();
  void addBlendModes();
  void addOpacity();
  void addActions();
  void addControl(const Ref<Control>& control, Handler& handler);
  void report(const Handler& handler);

  void showBlend(LayerBlend blend);
  void startOpacityEditing();
  void notifyOpacity();

  Ref<View> dialogView_, selectedBlendModeView_;
  Ref<ImageView> thumbnail_;
  Ref<Control> normalButton_, multiplyButton_, screenButton_;
  Ref<Label> opacityLabel_;
  Ref<Slider> opacitySlider_;
  Ref<DrawingPimmButton> hideButton_, alphaLockButton_, transformButton_, deleteButton_;
  bool editingOpacity_ = false;
};
