#include "ui/drawing/color_state.h"

#include "document/drawing/color_palettes.h"
#include "engine/engine.h"

ColorState::ColorState(Ref<QuilloraColorBoxViewController> bar, Ref<QuilloraColorButtonView> button)
    : bar_(std::move(bar)), button_(std::move(button)) {}

void ColorState::set(const ColorComponents& color, const ColorComponents* adjacent) {
  color_ = color;
  if (std::exchange(erasing_, false)) Engine_SetEraseMode(0);
  Engine_SetColor(color[0], color[1], color[2]);
  button_->setSelectedColor(color, adjacent);
}

void ColorState::choose(const QColor& picked) {
  showInBar(picked);
  if (auto* picker = bar_->colorPicker()) picker->takeColor(picked);
}

// Either way the colour comes back through the screen, which has more to do with it than set().
void ColorState::showInBar(const QColor& color) {
  const int index = indexOfColor(ColorPalettes::shared().currentColors(), color);
  if (index < 0) {
    bar_->deselect();
    toolHost()->updateColorWithIndex(-1, opaqueComponents(color), {}, nullptr);
  } else {
    bar_->view();
    bar_->setColorIndex(index);
  }
}

void ColorState::erase() {
  erasing_ = true;
  Engine_SetEraseMode(1);
  button_->setEraseColorMode();
}

void ColorState::brushDidChange() {
  if (erasing_) showInBar(opaqueColor(color_));
}
