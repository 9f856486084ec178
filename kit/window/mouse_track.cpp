#include "kit/window/mouse_track.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kMemory = 32;      // pixels of the way
constexpr double kLongestStep = 6;  // a faster mouse leaves no stairs

}  // namespace

QPointF MouseTrack::smoothed(QPointF pixel) {
  const QPointF step = reports_.empty() ? QPointF() : pixel - reports_.back().pixel;
  const double length = std::max(std::abs(step.x()), std::abs(step.y()));
  if (length > kLongestStep) reports_.clear();
  if (reports_.empty() || length > 0) reports_.push_back({reports_.empty() ? 0 : reports_.back().way + length, pixel});
  while (reports_.back().way - reports_.front().way > kMemory) reports_.pop_front();
  if (reports_.size() < 3) return pixel;
  const QPointF off = fittedEnd() - pixel;
  return pixel + QPointF(std::clamp(off.x(), -0.5, 0.5), std::clamp(off.y(), -0.5, 0.5));
}

// By least squares.
QPointF MouseTrack::fittedEnd() const {
  Report mean{};
  for (const Report& report : reports_) {
    mean.way += report.way / double(reports_.size());
    mean.pixel += report.pixel / double(reports_.size());
  }
  QPointF covariance;
  double variance = 0;
  for (const Report& report : reports_) {
    covariance += (report.way - mean.way) * (report.pixel - mean.pixel);
    variance += (report.way - mean.way) * (report.way - mean.way);
  }
  return mean.pixel + covariance / variance * (reports_.back().way - mean.way);
}
