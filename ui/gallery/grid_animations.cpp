// How drawings come and go: by the clock, or as far as a finger says.

#include <algorithm>
#include <map>
#include "ui/gallery/grid_view.h"

namespace {

struct Pose {
  QPointF center;
  QSizeF size;
  QTransform transform;
  double alpha;

  static Pose of(const View& view) { return {view.center(), view.bounds().size(), view.transform(), view.alpha()}; }
  QRectF frame() const {
    const QRectF around(-size.width() / 2, -size.height() / 2, size.width(), size.height());
    return transform.mapRect(around).translated(center);
  }
  Pose at(QPointF point, const QTransform& then = {}) const { return {point, size, transform * then, alpha}; }
  Pose faded(double to) const { return {center, size, transform, to}; }
  // The shortest way into an area.
  Pose inside(QRectF area, const QTransform& then) const {
    QRectF there = frame();
    there.moveLeft(std::clamp(there.x(), area.left(), std::max(area.left(), area.right() - there.width())));
    there.moveTop(std::clamp(there.y(), area.top(), std::max(area.top(), area.bottom() - there.height())));
    return at(there.center(), then);
  }
};

// Sets only what differs: a drawing can fade and move in two animations.
void change(View& view, const Pose& from, const Pose& to) {
  if (from.center != to.center) view.setCenter(to.center);
  if (from.transform != to.transform) view.setTransform(to.transform);
  if (from.alpha != to.alpha) view.setAlpha(to.alpha);
  if (from.size == to.size) return;
  {
    NoAnimation none;
    view.layoutIfNeeded();
  }
  view.setBounds({{}, to.size});
  view.layoutIfNeeded();  // its picture grows with it
}

void changeAtOnce(View& view, const Pose& from, const Pose& to) {
  NoAnimation none;
  change(view, from, to);
}

using Elements = QList<Ref<QuilloraGridImageView>>;
Pose stay(const Pose& own) { return own; }

// From one pose to another, each told by the drawing's own. Answers how long it takes.
template <class From, class To>
double run(const Elements& elements, double seconds, double delay, From from, To to) {
  int started = 0;
  for (auto& element : elements) {
    const Pose own = Pose::of(*element), start = from(own), end = to(own);
    changeAtOnce(*element, own, start);
    animate({.seconds = seconds, .delay = delay * started++}, [&] { change(*element, start, end); });
  }
  return seconds + started * delay;
}

}  // namespace

struct QuilloraGridView::Controls {
  struct Frozen {
    Ref<QuilloraGridImageView> element;
    double seconds;
    Pose own;
    std::unique_ptr<Scrub> scrub;
  };
  std::vector<Frozen> frozen;

  template <class From, class To>
  void add(const Elements& elements, double seconds, From from, To to) {
    for (auto& element : elements) {
      const Pose own = Pose::of(*element), start = from(own), end = to(own);
      changeAtOnce(*element, own, start);
      auto scrub = std::make_unique<Scrub>(seconds, [&] { change(*element, start, end); });
      changeAtOnce(*element, start, own);  // only the picture follows the finger
      scrub->setPercent(0);
      frozen.push_back({element, seconds, own, std::move(scrub)});
    }
  }
};

QList<Ref<QuilloraGridImageView>> QuilloraGridView::elementsOnScreen(const QSet<int>& except) const {
  Elements found;
  for (auto& view : subviews())
    if (const int index = indexOfElement(view.get());
        index >= 0 && !except.contains(index) && isShadowedElementInsideBounds(index))
      found << elements_[index];
  return found;
}

QList<Ref<QuilloraGridImageView>> QuilloraGridView::elementOnScreen(int index) const {
  const bool there = index >= 0 && index < elements_.size() && isShadowedElementInsideBounds(index);
  return there ? Elements{elements_[index]} : Elements();
}

// --- By the clock --------------------------------------------------------------------------------------------------

void QuilloraGridView::fadeInElementAtIndex(int index, double seconds) {
  run(
      elementOnScreen(index), seconds, 0, [](auto& own) { return own.faded(0); },
      [](auto& own) { return own.faded(1); });
}

void QuilloraGridView::fadeOutElementAtIndex(int index, double seconds) {
  run(
      elementOnScreen(index), seconds, 0, [](auto& own) { return own.faded(1); },
      [](auto& own) { return own.faded(0); });
}

double QuilloraGridView::animateAllElementsWithDuration(double seconds, double delay, const QSet<int>& except) {
  setContentOffset(contentOffset());  // it stops scrolling
  return run(
      elementsOnScreen(except), seconds, delay, [this](auto& own) { return own.at(makePointOffscreen(own.center)); },
      stay);
}

double QuilloraGridView::animateAllElementsFromCenter(double seconds, double delay, const QSet<int>& except,
                                                      QPointF center, const QTransform& transform) {
  setContentOffset(contentOffset());
  return run(
      elementsOnScreen(except), seconds, delay, [&](auto& own) { return own.at(center, transform); }, stay);
}

