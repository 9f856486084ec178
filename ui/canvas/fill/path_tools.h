#pragma once
// Paths from the points of a stroke, and what lies inside a picture. Points are view points unless a name says
// otherwise.

#include <QImage>
#include <QPainterPath>
#include <QPolygonF>

class QuilloraView;

QPainterPath legacyPathWithPoints(const QPolygonF& points);  // an open line

// Rounds the corners as a stroke's own smoothing does. A copy while the engine's smoothing is off.
QPolygonF filterPoints(const QPolygonF& points);

// Where the guide that holds the stroke shows a point of the document.
QPointF renderedPoint(const QuilloraView& view, QPointF point);

// Closes a stroke as the hand would have gone on. Empty when its ends don't lead to each other. The overlap at the end
// is taken off `points`.
QPainterPath pathWithPoints(const QuilloraView& view, QPolygonF& points);

struct AutocroppedImage {
  QImage image;
  QRect box;  // pixels; empty when nothing was opaque
};
AutocroppedImage autocroppedImage(const QImage& image);
