#pragma once
// Taking a path apart, and putting it together in another way.

#include <functional>

#include "kit/paint/path.h"

using BezierElement = Path::Element;
using PointBlock = std::function<QPointF(QPointF point, const BezierElement& element)>;  // never sees a null point

BezierElement elementByApplyingBlock(BezierElement element, const PointBlock& block);
Path adjustPathElementsWithBlock(const Path& path, const PointBlock& block);
Path pathApplyTransform(const Path& path, const QTransform& transform);  // about the centre of its bounds

QList<Path> subpaths(const Path& path);
QList<QPointF> destinationPoints(const Path& path);
QList<QPointF> interpolatedPathPoints(const Path& path);  // 60 steps to a curve
Path interpolatedPath(const Path& path);                  // the closed polygon through them

bool subpathIsClosed(const Path& path);
bool closeSafely(Path& path);  // whether there was something to close
Path reverseSubpath(const Path& subpath);
Path reversed(const Path& path);

// Filled, these paint what lies outside the path.
Path inverseInRect(const Path& path, QRectF rect);
Path inverse(const Path& path);
Path boundedInverse(const Path& path);

// For debugging: in words, and as statements on the standard output.
QString stringValue(const BezierElement& element);
QString stringValue(const Path& path);
void showTheCode(const BezierElement& element);
void showTheCode(const Path& path);
