#pragma once
// The dials: opacity, size, texture and contrast of the brush in hand, under a swatch that shows them. The engine
// follows every movement; the settings are kept when a drag ends. What a brush doesn't follow is dimmed.

#include "ui/common/button.h"
#include "ui/tools/brushes/brush_controls.h"
#include "ui/tools/brushes/brush_swatch.h"
#include "ui/tools/brushes/vertical_linear_slider.h"
#include "ui/tools/tool_host.h"

class QuilloraSettingsViewController : public BrushControls, public VerticalLinearSliderDelegate {
 public:
  explicit QuilloraSettingsViewController(QSizeF size) : size_(size) {}
  Delegate<QuilloraSettingsViewControllerDelegate> delegate;  // fills the swatch, too
  QuilloraPreviewView& previewView() { return *previewView_; }

  // As the settings have them, but for the texture: it shows most at 1.
  float opacity() const { return float(dials_[Opacity].slider->value()); }
  float size() const;
  float texture() const { return float(dials_[Texture].slider->value()); }
  float contrast() const { return float(dials_[Contrast].slider->value()); }
  void setOpacity(float opacity) { turn(Opacity, opacity); }
  void setSize(float size);
  void setTexture(float texture) { turn(Texture, texture); }
  void setContrast(float contrast) { turn(Contrast, contrast); }

  void update();  // after the colour has changed
  void showHelp();
  void hideHelp();

  void loadView() override;

 private:
  enum Setting { Opacity, Size, Texture, Contrast };
  struct Dial {
    Ref<VerticalLinearSlider> slider;
    Ref<Label> caption;
    Ref<ImageView> icon;
  };
  void addDial(Setting setting, const char* name, const QString& caption, const char* icon);

  void settingsDidChange() override;
  void setupMultiplyButton();
  void showCaptions(bool shown);

  void verticalLinearSliderDidStartUpdating(VerticalLinearSlider& slider) override;
  void verticalLinearSliderDidEndUpdating(VerticalLinearSlider&) override;
  void readControls(BrushRecord& record) const override;
  void notify(Setting setting);
  void turn(Setting setting, double value);
  void multiply();

  const QSizeF size_;
  std::array<Dial, 4> dials_;
  Ref<QuilloraPreviewView> previewView_;
  Ref<DrawingPimmButton> multiplyButton_;  // none on the phone
  double sizeGamma_ = 1;                   // thin brushes get more of the dial
};
