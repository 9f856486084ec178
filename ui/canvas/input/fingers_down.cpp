#include "ui/canvas/input/fingers_down.h"

#include <algorithm>
#include <cmath>

#include "services/loop.h"

namespace {

constexpr double kSamePlace = 8;  // points

}  // namespace

bool FingersDown::isGone(const Touch& finger) {
  return finger.phase() == Phase::Cancelled ||
         (finger.phase() == Phase::Ended && loop().now() >= finger.timestamp() + kBounce);
}

Ref<Touch> FingersDown::land(const Ref<Touch>& finger) {
  const QPointF place = finger->locationInView(&canvas_);
  const double time = finger->timestamp();
  std::erase_if(known_, [](const auto& known) { return isGone(*known.first); });
  const auto before = std::ranges::find_if(known_, [&](const auto& known) {
    const QPointF way = known.first->locationInView(&canvas_) - place;
    return known.first->phase() == Phase::Ended && known.first->kind() == TouchKind::Finger &&
           finger->kind() == TouchKind::Finger && std::hypot(way.x(), way.y()) <= kSamePlace;
  });
  if (before == known_.end()) {
    known_[finger].rest.land(place, time);
    return {};
  }
  const Ref<Touch> was = before->first;
  known_[finger] = before->second;
  known_.erase(was);
  known_[finger].rest.move(place, time);
  return was;
}

void FingersDown::move(const Touches& fingers) {
  for (auto& finger : fingers)
    if (const auto known = known_.find(finger); known != known_.end())
      known->second.rest.move(finger->locationInView(&canvas_), finger->timestamp());
}
