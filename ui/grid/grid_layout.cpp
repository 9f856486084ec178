#include "ui/grid/grid_layout.h"

#include <algorithm>
#include <cmath>

namespace {
constexpr double kLowestRow = 120;  // a row that would get lower is closed before the drawing that presses it
constexpr double kTallestInLane = 1.78, kWidestInLane = 440;  // height ÷ width; points

double ratioOf(QSizeF shape) { return shape.isEmpty() ? 1 : shape.width() / shape.height(); }

int lanesThatFit(double room, const GridParameters& p) {
  const double pitch = p.rowHeight + p.rowSpacing;
  return pitch > 0 ? std::max(0, int(std::floor((room + p.rowSpacing) / pitch))) : 0;
}

// The y of each lane, when they stand in the middle of the room.
QList<double> laneOffsets(int lanes, double room, const GridParameters& p) {
  const double extent = lanes * p.rowHeight + (lanes - 1) * p.rowSpacing;
  const double first = p.marginTop + std::floor((room - extent) / 2);
  QList<double> offsets;
  for (int lane = 0; lane < lanes; ++lane) offsets << first + lane * (p.rowHeight + p.rowSpacing);
  return offsets;
}

// One lane also where it doesn't quite fit; none when the margins overlap.
QList<double> lanesInHeight(const GridParameters& p, QSizeF bounds) {
  const double room = bounds.height() - p.marginTop - p.marginBottom;
  return laneOffsets(room < -p.rowSpacing ? 0 : std::max(1, lanesThatFit(room, p)), room, p);
}

GridLayout fillLanes(const QList<double>& widths, const QList<double>& offsets, const GridParameters& p,
                     QSizeF bounds) {
  GridLayout layout{.content = {0, bounds.height()}};
  if (offsets.isEmpty()) {
    for (double width : widths) layout.frames << QRectF(0, p.marginTop, width, p.rowHeight);
    return layout;
  }
  QList<double> ends(offsets.size(), p.marginLeft);
  for (double width : widths) {
    const auto shortest = std::min_element(ends.begin(), ends.end());
    layout.frames << QRectF(*shortest, offsets[shortest - ends.begin()], width, p.rowHeight);
    *shortest += width + p.itemSpacing;
  }
  layout.content.setWidth(*std::max_element(ends.begin(), ends.end()) - p.itemSpacing + p.marginRight);
  return layout;
}

double widthInLane(QSizeF shape, const GridParameters& p) { return std::round(p.rowHeight * ratioOf(shape)); }

struct Row {
  qsizetype end;  // the first drawing of the next row
  double height;
};

Row rowFrom(qsizetype first, const QList<QSizeF>& shapes, const GridParameters& p, double width) {
  auto heightOf = [&](qsizetype count, double ratio) {
    return std::max(1.0, std::round((width - double(count - 1) * p.itemSpacing) / ratio));
  };
  double ratio = 0;  // how wide the row's drawings are together, for a height of 1
  for (qsizetype next = first; next < shapes.size(); ++next) {
    const qsizetype count = next - first;
    const double own = ratioOf(shapes[next]);
    if ((ratio + own) * p.rowHeight + double(count) * p.itemSpacing <= width) {
      ratio += own;
      continue;
    }
    // It doesn't fit at the row's own height: it joins when that changes the height less than filling up without it.
    const double with = heightOf(count + 1, ratio + own);
    if (count == 0) return {next + 1, with};
    const double without = heightOf(count, ratio);
    const bool joins = with > kLowestRow && std::abs(with - p.rowHeight) <= std::abs(without - p.rowHeight);
    return joins ? Row{next + 1, with} : Row{next, without};
  }
  return {shapes.size(), p.rowHeight};
}
}  // namespace

QSizeF restrainSize(QSizeF size, const GridParameters& parameters) {
  if (size.isEmpty()) size = {1, 1};
  const double ratio = ratioOf(size);
  double narrowest = parameters.maxRatio, widest = parameters.minRatio;
  if ((1 - ratio) * (1 - narrowest) < 0) narrowest = 1 / parameters.minRatio, widest = 1 / parameters.maxRatio;
  if (ratio < narrowest) return {narrowest * size.height(), size.height()};
  if (ratio > widest) return {widest * size.height(), size.height()};
  return size;
}

GridLayout layoutInLanes(const QList<QSizeF>& shapes, const GridParameters& p, QSizeF bounds) {
  QList<double> widths;
  for (QSizeF shape : shapes) widths << widthInLane(shape, p);
  return fillLanes(widths, lanesInHeight(p, bounds), p, bounds);
}

double firstLaneOffset(const GridParameters& parameters, QSizeF bounds) {
  return lanesInHeight(parameters, bounds).value(0);
}

GridLayout layoutInClampedLanes(const QList<QSizeF>& shapes, const GridParameters& p, QSizeF bounds) {
  QList<double> widths;
  QList<int> clamped;
  for (QSizeF shape : shapes) {
    const double own = widthInLane(shape, p), narrowest = p.rowHeight / kTallestInLane;
    const double width = !p.shouldConstraintWidth ? own : own < narrowest ? narrowest : std::min(own, kWidestInLane);
    if (width != own) clamped << int(widths.size());
    widths << width;
  }
  const double room = bounds.width() - p.marginLeft - p.marginRight;
  GridLayout layout = fillLanes(widths, laneOffsets(lanesThatFit(room, p), room, p), p, bounds);
  layout.clamped = clamped;
  return layout;
}

QList<double> columnsOf(const QList<QRectF>& frames, bool sideways) {
  const auto across = [=](const QRectF& frame) { return sideways ? frame.top() : frame.left(); };
  const auto along = [=](const QRectF& frame) { return sideways ? frame.left() : frame.top(); };
  QList<double> starts;
  const auto lane = std::ranges::min_element(frames, {}, across);
  for (const QRectF& frame : frames)
    if (across(frame) < across(*lane) + 1) starts << along(frame);
  std::ranges::sort(starts);
  return starts;
}

GridLayout layoutInRows(const QList<QSizeF>& shapes, const GridParameters& p, QSizeF bounds) {
  if (shapes.isEmpty()) return {.content = {0, 0}};
  GridLayout layout;
  double y = p.marginTop;
  for (qsizetype next = 0; next < shapes.size();) {
    const Row row = rowFrom(next, shapes, p, bounds.width() - p.marginLeft - p.marginRight);
    for (double x = p.marginLeft; next < row.end; ++next) {
      layout.frames << QRectF(x, y, row.height * ratioOf(shapes[next]), row.height);
      x = layout.frames.last().right() + p.itemSpacing;
    }
    y += row.height + p.rowSpacing;
  }
  layout.content = {bounds.width(), std::max(y - p.rowSpacing + p.marginBottom, p.minContentSize)};
  return layout;
}
