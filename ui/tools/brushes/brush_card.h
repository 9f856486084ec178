#pragma once
// The settings of the brush in hand: a sample stroke, four sliders and three switches. The engine follows every
// movement; the settings are kept when a drag ends. What a brush doesn't follow is dimmed.

#include "ui/common/sliders.h"
#include "ui/tools/brushes/brush_controls.h"
#include "ui/tools/brushes/brush_preview.h"

class QuilloraPopupSettingsViewController : public BrushControls, public HorizontalLinearSliderDelegate {
 public:
  static constexpr QSizeF kSize{340, 500};  // on a tablet
  explicit QuilloraPopupSettingsViewController(QSizeF size = kSize) : size_(size) {}
  enum SliderTag { Opacity = 10, Size, Texture, Contrast };
  std::function<void()> onClose;

  void colorDidChange();  // tool and stroke are shown in the drawing colour

  void loadView() override;

 private:
  class Switch;
  using Action = void (QuilloraPopupSettingsViewController::*)();
  std::pair<Ref<HorizontalLinearSlider>, Ref<Label>> addSlider(SliderTag tag, const QString& caption, double y);
  Ref<Switch> addSwitch(const QString& caption, QRectF frame, Action action);

  // From the store to the controls
  void settingsDidChange() override;
  void setupSlidersCurrentDefault();
  void setupPreview();
  void updateLabelWithValue(double value, SliderTag tag);
  void updateMultiplyButton();
  void updateTextureEnabledButton();
  void updateColorBlendingButton();
  void updateTitle();

  // And back
  void sliderMoved(Control& sender);
  void horizontalLinearSliderDidEndUpdating(HorizontalLinearSlider&) override;
  void readControls(BrushRecord& record) const override;
  void multiplyButtonClicked();
  void textureEnabledSwitchClicked() { toggle(&BrushRecord::textureEnabled); }
  void colorBlendingButtonClicked() { toggle(&BrushRecord::colorBlending); }
  void closeButtonClicked();
  void toggle(bool BrushRecord::*setting);

  const QSizeF size_;
  Ref<ImageView> toolPicture_;
  Ref<Label> titleLabel_;
  Ref<QuilloraPopupSettingsPreviewView> previewImageView_;
  Ref<HorizontalLinearSlider> opacitySlider_, sizeSlider_, textureSlider_, contrastSlider_;
  Ref<Label> opacityLabelVal_, sizeLabelVal_, textureLabelVal_, contrastLabelVal_;
  Ref<Switch> textureEnabledSwitch_, multiplyButton_, colorBlendingButton_;
};
