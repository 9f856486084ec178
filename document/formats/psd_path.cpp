#include "document/formats/psd_path.h"

#include <QPainter>
#include <QPainterPath>
#include <cmath>

namespace psd {
namespace {

enum class Join { WithLast = -1, Exclude, Combine, Subtract, Intersect };

struct Outline {
  QPainterPath path;
  Join join;
};

constexpr std::size_t kRecordLength = 26;
constexpr int kClosed = 0, kOpen = 3, kClosedKnots[] = {1, 2}, kOpenKnots[] = {4, 5};

// Fractions of the canvas, the vertical one first.
QPointF readPoint(BigEndianReader& in, QSize canvas) {
  constexpr double kOne = 1 << 24;
  const double y = in.i32() / kOne, x = in.i32() / kOne;
  return {x * canvas.width(), y * canvas.height()};
}

struct Knot {
  QPointF arriving, anchor, leaving;
};

QPainterPath closedPath(const std::vector<Knot>& knots) {
  QPainterPath path;
  if (knots.empty()) return path;
  path.moveTo(knots[0].anchor);
  for (std::size_t i = 1; i <= knots.size(); ++i) {
    const Knot& to = knots[i % knots.size()];
    path.cubicTo(knots[i - 1].leaving, to.arriving, to.anchor);
  }
  return path;
}

std::vector<Outline> outlinesOf(BigEndianReader in, QSize canvas) {
  std::vector<Outline> outlines;
  std::vector<Knot> knots;
  const auto finish = [&] {
    if (!knots.empty()) outlines.back().path.addPath(closedPath(knots));
    knots.clear();
  };
  while (in.left() >= kRecordLength) {
    BigEndianReader record(in.bytes(kRecordLength));
    const int kind = record.u16();
    if (kind == kClosed || kind == kOpen) {
      finish();
      record.skip(2);  // how many knots follow
      const Join join = Join(std::clamp(int(record.i16()), int(Join::WithLast), int(Join::Intersect)));
      if (join != Join::WithLast || outlines.empty()) outlines.push_back({{}, join});
    } else if (!outlines.empty() && (std::ranges::count(kClosedKnots, kind) || std::ranges::count(kOpenKnots, kind))) {
      const QPointF arriving = readPoint(record, canvas), anchor = readPoint(record, canvas);
      knots.push_back({arriving, anchor, readPoint(record, canvas)});
    }
  }
  finish();
  return outlines;
}

// Where it changes what lies below it.
QRect reachOf(const Outline& outline, QRect canvas) {
  if (outline.join == Join::Intersect) return canvas;
  return outline.path.controlPointRect().toAlignedRect().adjusted(-1, -1, 1, 1) & canvas;
}

// Each pixel that an edge crosses costs as much as some that it fills.
double pixelsAtEdges(const QPainterPath& path, QSize canvas) {
  constexpr double kCost = 8;
  const double longest = canvas.width() + canvas.height();
  double way = 0;
  for (int i = 1; i < path.elementCount(); ++i)
    way += std::min(longest, (QPointF(path.elementAt(i)) - QPointF(path.elementAt(i - 1))).manhattanLength());
  return kCost * way;
}

QImage filled(const QPainterPath& path, QRect part) {
  QImage image(part.size(), QImage::Format_Alpha8);
  image.fill(0);
  QPainter painter(&image);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.translate(-part.topLeft());
  painter.fillPath(path, Qt::black);
  return image;
}

int joined(int below, int above, Join join) {
  const int both = (below * above + 127) / 255;
  switch (join) {
    case Join::Exclude:
      return below + above - 2 * both;
    case Join::Subtract:
      return below - both;
    case Join::Intersect:
      return both;
    case Join::WithLast:
    case Join::Combine:
      break;
  }
  return below + above - both;
}

}  // namespace

QImage imageOfPath(const Mask& mask, QSize canvas) {
  const std::vector<Outline> outlines = outlinesOf(BigEndianReader(mask.path), canvas);
  QImage image(canvas, QImage::Format_Alpha8);
  const bool takesAway = !outlines.empty() && outlines[0].join >= Join::Subtract;  // from everything
  image.fill(takesAway ? 255 : 0);
  for (const Outline& outline : outlines) {
    const QRect reach = reachOf(outline, image.rect());
    if (reach.isEmpty()) continue;
    const QImage shape = filled(outline.path, reach);
    for (int y = 0; y < reach.height(); ++y) {
      uchar* row = image.scanLine(reach.top() + y) + reach.left();
      std::transform(row, row + reach.width(), shape.constScanLine(y), row,
                     [&](int below, int above) { return uchar(joined(below, above, outline.join)); });
    }
  }
  for (int y = 0; y < canvas.height(); ++y)
    for (uchar& value : std::span(image.scanLine(y), size_t(canvas.width())))
      value = uchar(255 - ((mask.isPathInverted ? value : 255 - value) * mask.density + 127) / 255);
  return image;
}

std::int64_t pixelsToFill(const Mask& mask, QSize canvas) {
  std::int64_t pixels = 0;
  for (const Outline& outline : outlinesOf(BigEndianReader(mask.path), canvas)) {
    const QRect reach = reachOf(outline, QRect({}, canvas));
    pixels += std::int64_t(reach.width()) * reach.height() + std::int64_t(pixelsAtEdges(outline.path, canvas));
  }
  return pixels;
}

}  // namespace psd
