#pragma once
// The colour in use. Every change ends here, whoever makes it: the colour bar, a picked colour, a drawing that is
// opened.

#include "ui/tools/colors/color_box.h"
#include "ui/tools/colors/color_button.h"

class ColorState {
 public:
  ColorState(Ref<QuilloraColorBoxViewController> bar, Ref<QuilloraColorButtonView> button);

  ColorComponents color() const { return color_; }
  void set(const ColorComponents& color, const ColorComponents* adjacent);  // the brush paints again
  void choose(const QColor& picked);  // in the palette, if it has it, and in the picker, if that is open
  void erase();                       // with the brush in use
  bool isErasing() const { return erasing_; }
  void brushDidChange();  // any other brush paints again

 private:
  void showInBar(const QColor& color);

  Ref<QuilloraColorBoxViewController> bar_;
  Ref<QuilloraColorButtonView> button_;
  ColorComponents color_{0, 0, 0, 1};
  bool erasing_ = false;
};
