#pragma once
// Rounded rectangles, their rims and shadows as pictures, kept for all views that look alike. Drawn in software, so
// that their edges are smooth however the window is painted. All have one pixel of air around them.

#include <QImage>

#include "kit/view.h"

// Between its corners a side is the same all along. So a large shape is kept as a small picture, whose middle column
// and row stand for so many more.
struct ShapePicture {
  QImage small;
  int columns = 0, rows = 0;

  QImage whole() const;
  // The same pixels without a picture of that size. The painter must neither scale nor smooth.
  void drawInPieces(QPainter& painter, QPoint corner) const;
};

struct Shape {
  QSizeF size;
  double radius = 0;
  int corners = AllCorners;
  double scale = 1;  // pixels a point

  ShapePicture filled(const QColor& color) const;
  ShapePicture rim(const QColor& color, double width) const;
  // Only what falls outside the shape. `margin` points larger than the shape on each side.
  ShapePicture shadow(const Shadow& shadow, double margin) const;
};

// The sum of a shadow's offset and softness: how far it reaches beyond its shape.
double shadowMargin(const Shadow& shadow);
