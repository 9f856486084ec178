#include "ui/canvas/input/touch_machine.h"

#include <QLoggingCategory>
#include <cmath>

#include "engine/engine.h"
#include "services/app.h"
#include "ui/canvas/stylus/kit_input.h"

namespace {

// Silent unless asked for: QT_LOGGING_RULES="quillora.touches.debug=true"
Q_LOGGING_CATEGORY(log, "quillora.touches", QtInfoMsg)

constexpr double kLongPress = 0.5;                       // seconds
constexpr double kLandingTime = 0.1, kLandingWay = 10;   // seconds, points
constexpr double kGrip = 15;                             // points from the screen's side where a hand may hold it
constexpr double kPenTremble = 2, kStickerTremble = 10;  // points a touch may move and still be a tap

bool isFinger(const Ref<Touch>& touch) { return touch->kind() == TouchKind::Finger && !isTouchFromStylus(touch); }

bool isAtSide(const Touch& touch) {
  const QRectF inner = QRectF({}, app().device.screen).adjusted(kGrip, kGrip, -kGrip, -kGrip);
  return !inner.contains(touch.startLocationInView(nullptr));
}

}  // namespace

TouchMachine::TouchMachine(QuilloraView& view)
    : view_(view), sampler_(view), strokes_(view, sampler_), pinching_(view), loupe_(view) {}

// --- New touches ----------------------------------------------------------------------------------------------------

void TouchMachine::began(const Touches& touches, const TouchEvent& event) {
  if (jotDrawing_) return;
  for (auto& touch : touches) {
    if (isHand(touch)) {
      if (isTouchRejected(touch)) rejected_.append(touch);
    } else if (view_.quilloraDelegate->viewShouldReceiveTouch(view_, *touch, event)) {
      admit(touch);
    }
  }
}

void TouchMachine::testTouches(const Touches& touches, const TouchEvent& event) {
  for (auto& touch : touches)
    if (!isTouchRejected(touch) && rejected_.removeOne(touch)) began({touch}, event);
}

// Beside a pen that is down every other touch is the hand that holds it. Between strokes its size tells.
bool TouchMachine::isHand(const Ref<Touch>& touch) const {
  return (!tracked_.isEmpty() && isTouchFromStylus(tracked_.first())) || isRestingHand(touch);
}

void TouchMachine::admit(const Ref<Touch>& touch) {
  if (isTouchFromStylus(touch) && !tracked_.isEmpty()) {
    setHandAside();
    return startProcessing(touch);
  }

  if (isHoldingScreen() && touch->timestamp() - landed_ > kLandingTime) setHandAside();
  switch (state_) {
    case QuilloraView::Idle:
      loop().after(touch->isHeld() ? 0 : kLongPress, &view_, "startLongPressing", [this] { fingerHasRested(); });
      startProcessing(touch);
      break;
    case QuilloraView::Processing:
      if (tracked_.size() == 1) secondFinger(touch);
      break;
    case QuilloraView::Drawing:
      if (tracked_.size() != 1) break;
      if (Engine_HasSticker()) {
        tracked_.append(touch);
        strokes_.secondFingerOnSticker(*touch);
      } else if (isLandingWith(*touch)) {
        discardStroke();
        secondFinger(touch);
      }
      break;
    case QuilloraView::LongPress:
      if (!loupe_.canAcceptTouchForColorPicker()) break;
      tracked_.append(touch);
      loupe_.updateLongPressingWithTouch(sampler_.touchFromUITouch(touch));
      break;
    case QuilloraView::Pinch:
      if (tracked_.size() > 2) break;
      tracked_.append(touch);
      pinching_.fingerJoined(tracked_);
      break;
  }
}

// A thumb that holds the screen lies at its side, and stays there.
bool TouchMachine::isHoldingScreen() {
  return tracked_.size() == 1 && isFinger(tracked_.first()) && isAtSide(*tracked_.first()) && !Engine_HasSticker() &&
         rest_.isResting(loop().now());
}

// Two fingers never land at once, and the first one trembles meanwhile: that is no stroke yet. Neither is a thumb that
// rests while the other finger makes up its mind.
bool TouchMachine::isLandingWith(const Touch& second) {
  const Touch& first = *tracked_.first();
  if (isFinger(tracked_.first()) && rest_.isResting(second.timestamp())) return true;
  const QPointF way = first.locationInView(&view_) - first.startLocationInView(&view_);
  return second.timestamp() - landed_ < kLandingTime && std::hypot(way.x(), way.y()) < kLandingWay;
}

