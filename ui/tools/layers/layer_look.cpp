#include "ui/tools/layers/layer_look.h"

#include <algorithm>
#include <cstdlib>
#include <span>

QColor groundOfPicture(const QImage& picture, const QColor& paper) {
  constexpr int kSolid = 128, kAlike = 24;  // of 255
  constexpr int kShare = 5;                 // a fifth of the paint
  const QImage pixels = picture.convertToFormat(QImage::Format_ARGB32);
  int painted = 0, lost = 0;
  for (int y = 0; y < pixels.height(); ++y) {
    const auto* row = reinterpret_cast<const QRgb*>(pixels.constScanLine(y));
    for (const QRgb p : std::span(row, std::size_t(pixels.width()))) {
      if (qAlpha(p) < kSolid) continue;
      ++painted;
      lost += std::max({std::abs(qRed(p) - paper.red()), std::abs(qGreen(p) - paper.green()),
                        std::abs(qBlue(p) - paper.blue())}) < kAlike;
    }
  }
  if (lost == 0 || lost * kShare < painted) return paper;
  const int other = paper.lightness() > 127 ? 0 : 255;
  const auto aside = [other](int part) { return (3 * part + other) / 4; };
  return {aside(paper.red()), aside(paper.green()), aside(paper.blue())};
}
