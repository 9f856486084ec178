#pragma once
// Places along a path. A curve's length is taken from six chords, which is enough to space things along it;
// Path::length() is the exact one.

#include "kit/paint/path.h"
#include "kit/paint/text.h"

// Where a walk along a path stands between two elements.
struct PathPosition {
  QPointF current, subpathStart;
  void pass(const Path::Element& element);
};

QPointF cubicBezierPoint(double t, QPointF p0, QPointF p1, QPointF p2, QPointF p3);
QPointF quadBezierPoint(double t, QPointF p0, QPointF p1, QPointF p2);
double cubicBezierLength(QPointF p0, QPointF p1, QPointF p2, QPointF p3);
double quadBezierLength(QPointF p0, QPointF p1, QPointF p2);

double bezierElementLength(const Path::Element& element, PathPosition from);
QPointF bezierElementPointAtPercent(const Path::Element& element, PathPosition from, double t,
                                    QPointF* slope = nullptr);

double pathLength(const Path& path);
// `percent` runs from 0 to 1; beyond, the answer is the null point. The slope isn't written then, nor at 0.
QPointF pointAtPercent(const Path& path, double percent, QPointF* slope = nullptr);

// Letter by letter, as far as the path goes.
void drawAttributedString(QPainter& painter, const Path& path, const StyledText& text, const TextLook& look = {});
