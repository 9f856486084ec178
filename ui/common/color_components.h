#pragma once
// Colours as the engine takes them.

#include <QColor>
#include <array>

using ColorComponents = std::array<float, 4>;  // red, green, blue, alpha, each 0 to 1

inline QColor opaqueColor(const ColorComponents& c) { return QColor::fromRgbF(c[0], c[1], c[2]); }
inline ColorComponents opaqueComponents(const QColor& c) {
  return {float(c.redF()), float(c.greenF()), float(c.blueF()), 1};
}
