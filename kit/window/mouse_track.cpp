#include "kit/window/mouse_track.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kMemory = 48;       // pixels of the way
constexpr std::size_t kFewest = 10;  // reports; a curve through fewer is no better than they are
constexpr double kInPixel = 0.6;     // from its middle, and a little more for what the curve can't follow

}  // namespace

QPointF MouseTrack::smoothed(QPointF pixel) {
  const QPointF step = reports_.empty() ? QPointF() : pixel - reports_.back().pixel;
  const double length = std::max(std::abs(step.x()), std::abs(step.y()));
  if (reports_.empty() || length > 0) reports_.push_back({reports_.empty() ? 0 : reports_.back().way + length, pixel});
  while (reports_.back().way - reports_.front().way > kMemory) reports_.pop_front();
  for (; reports_.size() >= kFewest; reports_.pop_front()) {
    const Fit fit = fitted();
    if (fit.worst > kInPixel) continue;
    const QPointF off = fit.end - pixel;
    return pixel + QPointF(std::clamp(off.x(), -0.5, 0.5), std::clamp(off.y(), -0.5, 0.5));
  }
  return pixel;
}

// By least squares: a line, bent as the reports are.
MouseTrack::Fit MouseTrack::fitted() const {
  const double count = double(reports_.size());
  Report mean{};
  for (const Report& report : reports_) mean.way += report.way / count, mean.pixel += report.pixel / count;
  double squares = 0, cubes = 0;
  for (const Report& report : reports_) {
    const double way = report.way - mean.way;
    squares += way * way, cubes += way * way * way;
  }
  // Independent of the line, so that each is fitted by itself.
  const auto bend = [&](double way) { return way * way - way * cubes / squares - squares / count; };
  QPointF line, curve;
  double bends = 0;
  for (const Report& report : reports_) {
    const double way = report.way - mean.way;
    line += way * (report.pixel - mean.pixel) / squares;
    curve += bend(way) * (report.pixel - mean.pixel);
    bends += bend(way) * bend(way);
  }

  Fit fit;
  for (const Report& report : reports_) {
    const double way = report.way - mean.way;
    fit.end = mean.pixel + line * way + curve / bends * bend(way);
    const QPointF off = fit.end - report.pixel;
    fit.worst = std::max({fit.worst, std::abs(off.x()), std::abs(off.y())});
  }
  return fit;
}