void TouchMachine::secondFinger(const Ref<Touch>& touch) {
  auto onSticker = [&](const Ref<Touch>& finger) {
    const QPointF p = sampler_.pointOf(*finger);
    return Engine_HitTestSticker(float(p.x()), float(p.y()));
  };
  // The mouse's two fingers stand far apart; it means what its pointer is on, between them.
  const QPointF between = (sampler_.pointOf(*tracked_.first()) + sampler_.pointOf(*touch)) / 2;
  const bool pointedAt =
      touch->kind() == TouchKind::Mouse && Engine_HitTestSticker(float(between.x()), float(between.y()));
  if (Engine_HasSticker() && (onSticker(tracked_.first()) || onSticker(touch) || pointedAt)) {
    // Both move the sticker; the one that lies on it leads.
    tracked_.insert(onSticker(tracked_.first()) ? 1 : 0, touch);
    return;
  }
  tracked_.append(touch);
  waiting_.clear();
  loop().cancel(&view_, "startLongPressing");
  state_ = QuilloraView::Pinch;
  pinching_.setupPinching(tracked_);
}

void TouchMachine::startProcessing(const Ref<Touch>& touch) {
  tracked_ = {touch};
  landed_ = touch->timestamp();
  rest_.land(touch->locationInView(&view_), landed_);
  state_ = QuilloraView::Processing;
  QuilloraTouch first = sampler_.touchFromUITouch(touch);
  first.state = QuilloraTouch::Began;  // also when it is admitted on its way
  updateProcessingWithTouch(first);
}

void TouchMachine::setHandAside() {
  loop().cancel(&view_, "startLongPressing");
  if (state_ == QuilloraView::Drawing) strokes_.discard();
  if (state_ == QuilloraView::LongPress) loupe_.cancel();
  if (state_ == QuilloraView::Pinch) pinching_.cancel();
  waiting_.clear();
  sampler_.initStylus();
  for (auto& touch : std::exchange(tracked_, {}))
    if (isTouchRejected(touch)) rejected_.append(touch);
  state_ = QuilloraView::Idle;
}

void TouchMachine::discardStroke() {
  strokes_.discard();
  view_.quilloraDelegate->viewDidFinishStroke(view_);
}

void TouchMachine::fingerHasRested() {
  if (isHoldingScreen()) {
    setHandAside();
    return view_.quilloraDelegate->viewDidFinishStroke(view_);
  }
  if (!view_.quilloraDelegate->viewShouldRecognizeLongPressGesture(view_)) return;
  if (state_ == QuilloraView::Drawing) {
    if (!isFinger(tracked_.first()) || !rest_.isResting(loop().now())) return;
    discardStroke();
    state_ = QuilloraView::Processing;
    waiting_ = {sampler_.touchFromUITouch(tracked_.first())};
  }
  startColorPicker();
}

void TouchMachine::startColorPicker() {
  loop().cancel(&view_, "startLongPressing");
  if (state_ == QuilloraView::LongPress && !isTouched()) return cancelColorPicker();
  if (state_ != QuilloraView::Idle && state_ != QuilloraView::Processing) return;
  QuilloraTouch sample;
  sample.point = {double(view_.drawableWidth() / 2), double(view_.drawableHeight() / 2)};
  if (!waiting_.isEmpty()) sample = waiting_.last();
  waiting_.clear();
  state_ = QuilloraView::LongPress;
  loupe_.begin(sample, [this] { cancelColorPicker(); });
}

void TouchMachine::cancelColorPicker() {
  loupe_.cancel();
  if (!isTouched()) state_ = QuilloraView::Idle;  // else when the last finger lifts
}

// --- Touches that move, and end -------------------------------------------------------------------------------------

void TouchMachine::moved(const Touches& touches, const TouchEvent& event) {
  testTouches(touches, event);
  if (updateWithTouches(touches)) view_.setNeedsDisplay();
}

void TouchMachine::ended(const Touches& touches, const TouchEvent& event) {
  testTouches(touches, event);
  for (auto& touch : touches) rejected_.removeOne(touch);
  qCDebug(log, "%d lifted, %d tracked, state %d", int(touches.size()), int(tracked_.size()), state_);
  const bool changed = updateWithTouches(touches);
  removeTouches(touches);
  if (changed) view_.setNeedsDisplay();
}

Touches TouchMachine::touchesFromSet(const Touches& touches) const {
  Touches mine;
  std::ranges::copy_if(touches, std::back_inserter(mine), [&](auto& touch) { return tracked_.contains(touch); });
  return mine;
}

bool TouchMachine::updateWithTouches(const Touches& touches) {
  const Touches mine = touchesFromSet(touches);
  if (mine.isEmpty()) return false;
  if (state_ == QuilloraView::Pinch) {
    pinching_.updatePinching();
    return true;
  }
  bool changed = false;
  for (auto& touch : mine) {
    if (!tracked_.contains(touch)) break;  // spent on laying down a sticker
    const QuilloraTouch sample = sampler_.touchFromUITouch(touch);
    if (touch == tracked_.first()) rest_.move(touch->locationInView(&view_), touch->timestamp());
    if (state_ == QuilloraView::LongPress) {
      loupe_.updateLongPressingWithTouch(sample);
      continue;
    }
    if (state_ == QuilloraView::Processing)
      updateProcessingWithTouch(sample);
    else
      updateDrawingWithTouch(sample);
    if (sample.state != QuilloraTouch::Ended && state_ == QuilloraView::Processing) continue;
    view_.quilloraDelegate->viewDidDrawAtPoint(view_, touch->locationInView(&view_));
    changed = true;
  }
  return changed;
}