double QuilloraGridView::animateAllElementsToCenter(double seconds, double delay, const QSet<int>& except,
                                                    QPointF center, const QTransform& transform) {
  setContentOffset(contentOffset());
  return run(elementsOnScreen(except), seconds, delay, stay, [&](const Pose& own) {
    Pose there = own.at(center);
    there.size = own.transform.inverted().mapRect(transform.mapRect(own.frame())).size();
    return there;
  });
}

double QuilloraGridView::animateAllElementsFromRect(double seconds, double delay, const QSet<int>& except, QRectF area,
                                                    const QTransform& transform) {
  setContentOffset(contentOffset());
  return run(
      elementsOnScreen(except), seconds, delay, [&](auto& own) { return own.inside(area, transform); }, stay);
}

double QuilloraGridView::animateAllElementsToRect(double seconds, double delay, const QSet<int>& except, QRectF area,
                                                  const QTransform& transform) {
  setContentOffset(contentOffset());
  return run(elementsOnScreen(except), seconds, delay, stay, [&](auto& own) { return own.inside(area, transform); });
}

void QuilloraGridView::animateElementAtIndex(int index, QRectF canvas, double seconds) {
  auto* element = elementAtIndex(index);
  if (!element || canvas.isEmpty()) return;
  bringSubviewToFront(element);
  {
    NoAnimation none;
    element->setTransform(element->asOnCanvas(canvas.size()));
    element->setCenter(canvas.center());
  }
  animate({.seconds = seconds, .curve = Curve::EaseOut}, [&] {
    element->setTransform({});
    element->setCenter(homes_[index].center());
  });
}

QPointF QuilloraGridView::makePointOffscreen(QPointF point) const {
  return point + QPointF(point.x() < bounds().center().x() ? -width() : width(), 0);
}

QPointF QuilloraVerticalGridView::makePointOffscreen(QPointF point) const {
  return point + QPointF(0, point.y() < bounds().center().y() ? -height() : height());
}

// --- By percent ----------------------------------------------------------------------------------------------------

void QuilloraGridView::addAnimationController() {
  if (animations_) return;
  animations_ = std::make_shared<Controls>();
  setContentOffset(contentOffset());
  setUserInteractionEnabled(false);
}

void QuilloraGridView::addControlledFadeInElementAtIndex(int index, double seconds) {
  const Elements element = elementOnScreen(index);
  if (element.isEmpty()) return;
  addAnimationController();
  animations_->add(
      element, seconds, [](auto& own) { return own.faded(0); }, [](auto& own) { return own.faded(1); });
}

void QuilloraGridView::addControlledFadeOutElementAtIndex(int index, double seconds) {
  const Elements element = elementOnScreen(index);
  if (element.isEmpty()) return;
  addAnimationController();
  animations_->add(
      element, seconds, [](auto& own) { return own.faded(1); }, [](auto& own) { return own.faded(0); });
}

void QuilloraGridView::addControlledAnimationOnAllElementsFromCenter(double seconds, const QSet<int>& except,
                                                                     QPointF center, const QTransform& transform) {
  addAnimationController();
  animations_->add(
      elementsOnScreen(except), seconds, [&](auto& own) { return own.at(center, transform); }, stay);
}

void QuilloraGridView::addControlledAnimationOnAllElementsToCenter(double seconds, const QSet<int>& except,
                                                                   QPointF center, const QTransform& transform) {
  addAnimationController();
  animations_->add(elementsOnScreen(except), seconds, stay, [&](auto& own) { return own.at(center, transform); });
}

void QuilloraGridView::setControlledAnimationPercent(double share) {
  if (!animations_) return;
  // One clock for each drawing: its longest animation tells the time, shorter ones are over sooner.
  std::map<View*, double> longest;
  for (auto& each : animations_->frozen)
    longest[each.element.get()] = std::max(longest[each.element.get()], each.seconds);
  for (auto& each : animations_->frozen)
    each.scrub->setPercent(each.seconds > 0 ? share * longest[each.element.get()] / each.seconds : 1);
}

void QuilloraGridView::revertControlledAnimation() {
  if (!animations_) return;
  for (auto& each : std::exchange(animations_->frozen, {})) each.scrub->revert();
  removeAnimationController();
}

void QuilloraGridView::commitControlledAnimation() {
  if (!animations_) return;
  for (auto& each : std::exchange(animations_->frozen, {})) each.scrub->commit();
  removeAnimationController();
}

void QuilloraGridView::removeAnimationController() {
  if (const auto dropped = std::exchange(animations_, nullptr))
    for (auto& each : dropped->frozen) {  // neither reverted nor committed: they are where they were
      each.scrub.reset();
      changeAtOnce(*each.element, Pose::of(*each.element), each.own);
    }
  setUserInteractionEnabled(true);
}
