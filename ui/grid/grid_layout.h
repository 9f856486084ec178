#pragma once
// Where the drawings of a sheet stand. Plain arithmetic: shapes in, frames out. Of a shape only its aspect counts.

#include <QColor>
#include <QList>
#include <QRectF>

struct GridParameters {
  double marginLeft = 22, marginRight = 22, marginTop = 26, marginBottom = 26;
  double itemSpacing = 28, rowSpacing = 35, rowHeight = 296;
  double minContentSize = 0;                      // the least height of justified rows
  double minRatio = 4 / 3.0, maxRatio = 4 / 3.0;  // see restrainSize()
  bool shouldConstraintWidth = true;              // see layoutInClampedLanes()

  QColor itemBackgroundColor;  // behind a picture; none
  QColor shadowColor = Qt::black;
  QPointF shadowOffset{0, 3};
  double shadowOpacity = 0.1, shadowRadius = 6, cornerRadius = 12;
  bool operator==(const GridParameters&) const = default;
};

struct GridLayout {
  QList<QRectF> frames;
  QSizeF content;
  QList<int> clamped;  // frames that no longer have their drawing's shape: the picture is fitted into them
};

// Keeps the height and brings width ÷ height between maxRatio, the narrowest, and minRatio, the widest; for drawings
// that stand the other way, between their reciprocals. By default all become 4:3 or 3:4: a calm sheet.
QSizeF restrainSize(QSizeF size, const GridParameters& parameters = {});

// Lanes above one another, in the middle of the height; each drawing goes to the end of the shortest.
GridLayout layoutInLanes(const QList<QSizeF>& shapes, const GridParameters& parameters, QSizeF bounds);
double firstLaneOffset(const GridParameters& parameters, QSizeF bounds);  // its y; 0 without lanes

// As many lanes as fit into the width. With shouldConstraintWidth no drawing gets very narrow or very wide.
GridLayout layoutInClampedLanes(const QList<QSizeF>& shapes, const GridParameters& parameters, QSizeF bounds);

// Where the columns begin, or the rows of a sheet that moves down: those of the first lane, as drawings differ.
QList<double> columnsOf(const QList<QRectF>& frames, bool sideways);

// Rows that fill the width, their heights adjusted for that.
GridLayout layoutInRows(const QList<QSizeF>& shapes, const GridParameters& parameters, QSizeF bounds);
