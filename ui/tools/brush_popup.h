#pragma once
// The settings of the brush in hand: four sliders and three switches beside the preset box. The engine follows every
// movement; the settings are kept when a drag ends.

#include "kit/controller.h"
#include "services/notices.h"
#include "ui/common/sliders.h"
#include "ui/tools/brush_preview.h"
#include "ui/tools/brush_settings.h"

class QuilloraPopupSettingsViewController : public Controller, public HorizontalLinearSliderDelegate {
 public:
  static constexpr QSizeF kSize{340, 500};
  std::function<void()> onClose;

  void colorDidChange();  // the stroke is drawn in the drawing colour

  void loadView() override;
  void viewDidLoad() override;

 private:
  enum Row { Opacity = 10, Size, Texture, Contrast };
  void horizontalLinearSliderDidEndUpdating(HorizontalLinearSlider&) override;

  void addSlider(Row row, const QString& caption, double y);
  Ref<class SwitchCard> addSwitch(const QString& caption, double x, void (QuilloraPopupSettingsViewController::*)());
  void setupSliders();
  void setupPreview();
  void updateLabel(Row row);
  void updateSwitches();
  void updateTitle();
  void write(bool keep);
  void multiplyClicked();
  void textureEnabledClicked();
  void colorBlendingClicked();
  void change(const std::function<void(BrushRecord&)>& edit, bool keep = true);
  void settingsDidChange(const Notice& notice);

  struct Line {
    Ref<View> container;
    Ref<HorizontalLinearSlider> slider;
    Ref<Label> value;
  };
  std::map<Row, Line> lines_;
  Ref<Label> titleLabel_;
  Ref<ImageView> toolPicture_;
  Ref<QuilloraPopupSettingsPreviewView> preview_;
  Ref<class SwitchCard> textureEnabled_, multiply_, colorBlending_;
  bool writing_ = false;  // its own writing must not set the sliders under the finger
};

// Covers the screen, but only its card takes touches: the preset box beside it stays usable.
class FullScreenPastelPopupViewController : public Controller {
 public:
  static FullScreenPastelPopupViewController* currentViewController();  // on screen, or none
  static void showIn(View& host);
  static Signal<bool>& shownChanged();
  bool removeFromScreen();  // slides it out; on tablets the tool box goes, too
  void colorDidChange() { settings_->colorDidChange(); }
  void loadView() override;

 private:
  void setCardVisible(bool visible);
  Ref<QuilloraPopupSettingsViewController> settings_;
};
