#include "screens/drawing/screen_layout.h"

#include <algorithm>
#include <cmath>

#include "ui/common/dock_frames.h"

namespace {
constexpr double kBar = 54, kBarTop = 56, kBarHeight = 712, kButton = 50, kColorBar = 50, kFirstTool = 4;
constexpr double kSheet = 1024;  // as wide as the screen, unless that is wider than 4 : 3
constexpr double kFinger = 44;   // what a finger hits for sure
constexpr QSizeF kOriginal{160, 160}, kLayers{300, 616}, kTray{242, 172}, kTrayCell{46, 52};
constexpr int kTrayColumns = 5;

void placeCornerButtons(ScreenLayout& layout, QPointF topRight) {
  const auto corner = [&](int place) { return QRectF(topRight.x() - kButton * place, topRight.y(), kButton, kButton); };
  layout.more = corner(1);
  layout.layers = corner(2);
  layout.gallery = corner(3);
  layout.stylus = corner(4);
}

ScreenLayout layoutTablet(const ScreenFacts& facts) {
  const double w = facts.screen.width(), h = facts.screen.height(), table = std::floor((w - kSheet) / 2);
  // Where there is room beside the sheet, the buttons stay where they are when the colour bar comes.
  const double right = w - 8 - (facts.colorBarShown || table > 0 ? kColorBar : 0);
  ScreenLayout layout;
  layout.hideAll = {2, 4, kButton, kButton};
  layout.palette = {0, kBarTop, kBar, kBarHeight};
  layout.boxes = {kBar, 0, w - kBar, h};
  layout.colorButton = {0, kBarHeight - 104, kBar, 100};
  layout.undo = {116, h - 58, kButton, kButton};
  layout.redo = layout.undo.translated(kButton, 0);
  placeCornerButtons(layout, {right, 4});
  layout.guideBars = {table, 0, kSheet, h};  // the bars keep their places below the sheet
  // On the table, as far as there is one; otherwise beside the boxes.
  layout.original = {QPointF(table > 2 * kBar ? kBar + 8 : 2 * kBar + 8, 8), kOriginal};
  layout.layersPanel = {QPointF(right - kLayers.width(), 66), kLayers};
  layout.mixingPanel = {right - 300, h - 58, 300, kButton};
  layout.moreMenu = {right, 66};
  return layout;
}

ScreenLayout layoutPhone(const ScreenFacts& facts) {
  constexpr double kNarrowest = 320, kGap = DockFrames::kGap;
  const DockFrames frames = dockFrames(facts.screen, facts.safeArea);
  const double w = facts.screen.width(), top = facts.safeArea.top(), dock = frames.dock.top();
  const double spread = std::floor((w - kNarrowest) / 7);  // on a wider phone each control of the dock has more room
  const double panels = top + 58;
  ScreenLayout layout;
  layout.dock = frames.dock;
  const double each = kFinger + spread;
  layout.toolButton = {4, 5, each, kFinger};
  layout.quickSizes = {50 + spread, 5, 3 * each, kFinger};
  layout.undo = {layout.quickSizes.right(), 5, each, kFinger};
  layout.redo = layout.undo.translated(layout.undo.width(), 0);
  layout.colorButton = {w - kButton - spread / 2, 0, kButton, frames.row.height()};
  layout.palette = {QPointF(kGap + kBar + kGap, dock - kGap - kTray.height()), kTray};
  layout.boxes = {{}, facts.screen};
  placeCornerButtons(layout, {w - 4 - (facts.colorBarShown ? kColorBar : 0), top + 4});
  const double beside = std::min(kOriginal.width(), w - 4 - kColorBar - 3 * kButton - 2 * kGap);
  layout.original = {kGap, top + kGap, beside, beside};
  layout.guideBars = {0, 0, w, dock};
  layout.layersPanel = {w - 10 - kLayers.width(), panels, kLayers.width(),
                        std::min(kLayers.height(), dock - kGap - panels)};
  layout.moreMenu = {w - kGap, panels};
  return layout;
}
}  // namespace

ScreenLayout layoutScreen(const ScreenFacts& facts) { return facts.phone ? layoutPhone(facts) : layoutTablet(facts); }

QRectF toolFrame(int slot) { return {0, kFirstTool + slot * kToolHeight, kBar, kToolHeight}; }

QRectF phoneToolFrame(int slot) {
  const int column = slot % kTrayColumns, row = slot / kTrayColumns;
  return {QPointF(6 + kTrayCell.width() * column, 8 + kTrayCell.height() * row), kTrayCell};
}
