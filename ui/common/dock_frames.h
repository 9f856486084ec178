#pragma once
// The phone's dock, and the places above it that panels share. They keep their height and stay near the thumb, however
// tall the screen is.

#include <QMarginsF>
#include <QRectF>

struct DockFrames {
  static constexpr double kGap = 8;  // between a panel and the dock, or the edge of the screen
  QRectF dock;                       // down to the edge of the screen
  QRectF row;                        // the part of it that holds controls
  QRectF card;                       // floats above the dock
  QRectF sheet;                      // stands on it, from side to side
};

DockFrames dockFrames(QSizeF screen, QMarginsF safeArea);
DockFrames dockFrames();  // of this device
