#pragma once
// The outlines of the shape guide, each about 80 units across.

#include "kit/paint/path.h"

enum class RulerShape { Oval, Triangle, Rectangle, Pentagon, Hexagon, HalfCircle, Star, Heart };
inline constexpr int kRulerShapes = 8;

Path ovalPath();
Path trianglePath();
Path rectanglePath();
Path pentagonPath();
Path hexagonPath();
Path halfCirclePath();
Path starPath();
Path heartPath();
Path bezierPathForShape(RulerShape shape);  // empty for a number that is no shape
