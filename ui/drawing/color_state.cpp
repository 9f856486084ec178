#include "ui/drawing/color_state.h"

#include "document/color_palettes.h"
#include "engine/engine.h"

void ColorState::set(const ColorComponents& color, const ColorComponents* adjacent) {
  color_ = color;
  Engine_SetColor(color[0], color[1], color[2]);
  button_->setSelectedColor(color, adjacent);
}

void ColorState::choose(const QColor& color) {
  const int index = indexOfColor(ColorPalettes::shared().currentColors(), color);
  if (index < 0) {
    bar_->deselect();
    drawingScreen()->updateColorWithIndex(-1, opaqueComponents(color), {}, nullptr);
  } else {
    bar_->view();
    bar_->setColorIndex(index);
  }
  paintAgain();
}

void ColorState::erase() {
  erasing_ = true;
  Engine_SetEraseMode(1);
  button_->setEraseColorMode();
}

void ColorState::paintAgain() {
  erasing_ = false;
  Engine_SetEraseMode(0);
}

void ColorState::brushDidChange() {
  if (erasing_) choose(opaqueColor(color_));
}
