// How the drawings of a sheet come and go: by the clock, or as far as a finger says.

#include <algorithm>

#include "ui/grid/grid_movement.h"
#include "ui/grid/grid_view.h"

namespace {

GridMovement::End at(QPointF center, const QTransform& transform) {
  return [=](const View& element) { return GridPose::of(element).at(center, transform); };
}

// Moved the shortest way into an area.
GridMovement::End inside(QRectF area, const QTransform& transform) {
  return [=](const View& element) {
    QRectF there = element.frame();
    there.moveLeft(std::clamp(there.x(), area.left(), std::max(area.left(), area.right() - there.width())));
    there.moveTop(std::clamp(there.y(), area.top(), std::max(area.top(), area.bottom() - there.height())));
    return GridPose::of(element).at(there.center(), transform);
  };
}

GridMovement fade(double from, double to) {
  return {[from](const View& element) { return GridPose::of(element).faded(from); },
          [to](const View& element) { return GridPose::of(element).faded(to); }};
}

}  // namespace

QuilloraGridView::Elements QuilloraGridView::elementsOnScreen(const QSet<int>& except) const {
  Elements found;
  for (auto& view : subviews()) {
    if (!isShadowedElementInsideBounds(*view)) continue;
    if (const int index = indexOfElement(view.get()); index >= 0 && !except.contains(index)) found << views_[index];
  }
  return found;
}

QuilloraGridView::Elements QuilloraGridView::elementOnScreen(int index) const {
  const auto element = views_.value(index);
  return element && isShadowedElementInsideBounds(*element) ? Elements{element} : Elements();
}

QPointF QuilloraGridView::makePointOffscreen(QPointF point) const {
  return point + QPointF(point.x() < bounds().center().x() ? -width() : width(), 0);
}

// --- By the clock ------------------------------------------------------------------------------------------------

void QuilloraGridView::countAnimation(double seconds) {
  ++animationCount_;
  loop().after(seconds, this, nullptr, [this] {
    if (--animationCount_ == 0) movementDidEnd();
  });
}

double QuilloraGridView::animateElements(const Elements& elements, double seconds, double delay,
                                         const GridMovement& movement) {
  int started = 0;
  for (auto& element : elements) movement.run(*element, {.seconds = seconds, .delay = delay * started++});
  if (started > 0) countAnimation(seconds + (started - 1) * delay);
  return seconds + started * delay;
}

double QuilloraGridView::animateAllElements(double seconds, double delay, const QSet<int>& except,
                                            const GridMovement& movement) {
  standStill();
  return animateElements(elementsOnScreen(except), seconds, delay, movement);
}

void QuilloraGridView::standStill() {
  if (!isReady()) layoutForcing();
  setContentOffset(contentOffset());
}

void QuilloraGridView::fadeInElementAtIndex(int index, double seconds) {
  animateElements(elementOnScreen(index), seconds, 0, fade(0, 1));
}

void QuilloraGridView::fadeOutElementAtIndex(int index, double seconds) {
  animateElements(elementOnScreen(index), seconds, 0, fade(1, 0));
}

void QuilloraGridView::animateElementAtIndex(int index, double seconds, QRectF frame, Orientation orientation) {
  const auto element = views_.value(index);
  if (!element || frame.isEmpty()) return;
  bringSubviewToFront(element.get());
  element->shrinkFromCanvas(frame, orientation, seconds);
  countAnimation(seconds);
}

double QuilloraGridView::animateAllElementsWithDuration(double seconds, double delay, const QSet<int>& except) {
  auto offScreen = [this](const View& each) { return GridPose::of(each).at(makePointOffscreen(each.center())); };
  return animateAllElements(seconds, delay, except, {.from = offScreen});
}

double QuilloraGridView::animateAllElementsFromCenter(double seconds, double delay, const QSet<int>& except,
                                                      QPointF center, const QTransform& transform) {
  return animateAllElements(seconds, delay, except, {.from = at(center, transform)});
}

double QuilloraGridView::animateAllElementsToCenter(double seconds, double delay, const QSet<int>& except,
                                                    QPointF center, const QTransform& transform) {
  return animateAllElements(seconds, delay, except, {.to = at(center, transform)});
}

double QuilloraGridView::animateAllElementsFromRect(double seconds, double delay, const QSet<int>& except, QRectF area,
                                                    const QTransform& transform) {
  return animateAllElements(seconds, delay, except, {.from = inside(area, transform)});
}

double QuilloraGridView::animateAllElementsToRect(double seconds, double delay, const QSet<int>& except, QRectF area,
                                                  const QTransform& transform) {
  return animateAllElements(seconds, delay, except, {.to = inside(area, transform)});
}

// --- By percent --------------------------------------------------------------------------------------------------

void QuilloraGridView::addAnimationController() {
  if (animations_) return;
  animations_ = std::make_unique<GridControlledAnimation>();
  setUserInteractionEnabled(false);
  standStill();
}

void QuilloraGridView::addControlledAnimation(const Elements& elements, double seconds, const GridMovement& movement) {
  for (auto& element : elements) {
    addAnimationController();
    animations_->add(element, seconds, movement);
  }
}

void QuilloraGridView::addControlledFadeInElementAtIndex(int index, double seconds) {
  addControlledAnimation(elementOnScreen(index), seconds, fade(0, 1));
}

void QuilloraGridView::addControlledFadeOutElementAtIndex(int index, double seconds) {
  addControlledAnimation(elementOnScreen(index), seconds, fade(1, 0));
}

void QuilloraGridView::addControlledAnimationOnAllElementsFromCenter(double seconds, const QSet<int>& except,
                                                                     QPointF center, const QTransform& transform) {
  addAnimationController();
  addControlledAnimation(elementsOnScreen(except), seconds, {.from = at(center, transform)});
}

void QuilloraGridView::addControlledAnimationOnAllElementsToCenter(double seconds, const QSet<int>& except,
                                                                   QPointF center, const QTransform& transform) {
  addAnimationController();
  addControlledAnimation(elementsOnScreen(except), seconds, {.to = at(center, transform)});
}

void QuilloraGridView::setControlledAnimationPercent(double share) {
  if (animations_) animations_->setPercent(share);
}

void QuilloraGridView::revertControlledAnimation() {
  if (!animations_) return;
  countAnimation(animations_->revert());
  removeAnimationController();
}

void QuilloraGridView::commitControlledAnimation() {
  if (!animations_) return;
  countAnimation(animations_->commit());
  removeAnimationController();
}

void QuilloraGridView::removeAnimationController() {
  animations_.reset();
  setUserInteractionEnabled(true);
  movementDidEnd();
}
