// What fingers do with the drawings on a sheet.

#include <cmath>

#include "services/app.h"
#include "ui/gallery/grid_view.h"

namespace {
constexpr double kLifted = 1.2, kDown = 5;
constexpr double kSlack = 10;       // points that a resting finger may stray
constexpr double kTakesOver = 0.1;  // seconds in which a pinch can still become a turn
constexpr double kFrame = 1 / 60.0;

// Points a second, towards the nearer edge: 1000 at 5 % of the length, 200 at 16 %, none farther in.
double scrollSpeed(double finger, double length) {
  const double share = std::min(finger, length - finger) / length;
  if (share >= 0.16) return 0;
  const double slow = std::clamp((share - 0.05) / 0.11, 0.0, 1.0);
  return std::copysign((1 - slow) * 1000 + slow * 200, finger - length / 2);
}
}  // namespace

bool QuilloraGridView::gestureRecognizerShouldReceiveTouch(Gesture& gesture, Touch& touch) {
  const int index = elementAt(touch.locationInView(this));
  if (index < 0 || gathered_ > 0 || dynamic_cast<Control*>(touch.view())) return false;
  if (&gesture == tap_.get()) return gridDelegate->gridViewShouldSelectElementAtIndex(*this, index);
  if (&gesture == downPress_.get()) return gridDelegate->gridViewShouldIndicateDownStateForElementAtIndex(*this, index);
  if (&gesture == movePress_.get()) return gridDelegate->gridViewShouldMoveElementAtIndex(*this, index);
  if (&gesture == pinch_.get()) return gridDelegate->gridViewShouldPinchElementAtIndex(*this, index);
  if (&gesture == rotation_.get()) return gridDelegate->gridViewShouldRotateElementAtIndex(*this, index);
  return gridDelegate->gridViewShouldCopyElementAtIndex(*this, index);
}

bool QuilloraGridView::gestureRecognizerShouldRecognizeSimultaneously(Gesture& a, Gesture& b) {
  auto is = [&](auto& x, auto& y) { return (&a == x.get() && &b == y.get()) || (&a == y.get() && &b == x.get()); };
  return &a == downPress_.get() || &b == downPress_.get() || is(pinch_, rotation_);
}

void QuilloraGridView::tap(Gesture& gesture) {
  const int index = elementAt(gesture.locationInView(this));
  if (!selection_ && index >= 0) gridDelegate->gridViewDidSelectElementAtIndex(*this, index);
}

// The drawing gives way a little.
void QuilloraGridView::indicateDownState(Gesture& gesture) {
  if (gesture.state() == Gesture::Changed) return;
  if (auto before = std::exchange(down_, nullptr))
    animate({.seconds = 0.1, .touches = true}, [&] { before->setTransform({}); });
  if (gesture.state() != Gesture::Began) return;
  down_ = elements_.value(elementAt(gesture.locationInView(this)));
  if (down_)
    animate({.seconds = 0.1, .touches = true}, [&] { down_->setTransform(QTransform::fromTranslate(0, kDown)); });
}

// --- The drawing that fingers hold -------------------------------------------------------------------------------

int QuilloraGridView::selectionIndex() const { return selection_ ? indexOfElement(selection_->element.get()) : -1; }

bool QuilloraGridView::hold(Gesture& gesture, Manipulation kind) {
  const QPointF at = gesture.locationInView(this);
  const int index = elementAt(at);
  if (selection_ || index < 0) return false;
  auto element = elements_[index];
  bringSubviewToFront(element.get());
  selection_ = Selection{.gesture = &gesture,
                         .element = element,
                         .kind = kind,
                         .offset = element->center() - at,
                         .start = index,
                         .date = loop().now()};
  return true;
}

void QuilloraGridView::startSelection() {
  gridDelegate->gridViewSelectionDidStart(*this, selection_->start);
  loop().every(kFrame, this, "selection", [this] { updateSelection(); });
}

void QuilloraGridView::longPress(Gesture& gesture) {
  if (gesture.state() == Gesture::Ended || gesture.state() == Gesture::Cancelled)
    return finishSelectionWithRecognizer(gesture);
  const auto kind = &gesture == movePress_.get() ? Manipulation::Move : Manipulation::Copy;
  if (gesture.state() != Gesture::Began || !hold(gesture, kind)) return;
  if (kind == Manipulation::Copy) insertOriginal();
  startSelection();
  lift();
}

// The fingers take the copy; it is newer, so it will stand before the original.
void QuilloraGridView::insertOriginal() {
  const int index = selection_->start;
  gridDelegate->gridViewWillCopyElementAtIndex(*this, index);
  auto copy = selection_->element, original = make<QuilloraGridImageView>(copy->entry);
  original->showSameAs(*copy);
  original->setFrame(homes_[index]);
  insertSubviewBelowSubview(original, copy.get());
  elements_.insert(index + 1, original);
  homes_.insert(index + 1, homes_[index]);
  copy->isNewCopy = true;
}

void QuilloraGridView::lift() {
  auto scale = [this, element = selection_->element](double factor, std::function<void()> then) {
    if (!selection_ || selection_->element != element) return;
    animate(
        {.seconds = 0.125, .touches = true}, [&] { element->setTransform(QTransform::fromScale(factor, factor)); },
        [self = Weak<QuilloraGridView>(this), element, then] {
          if (self && self->selection_ && self->selection_->element == element) then();
        });
  };
  scale(0.95, [this, scale] { scale(kLifted, [this] { selection_->canUpdate = true; }); });
}

