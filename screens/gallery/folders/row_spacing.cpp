#include "screens/gallery/folders/row_spacing.h"

#include <algorithm>
#include <cmath>

RowSpacing spacingOfRow(double width, double middle, RowSpacing narrow) {
  constexpr double kGap = 32, kSmallest = 280;  // a smaller one couldn't be read
  const double beside = std::min(narrow.beside, (width - middle - 4 * kGap) / 2);
  if (beside < kSmallest) return narrow;
  const double gap = (width - middle - 2 * beside) / 4;
  return {std::round((middle + beside) / 2 + gap), beside};
}
