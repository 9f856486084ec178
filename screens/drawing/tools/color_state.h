#pragma once
// The colour in use. Every change ends here, whoever makes it: the colour bar, the mixing panel, the pipette or the
// loupe, a tool that keeps its own colour, a drawing that is opened.

#include "screens/drawing/tools/color_by_tool.h"
#include "screens/drawing/tools/pipette_manager.h"
#include "ui/tools/colors/color_box.h"
#include "ui/tools/colors/color_button.h"
#include "ui/tools/colors/mix_panel.h"

class ScreenControls;

class ColorState : public Object {
 public:
  ColorState(ScreenControls& controls, QuilloraView& canvas);

  ColorComponents color() const { return color_; }
  QColor colorForPicker() const;
  QuilloraMixColorViewController* mixColorViewController() const { return mixing_.get(); }
  std::optional<QColor> mixingColor(int which) const;

  void barReported(const ColorComponents& color, const ColorComponents* adjacent);
  void chosenByUser();                        // what the bar has reported is wanted unmixed
  void choose(const QColor& picked);          // in the palette, if it has it, and in the picker, if that is open
  std::optional<QColor> pickedColor() const;  // if the palette lacks the colour in use
  void useColorOfDrawing();                   // also when its palette lacks it
  void erase();                               // with the brush in use
  void brushWasLoaded();                      // another one than before paints again
  void autoColor(bool on);
  void putPipetteAway() { pipette_->cancel(); }

 private:
  PresetName brushInHand() const;
  void followPreferences();
  void use(const ColorComponents& color, const ColorComponents* adjacent);  // the brush paints again
  void colorGradients();
  void setErasing(bool erasing);
  void showInBar(const QColor& color);
  void showMixingPanel(bool shown);
  void pipetteShownChanged(bool shown);

  ScreenControls& controls_;
  QuilloraView& canvas_;
  Ref<QuilloraColorBoxViewController> bar_;
  Ref<QuilloraColorButtonView> button_;
  Ref<PipetteManager> pipette_;
  Ref<QuilloraMixColorViewController> mixing_;  // while its preference is on
  ColorByTool byTool_;
  PresetName brush_;  // that was loaded last
  ColorComponents color_{0, 0, 0, 1};
  std::optional<ColorComponents> adjacent_;  // next to it in the palette
  bool erasing_ = false;
};
