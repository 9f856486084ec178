#include "ui/grid/grid_movement.h"

#include <algorithm>
#include <map>

namespace {

// Sets only what differs: a drawing can fade and move in two animations.
void change(View& view, const GridPose& from, const GridPose& to) {
  if (from.center != to.center) view.setCenter(to.center);
  if (from.transform != to.transform) view.setTransform(to.transform);
  if (from.alpha != to.alpha) view.setAlpha(to.alpha);
}

void changeAtOnce(View& view, const GridPose& from, const GridPose& to) {
  NoAnimation none;
  change(view, from, to);
}

}  // namespace

void GridMovement::run(View& element, const Motion& motion) const {
  const GridPose start = from(element), end = to(element);
  changeAtOnce(element, GridPose::of(element), start);
  animate(motion, [&] { change(element, start, end); });
}

void GridControlledAnimation::add(const Ref<View>& element, double seconds, const GridMovement& movement) {
  const GridPose own = GridPose::of(*element), start = movement.from(*element), end = movement.to(*element);
  changeAtOnce(*element, own, start);
  auto scrub = std::make_unique<Scrub>(seconds, [&] { change(*element, start, end); });
  changeAtOnce(*element, start, own);
  scrub->setPercent(0);
  frozen_.push_back({element, seconds, 0, own, std::move(scrub)});
}

GridControlledAnimation::~GridControlledAnimation() {
  for (Frozen& each : frozen_) {
    each.scrub.reset();  // that puts it at its start
    changeAtOnce(*each.element, GridPose::of(*each.element), each.own);
  }
}

// One clock for each drawing: its longest animation tells the time, shorter ones are over sooner.
void GridControlledAnimation::setPercent(double share) {
  std::map<View*, double> longest;
  for (Frozen& each : frozen_) longest[each.element.get()] = std::max(longest[each.element.get()], each.seconds);
  for (Frozen& each : frozen_) {
    each.percent = each.seconds > 0 ? std::clamp(share * longest[each.element.get()] / each.seconds, 0.0, 1.0) : 1;
    each.scrub->setPercent(each.percent);
  }
}

double GridControlledAnimation::commit() {
  double rest = 0;
  for (Frozen& each : std::exchange(frozen_, {})) {
    each.scrub->commit();
    rest = std::max(rest, each.seconds * (1 - each.percent));
  }
  return rest;
}

double GridControlledAnimation::revert() {
  double rest = 0;
  for (Frozen& each : std::exchange(frozen_, {})) {
    each.scrub->revert();
    rest = std::max(rest, each.seconds * each.percent);
  }
  return rest;
}
