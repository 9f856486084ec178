#pragma once
// Where the drawings of a folder stand. Plain arithmetic: sizes in, frames out.

#include <QList>
#include <QRectF>

struct GridParameters {
  double marginLeft = 22, marginRight = 22, marginTop = 26, marginBottom = 26;
  double itemSpacing = 28, rowSpacing = 35, rowHeight = 296;
  double minContentSize = 0;  // of vertical grids
  bool operator==(const GridParameters&) const = default;
};

struct GridLayout {
  QList<QRectF> frames;
  QSizeF content;
};

// Lying drawings get 4:3, upright ones 3:4: a calm sheet. `ratio` is that of lying ones.
QSizeF restrainSize(QSizeF size, double ratio = 4 / 3.0);

// Lanes above one another, each drawing at the end of the shortest; scrolls sideways.
GridLayout layoutInLanes(const QList<QSizeF>& sizes, const GridParameters& parameters, QSizeF bounds);

// Rows that fill the width, their heights adjusted for that; scrolls down.
GridLayout layoutInRows(const QList<QSizeF>& sizes, const GridParameters& parameters, QSizeF bounds);
