#pragma once
// A drawing is known by the last stroke on it, which covers all others: the number lies in the layer's first pixel.

#include <QFile>

#include "document/package/package.h"

inline int strokeOf(const Bytes& pixels) { return pixels ? pixels->at(0) + 256 * pixels->at(1) : 0; }

inline constexpr int kStillArriving = -1;

inline int strokeIn(const QString& package) {
  QFile layer(packageContents(package) + "/Layer~1.png");
  const auto picture = layer.open(QIODevice::ReadOnly) ? decodePng(layer.readAll()) : std::nullopt;
  return picture ? strokeOf(picture->pixels) : kStillArriving;
}

inline Bytes pixelsOf(int stroke, QSize size) {
  std::vector<std::uint8_t> pixels(size_t(size.width() * size.height() * 4), 255);
  pixels[0] = std::uint8_t(stroke % 256);
  pixels[1] = std::uint8_t(stroke / 256);
  return makeBytes(std::move(pixels));
}
