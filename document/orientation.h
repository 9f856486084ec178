#pragma once
// How a drawing is turned when it is shown.

#include <QImage>

enum class Orientation { Upright = 0, UpsideDown = 1, Clockwise = 2, Anticlockwise = 3 };  // as stored in packages

Orientation orientationFromNumber(int stored);  // the nearest that there is
int quarterTurns(Orientation orientation);      // clockwise, 0 to 3
Orientation orientationAfterQuarterTurns(int clockwise);
inline bool isQuarterTurn(Orientation orientation) { return quarterTurns(orientation) % 2 == 1; }
Orientation orientationAfter(Orientation orientation, Orientation turn);  // turned once more
Orientation turnBetween(Orientation from, Orientation to);

QImage turnImage(const QImage& image, Orientation orientation);
