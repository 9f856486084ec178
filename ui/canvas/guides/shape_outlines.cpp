#include "ui/canvas/guides/shape_outlines.h"

#include <QTransform>

Path ovalPath() { return Path::circle({39.8, 79.85}, 39.3); }

Path trianglePath() { return pathFromPoints({{48.25, 39.01}, {94.97, 119.93}, {1.53, 119.93}}); }

Path rectanglePath() { return pathFromPoints({{0.48, 50.51}, {70.03, 50.51}, {70.03, 120.06}, {0.48, 120.06}}); }

Path pentagonPath() {
  return pathFromPoints({{42.5, 39.61}, {84.44, 70.08}, {68.42, 119.39}, {16.58, 119.39}, {0.56, 70.08}});
}

Path hexagonPath() {
  return pathFromPoints({{0, -44.1}, {38.19, -22.05}, {38.19, 22.05}, {0, 44.1}, {-38.19, 22.05}, {-38.19, -22.05}})
      .mapped(QTransform().translate(44.7, 81.7).rotate(-30));
}

Path halfCirclePath() {
  return Path()
      .moveTo({84.1, 0.5})
      .cubicTo({84.1, 23.58}, {65.39, 42.3}, {42.3, 42.3})
      .cubicTo({19.22, 42.3}, {0.5, 23.58}, {0.5, 0.5})
      .close();
}

Path starPath() {
  return pathFromPoints({{52.1, 47.59},
                         {63.8, 83.64},
                         {101.7, 83.62},
                         {71.03, 105.89},
                         {82.75, 141.93},
                         {52.1, 119.64},
                         {21.45, 141.93},
                         {33.17, 105.89},
                         {2.5, 83.62},
                         {40.4, 83.64}});
}

Path heartPath() {
  return Path()
      .moveTo({67.53, 88.71})
      .cubicTo({58.19, 74.69}, {39.5, 82.9}, {39.5, 98.17})
      .cubicTo({39.5, 108.5}, {48.83, 115.86}, {55.85, 121.42})
      .cubicTo({63.15, 127.19}, {65.2, 128.42}, {67.53, 130.76})
      .cubicTo({69.87, 128.42}, {71.82, 127.06}, {79.21, 121.42})
      .cubicTo({86.34, 115.98}, {95.57, 108.39}, {95.57, 98.05})
      .cubicTo({95.57, 82.9}, {76.88, 74.69}, {67.53, 88.71})
      .close();
}

Path bezierPathForShape(RulerShape shape) {
  constexpr Path (*kOutlines[kRulerShapes])() = {ovalPath,    trianglePath,   rectanglePath, pentagonPath,
                                                 hexagonPath, halfCirclePath, starPath,      heartPath};
  const int number = int(shape);
  return number >= 0 && number < kRulerShapes ? kOutlines[number]() : Path();
}
