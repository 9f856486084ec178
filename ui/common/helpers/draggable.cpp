#include "ui/common/helpers/draggable.h"

namespace {

// The view and its cage along one axis.
struct Span {
  double length, cageStart, cageEnd;

  double caged(double wanted, double current) const {
    return wanted <= cageStart || wanted + length >= cageEnd ? current : wanted;
  }
  double snapped(double place, double distance) const {
    if (place - distance <= cageStart) place = cageStart;
    return place + length + distance >= cageEnd ? cageEnd - length : place;
  }
};

// From now on the view turns and grows about the finger. It stays where it is.
void adjustAnchorPointForGestureRecognizer(View& view, const Pan& pan) {
  if (view.bounds().isEmpty()) return;
  const QPointF inside = pan.locationInView(&view) - view.bounds().topLeft();
  const QPointF outside = pan.locationInView(view.superview());
  view.setAnchorPoint({inside.x() / view.width(), inside.y() / view.height()});
  view.setCenter(outside);
}

void moveBy(View& view, Draggable& drag, QPointF way) {
  const QRectF frame = view.frame(), cage = drag.cagingArea;
  const bool snaps = drag.snappingDistance > 0 && !cage.isNull();
  QPointF origin = (snaps ? drag.frameEffectivePositonForCagingAreaSnap : frame).topLeft() +
                   QPointF(drag.shouldMoveAlongX ? way.x() : 0, drag.shouldMoveAlongY ? way.y() : 0);
  const Span across{frame.width(), cage.left(), cage.right()}, down{frame.height(), cage.top(), cage.bottom()};
  if (!cage.isNull()) origin = {across.caged(origin.x(), frame.x()), down.caged(origin.y(), frame.y())};
  if (snaps) {
    drag.frameEffectivePositonForCagingAreaSnap = {origin, frame.size()};
    origin = {across.snapped(origin.x(), drag.snappingDistance), down.snapped(origin.y(), drag.snappingDistance)};
  }
  view.setCenter(view.center() + origin - frame.topLeft());
}

void handlePan(View& view, Pan& pan) {
  Draggable& drag = view.extra<Draggable>();
  if (pan.state() == Gesture::Began) drag.isHeld = drag.handle.contains(pan.locationInView(&view));
  if (!drag.isHeld) return;
  if (pan.state() == Gesture::Began) {
    adjustAnchorPointForGestureRecognizer(view, pan);
    if (drag.draggingStartedBlock) drag.draggingStartedBlock(view);
  }
  if (pan.state() == Gesture::Changed && drag.draggingMovedBlock) drag.draggingMovedBlock(view);
  if (pan.state() == Gesture::Ended && drag.draggingEndedBlock) drag.draggingEndedBlock(view);
  moveBy(view, drag, pan.translationInView(view.superview()));
  pan.setTranslationInView({}, view.superview());
}

}  // namespace

void enableDragging(View& view) {
  Draggable& drag = view.extra<Draggable>();
  if (drag.panGesture) view.removeGestureRecognizer(drag.panGesture.get());
  drag.panGesture = make<Pan>();
  drag.panGesture->maximumNumberOfTouches = 1;
  drag.panGesture->cancelsTouchesInView = false;
  drag.panGesture->on(&view, "handlePan", [&view](Gesture& pan) { handlePan(view, static_cast<Pan&>(pan)); });
  drag.handle = {{}, view.frame().size()};
  view.addGestureRecognizer(drag.panGesture);
}

void setDraggable(View& view, bool draggable) {
  if (const Ref<Pan>& pan = view.extra<Draggable>().panGesture) pan->setEnabled(draggable);
}

void setCagingArea(View& view, QRectF area) {
  if (area.isNull() || area.contains(view.frame())) view.extra<Draggable>().cagingArea = area;
}

void setHandle(View& view, QRectF handle) {
  if (QRectF({}, view.frame().size()).contains(handle)) view.extra<Draggable>().handle = handle;
}

void setSnappingDistance(View& view, int distance) {
  Draggable& drag = view.extra<Draggable>();
  if (distance > 0) drag.frameEffectivePositonForCagingAreaSnap = view.frame();
  drag.snappingDistance = distance;
}
