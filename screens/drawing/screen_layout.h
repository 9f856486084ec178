#pragma once
// Where everything on the drawing screen stands, from a few facts. The one place that knows; points of the logical
// screen.

#include <QMarginsF>
#include <QRectF>
#include <QSizeF>

struct ScreenFacts {
  QSizeF screen{1024, 768};
  bool colorBarShown = false;  // at the right edge; what stands there moves aside
  bool phone = false;
  QMarginsF safeArea;
};

struct ScreenLayout {
  QRectF hideAll, palette, boxes;
  QRectF colorButton;                   // within the palette of a tablet, within the dock of a phone
  QRectF dock, toolButton, quickSizes;  // only a phone has them; the last two within the dock
  QRectF undo, redo;                    // on a phone within the dock
  QRectF gallery, layers, more;
  QRectF layersPanel, mixingPanel;
  QRectF original;           // a picture goes as far as it fits, from the top left corner
  QRectF stylus, guideBars;  // guideBars: they stand on its lower edge
  QPointF moreMenu;          // its top right corner; its rows decide its size
};

ScreenLayout layoutScreen(const ScreenFacts& facts);

inline constexpr double kToolHeight = 40;
QRectF toolFrame(int slot);  // of a button of the tray, within the palette
QRectF phoneToolFrame(int slot);
