#include "ui/drawing/color_state.h"

#include "document/color_palettes.h"
#include "engine/engine.h"

void ColorState::set(const ColorComponents& color, const ColorComponents* adjacent) {
  color_ = color;
  Engine_SetColor(color[0], color[1], color[2]);
  button_->setSelectedColor(color, adjacent);
}

void ColorState::choose(QColor color) {
  const Colors& colors = ColorPalettes::shared().currentColors();
  const auto place = std::find_if(colors.begin(), colors.end(), [&](auto& c) { return c.rgb() == color.rgb(); });
  if (place == colors.end()) {
    bar_->deselect();
    drawingScreen()->updateColorWithIndex(-1, {float(color.redF()), float(color.greenF()), float(color.blueF()), 1}, {},
                                          nullptr);
  } else {
    bar_->view();
    bar_->setColorIndex(int(place - colors.begin()));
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
  if (erasing_) choose(QColor::fromRgbF(color_[0], color_[1], color_[2]));
}
