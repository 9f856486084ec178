#pragma once
// The colour in use. Every change ends here, whoever makes it: the colour bar, a picked colour, a drawing that is
// opened.

#include "ui/tools/color_box.h"
#include "ui/tools/color_button.h"

class ColorState {
 public:
  ColorState(Ref<QuilloraColorBoxViewController> bar, Ref<QuilloraColorButtonView> button)
      : bar_(std::move(bar)), button_(std::move(button)) {}

  ColorComponents color() const { return color_; }
  void set(const ColorComponents& color, const ColorComponents* adjacent);
  void choose(const QColor& color);  // in the palette, if it has it
  void erase();                      // with the brush in use
  void paintAgain();
  void brushDidChange();  // any other brush paints again

 private:
  Ref<QuilloraColorBoxViewController> bar_;
  Ref<QuilloraColorButtonView> button_;
  ColorComponents color_{0, 0, 0, 1};
  bool erasing_ = false;
};