void TouchMachine::updateProcessingWithTouch(const QuilloraTouch& sample) {
  if (sample.state == QuilloraTouch::Ended) {
    waiting_.clear();
    if (tracked_.size() == 2)
      strokes_.liftedFromSticker(tracked_);
    else if (!strokes_.wishesUndo() && sample.touch->phase() != Phase::Cancelled)
      strokes_.tap(sample);
    return;
  }
  if (!waiting_.isEmpty()) {
    const auto& first = waiting_.first();
    const double tremble = first.stylus != QuilloraTouch::Finger ? kPenTremble
                           : Engine_HasSticker()                 ? kStickerTremble
                                                                 : 0;
    const QPointF way = sample.point - first.point;
    if (std::hypot(way.x(), way.y()) > tremble * view_.contentScaleFactor()) {
      state_ = QuilloraView::Drawing;
      return updateDrawingWithTouch(sample);
    }
  }
  waiting_.append(sample);
}

void TouchMachine::updateDrawingWithTouch(const QuilloraTouch& sample) {
  if (isTapOfFinger(sample)) {
    strokes_.discard();
    if (sample.touch->phase() != Phase::Cancelled) strokes_.tap(sample);
    return;
  }
  waiting_.append(sample);
  for (const auto& next : std::exchange(waiting_, {})) {
    if (strokes_.handle(next, tracked_)) continue;
    tracked_.clear();
    state_ = QuilloraView::Idle;
    view_.quilloraDelegate->viewDidFinishStroke(view_);
    return;
  }
}

bool TouchMachine::isTapOfFinger(const QuilloraTouch& sample) {
  return sample.state == QuilloraTouch::Ended && tracked_.size() == 1 && isFinger(sample.touch) &&
         !Engine_HasSticker() && rest_.isTap(sample.touch->timestamp());
}

void TouchMachine::removeTouches(const Touches& touches) {
  const auto before = tracked_.size();
  tracked_.removeIf([&](const Ref<Touch>& touch) { return touches.contains(touch); });
  if (tracked_.size() == before) return;
  loop().cancel(&view_, "lockZoom");
  if (!tracked_.isEmpty()) {
    if (state_ == QuilloraView::Pinch) pinching_.fingerLifted(tracked_);
    return;
  }
  loop().cancel(&view_, "startLongPressing");
  const bool takenAway = touches.last()->phase() == Phase::Cancelled;
  if (state_ == QuilloraView::Drawing) pinching_.enableUndoRedoGestures();
  switch (std::exchange(state_, QuilloraView::Idle)) {
    case QuilloraView::LongPress:
      if (takenAway)
        loupe_.cancel();
      else
        loupe_.quitLongPressing();
      break;
    case QuilloraView::Pinch:
      pinching_.quitPinching(takenAway);
      break;
    default:
      if (strokes_.takeUndoWish())
        pinching_.undo();
      else
        view_.quilloraDelegate->viewDidFinishStroke(view_);
  }
}

void TouchMachine::sheetDidMove(const QTransform& way) {
  for (QuilloraTouch& sample : waiting_) sample.point = way.map(sample.point);
  strokes_.sheetDidMove(way);
  pinching_.sheetDidMove(way);
}

// --- Stylus kits ----------------------------------------------------------------------------------------------------

void TouchMachine::registerWithStylusKits() {
  if (kits_) return;
  kits_ = make<KitInput>(view_, KitInput::Receivers{[this](auto& sample) { updateWithJotSample(sample); },
                                                    [this](double raw) { sampler_.setKitPressure(raw); }});
}

void TouchMachine::updateWithJotSample(const QuilloraTouch& sample) {
  if (sample.state == QuilloraTouch::Began) {
    if (!view_.isInitialized()) return;
    setHandAside();
    pinching_.enableUndoRedoGestures();
    jotDrawing_ = true;
    state_ = QuilloraView::Drawing;
  }
  if (!jotDrawing_) return;
  const bool goesOn = strokes_.handle(sample, {sample.touch});
  view_.quilloraDelegate->viewDidDrawAtPoint(view_, sample.point / view_.contentScaleFactor());
  view_.setNeedsDisplay();
  if (goesOn && sample.state != QuilloraTouch::Ended) return;
  jotDrawing_ = false;
  state_ = QuilloraView::Idle;
  view_.quilloraDelegate->viewDidFinishStroke(view_);
}
