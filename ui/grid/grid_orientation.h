#pragma once
// How a drawing is turned: 0 upright, 1 by π, 2 by π/2 (clockwise), 3 by −π/2.

#include <QTransform>

#include "kit/paint/image.h"

QTransform transformForOrientation(int orientation);       // the identity for any other number
int orientationForTransform(const QTransform& transform);  // of the nearest quarter turn
int orientationAfter(int orientation, int turn);           // turned once more
int turnBetween(int from, int to);                         // the orientation that leads from one to the other
Image turned(const Image& image, int orientation);
inline bool isQuarterTurn(int orientation) { return orientation == 2 || orientation == 3; }
