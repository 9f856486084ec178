#include "ui/common/dock_frames.h"

#include "services/app.h"

DockFrames dockFrames(QSizeF screen, QMarginsF safeArea) {
  constexpr double kRow = 54, kCard = 448, kSheet = 458, kGap = DockFrames::kGap;
  const double width = screen.width(), top = screen.height() - safeArea.bottom() - kRow;
  return {.dock = {0, top, width, screen.height() - top},
          .row = {0, top, width, kRow},
          .card = {kGap, top - kGap - kCard, width - 2 * kGap, kCard},
          .sheet = {0, top - kSheet, width, kSheet}};
}

DockFrames dockFrames() { return dockFrames(app().device.screen, app().device.safeArea); }