void QuilloraGridView::updateSelection() {
  if (!selection_ || !selection_->gesture || !selection_->canUpdate) return;
  const Gesture& gesture = *selection_->gesture;
  if (selection_->kind != Manipulation::Move && gesture.numberOfTouches() < 2) return;
  selectionScroll(gesture.locationInView(superview()) - frame().topLeft());
  const QPointF finger = gesture.locationInView(this);
  auto element = selection_->element;
  if (selection_->kind == Manipulation::Move &&
      gridDelegate->gridViewShouldHandleElementPositionChange(*this, *element))
    animateSelectionToPoint(finger);
  gridDelegate->gridViewElementPositionDidChange(*this, *element, gesture.locationInView(nullptr));
  element->setCenter(finger + selection_->offset);
}

void QuilloraGridView::selectionScroll(QPointF finger) {
  const QRectF area = QRectF({}, bounds().size()).marginsRemoved(selectionInsets);
  finger -= area.topLeft();
  const QPointF speed(scrollSpeed(finger.x(), area.width()),
                      selectionScrollEnabled ? scrollSpeed(finger.y(), area.height()) : 0);
  if (!speed.isNull()) setContentOffset(clamped(contentOffset() + speed * kFrame));
}

void QuilloraGridView::animateSelectionToPoint(QPointF finger) {
  const int index = selectionIndex();
  if (selection_->areas.isEmpty())
    for (int place = 0; place < elements_.size(); ++place) {
      QList<QSizeF> order = shapes();
      order.move(index, place);
      selection_->areas << layout(order).frames[place];
    }
  for (int place = 0; place < elements_.size(); ++place) {
    if (!selection_->areas[place].contains(finger) || !gridDelegate->gridViewShouldMoveElementToIndex(*this, place))
      continue;
    if (place == index) return;
    elements_.move(index, place);
    return this->place(true);
  }
}

void QuilloraGridView::finishSelectionWithRecognizer(Gesture& gesture) {
  if (!selection_ || selection_->gesture != &gesture) return;
  loop().cancel(this, "selection");
  const Selection& held = *selection_;
  const int start = held.start, index = selectionIndex();
  const QPointF way = gesture.locationInView(this) + held.offset - held.element->center();
  if (held.kind == Manipulation::Move && !held.canUpdate && gesture.state() == Gesture::Ended &&
      std::hypot(way.x(), way.y()) < kSlack) {
    finishSelection();  // a slow tap is a tap, too
    return gridDelegate->gridViewDidSelectElementAtIndex(*this, index);
  }
  const bool copied = held.kind == Manipulation::Copy;
  if (!copied && !gridDelegate->gridViewSelectionShouldFinish(*this, index)) return;
  finishSelection();
  if (copied) return gridDelegate->gridViewDidCopyElementAtIndex(*this, index + 1, index);
  if (index != start) gridDelegate->gridViewDidMoveElementAtIndex(*this, start, index);
}

void QuilloraGridView::finishSelection() {
  if (!selection_) return;
  loop().cancel(this, "selection");
  auto element = std::exchange(selection_, std::nullopt)->element;
  animate({}, [&] {
    element->setTransform({});
    element->setAlpha(1);
  });
  place(true);
  gridDelegate->gridViewSelectionDidFinish(*this);
}

// --- Two fingers -------------------------------------------------------------------------------------------------

void QuilloraGridView::pinch(Gesture& gesture) {
  auto& pinch = static_cast<Pinch&>(gesture);
  if (gesture.state() == Gesture::Began) {
    if (hold(gesture, Manipulation::Pinch)) selection_->canSelect = pinch.scale() > 1;
    return;
  }
  if (!selection_ || selection_->gesture != &gesture) return;
  auto element = selection_->element;
  if (gesture.state() == Gesture::Changed) {
    if (gesture.numberOfTouches() != 2) return;
    const double scale = pinch.scale();
    element->setTransform(element->transform() * QTransform::fromScale(scale, scale));
    element->setCenter(gesture.locationInView(this) + selection_->offset);
    const double size = std::hypot(element->transform().m11(), element->transform().m12());
    if (size > 1 && scale > 1) selection_->canSelect = true;
    if (size < 1 || scale < 1) selection_->canSelect = false;
    return pinch.setScale(1);
  }
  const bool opens = selection_->canSelect && gesture.state() == Gesture::Ended;
  selection_.reset();
  if (opens) return gridDelegate->gridViewDidSelectElementAtIndex(*this, indexOfElement(element.get()));
  animate({}, [&] { element->setTransform({}); });
  place(true);
}

void QuilloraGridView::rotate(Gesture& gesture) {
  auto& rotation = static_cast<Rotation&>(gesture);
  if (gesture.state() == Gesture::Began) {
    if (selection_ && selection_->kind == Manipulation::Pinch && loop().now() - selection_->date < kTakesOver) {
      selection_->element->setTransform({});
      selection_.reset();
    }
    if (!hold(gesture, Manipulation::Rotate)) return;
    startSelection();
    selection_->canUpdate = true;
    return;
  }
  if (!selection_ || selection_->gesture != &gesture) return;
  auto element = selection_->element;
  if (gesture.state() == Gesture::Changed) {
    element->setTransform(element->transform() * QTransform().rotateRadians(rotation.rotation()));
    return rotation.setRotation(0);
  }
  const double angle = std::atan2(element->transform().m12(), element->transform().m11());
  const int quarters = int(std::round(angle / (M_PI / 2))) % 4, index = selectionIndex();
  loop().cancel(this, "selection");
  if (!gridDelegate->gridViewSelectionShouldFinish(*this, index)) return;
  if (quarters) element->turn(quarters);
  finishSelection();
  if (quarters) gridDelegate->gridViewDidRotateElementAtIndex(*this, index, element->entry.drawing.orientation);
}
