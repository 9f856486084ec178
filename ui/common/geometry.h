#pragma once
// Small helpers on points, rectangles and view trees. Points throughout.

#include <QTransform>
#include <algorithm>
#include <cmath>

#include "kit/view.h"

inline QPointF rectCenter(QRectF rect) { return rect.center(); }
inline QPointF rectTopRight(QRectF rect) { return rect.normalized().topRight(); }
inline QPointF rectTopCenter(QRectF rect) { return {rect.center().x(), rect.normalized().top()}; }
inline QPointF rectBottomCenter(QRectF rect) { return {rect.center().x(), rect.normalized().bottom()}; }
inline QPointF rectLeftCenter(QRectF rect) { return {rect.normalized().left(), rect.center().y()}; }
inline QPointF rectRightCenter(QRectF rect) { return {rect.normalized().right(), rect.center().y()}; }

inline double distanceBetweenPoints(QPointF p, QPointF q) { return std::hypot(q.x() - p.x(), q.y() - p.y()); }

// The shortest way that brings all of it into the room; where it is larger, into the middle.
inline QPointF wayInto(QRectF room, QRectF piece) {
  const auto way = [](double from, double to, double lowest, double highest) {
    if (to - from > highest - lowest) return (lowest + highest - from - to) / 2;
    return from < lowest ? lowest - from : std::min(highest - to, 0.);
  };
  return {way(piece.left(), piece.right(), room.left(), room.right()),
          way(piece.top(), piece.bottom(), room.top(), room.bottom())};
}

inline double transformRotationAngle(const QTransform& t) { return std::atan2(float(t.m12()), float(t.m11())); }

// Depth first, the view itself included.
template <class T>
T* viewWithKindOfClass(View& view) {
  if (auto* found = dynamic_cast<T*>(&view)) return found;
  for (auto& subview : view.subviews())
    if (auto* found = viewWithKindOfClass<T>(*subview)) return found;
  return nullptr;
}
template <class T>
QList<T*> viewsWithKindOfClass(View& view) {
  QList<T*> all;
  if (auto* found = dynamic_cast<T*>(&view)) all.append(found);
  for (auto& subview : view.subviews()) all += viewsWithKindOfClass<T>(*subview);
  return all;
}

// Among the direct subviews only. T may be an interface.
template <class T>
T* firstSubviewBeingKindOfClass(const View& view) {
  for (auto& subview : view.subviews())
    if (auto* found = dynamic_cast<T*>(subview.get())) return found;
  return nullptr;
}
