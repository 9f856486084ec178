#pragma once
// The settings of the brush in hand: a sample stroke, four sliders and three switches. The engine follows every
// movement; the settings are kept when a drag ends. What a brush doesn't follow is dimmed.

#include "kit/controller.h"
#include "ui/common/sliders.h"
#include "ui/tools/brushes/brush_preview.h"
#include "ui/tools/brushes/brush_settings.h"

class QuilloraPopupSettingsViewController : public Controller, public HorizontalLinearSliderDelegate {
 public:
  static constexpr QSizeF kSize{340, 500};  // on a tablet
  explicit QuilloraPopupSettingsViewController(QSizeF size = kSize) : size_(size) {}
  enum SliderTag { Opacity = 10, Size, Texture, Contrast };
  std::function<void()> onClose;

  void colorDidChange();  // tool and stroke are shown in the drawing colour

  void loadView() override;
  void viewDidLoad() override;

 private:
  class Switch;
  using Action = void (QuilloraPopupSettingsViewController::*)();
  std::pair<Ref<HorizontalLinearSlider>, Ref<Label>> addSlider(SliderTag tag, const QString& caption, double y);
  Ref<Switch> addSwitch(const QString& caption, QRectF frame, Action action);

  // From the store to the controls
  void settingsDidChange();
  void setupSlidersCurrentDefault();
  void setupPreview();
  void updateLabelWithValue(double value, SliderTag tag);
  void updateMultiplyButton();
  void updateTextureEnabledButton();
  void updateColorBlendingButton();
  void updateTitle();

  // And back
  void sliderMoved(Control& sender);
  void horizontalLinearSliderDidEndUpdating(HorizontalLinearSlider&) override { synchronizeUserDefaults(true); }
  void synchronizeUserDefaults(bool keep);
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
  bool writing_ = false;  // its own writing must not set the sliders under the finger
};
