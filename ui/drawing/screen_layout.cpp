#include "ui/drawing/screen_layout.h"

namespace {
constexpr double kBar = 54, kBarTop = 56, kButton = 50, kColorBar = 50, kFirstTool = 4;
}

QRectF toolFrame(int slot) { return {0, kFirstTool + slot * kToolHeight, kBar, kToolHeight}; }

ScreenLayout layoutScreen(const ScreenFacts& facts) {
  const double w = facts.screen.width(), h = facts.screen.height();
  const double right = w - 8 - (facts.colorBarShown ? kColorBar : 0);
  auto corner = [&](int fromRight) { return QRectF(right - kButton * fromRight, 8, kButton, kButton); };
  ScreenLayout layout;
  layout.hideAll = {2, 4, kButton, kButton};
  layout.palette = {0, kBarTop, kBar, h - kBarTop};
  layout.boxes = {kBar, 0, w - kBar, h};
  layout.colorButton = {0, h - kBarTop - 104, kBar, 100};
  layout.undo = {116, h - 58, kButton, kButton};
  layout.redo = layout.undo.translated(kButton, 0);
  layout.more = corner(1);
  layout.layers = corner(2);
  layout.gallery = corner(3);
  layout.stylus = corner(4);
  layout.guideBars = {0, 0, w, h};
  layout.layersPanel = {right - 300, 66, 300, 616};
  layout.mixingPanel = {right - 300, h - 58, 300, kButton};
  layout.moreMenu = {right, 66};
  return layout;
}
