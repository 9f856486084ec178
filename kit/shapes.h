#pragma once
// Rounded rectangles, their rims and shadows as pictures, kept for all views that look alike. Drawn in software, so
// that their edges are smooth however the window is painted. All have one pixel of air around them.

#include <QImage>

#include "kit/view.h"

struct Shape {
  QSizeF size;
  double radius = 0;
  int corners = AllCorners;
  double scale = 1;  // pixels a point

  QImage filled(const QColor& color) const;
  QImage rim(const QColor& color, double width) const;
  // Only what falls outside the shape. `margin` points larger than the shape on each side.
  QImage shadow(const Shadow& shadow, double margin) const;
};

// The sum of a shadow's offset and softness: how far it reaches beyond its shape.
double shadowMargin(const Shadow& shadow);
