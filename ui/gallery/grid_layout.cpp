#include "ui/gallery/grid_layout.h"

#include <algorithm>
#include <cmath>

QSizeF restrainSize(QSizeF size, double ratio) {
  if (size.isEmpty()) return {ratio * 100, 100};
  return size.width() >= size.height() ? QSizeF(ratio * size.height(), size.height())
                                       : QSizeF(size.height() / ratio, size.height());
}

GridLayout layoutInLanes(const QList<QSizeF>& sizes, const GridParameters& p, QSizeF bounds) {
  const double room = bounds.height() - p.marginTop - p.marginBottom;
  const int lanes = std::max(1, int(std::floor((room + p.rowSpacing) / (p.rowHeight + p.rowSpacing))));
  const double extent = lanes * p.rowHeight + (lanes - 1) * p.rowSpacing;
  const double top = p.marginTop + std::floor((room - extent) / 2);

  GridLayout layout;
  QList<double> ends(lanes, p.marginLeft);
  for (const QSizeF& size : sizes) {
    const auto shortest = std::min_element(ends.begin(), ends.end());
    const double width = std::round(p.rowHeight * size.width() / size.height());
    layout.frames << QRectF(*shortest, top + (shortest - ends.begin()) * (p.rowHeight + p.rowSpacing), width,
                            p.rowHeight);
    *shortest += width + p.itemSpacing;
  }
  const double longest = *std::max_element(ends.begin(), ends.end());
  layout.content = {longest - p.itemSpacing + p.marginRight, bounds.height()};
  return layout;
}

GridLayout layoutInRows(const QList<QSizeF>& sizes, const GridParameters& p, QSizeF bounds) {
  constexpr double kLowest = 120;  // a row that would get lower is closed before the drawing that presses it
  const double width = bounds.width() - p.marginLeft - p.marginRight;
  GridLayout layout;
  double y = p.marginTop;
  for (int first = 0; first < sizes.size();) {
    // `ratio`: how wide the row's drawings are together, for a height of 1.
    double ratio = 0, height = p.rowHeight;
    int end = first;
    auto heightWith = [&](int count, double sum) { return std::round((width - (count - 1) * p.itemSpacing) / sum); };
    for (; end < sizes.size(); ++end) {
      const int count = end - first;
      const double own = sizes[end].width() / sizes[end].height();
      if ((ratio + own) * p.rowHeight + count * p.itemSpacing <= width) {
        ratio += own;
        continue;
      }
      // It doesn't fit at the row's own height: it joins when that changes the height less than filling up without it.
      const double with = heightWith(count + 1, ratio + own), without = count ? heightWith(count, ratio) : 0;
      const bool joins = !count || (with > kLowest && std::abs(with - p.rowHeight) <= std::abs(without - p.rowHeight));
      height = joins ? with : without;
      end += joins;
      break;
    }
    double x = p.marginLeft;
    for (; first < end; ++first) {
      const double itemWidth = height * sizes[first].width() / sizes[first].height();
      layout.frames << QRectF(x, y, itemWidth, height);
      x += itemWidth + p.itemSpacing;
    }
    y += height + p.rowSpacing;
  }
  const double bottom = sizes.isEmpty() ? 0 : y - p.rowSpacing + p.marginBottom;
  layout.content = {bounds.width(), std::max(bottom, p.minContentSize)};
  return layout;
}
