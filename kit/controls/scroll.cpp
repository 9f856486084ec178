#include "kit/controls/scroll.h"

#include <cmath>

#include "kit/animate.h"
#include "kit/controls/control.h"
#include "services/app.h"
#include "services/logical_screen.h"

namespace {

constexpr double kFrameTime = 1. / 60;
// A glide nears its target by the same share in equal times. These are the seconds in which e-fold of the way is done;
// the way itself follows from the speed at which the finger left.
constexpr double kSlowGlide = 0.5, kFastGlide = 0.1, kPageGlide = 0.12;
constexpr double kAtRest = 0.5;         // points from the target
constexpr double kNearRest = 10;        // a finger then means what it touches, not the movement
constexpr double kRested = 2;           // points a second, at most: they only tell a direction
constexpr double kFlick = 200;          // points a second that turn a page
constexpr double kScrollSeconds = 0.3;  // of an animated change

constexpr double kBarWidth = 3, kBarGap = 2, kBarEnds = 6, kShortestBar = 24;  // of the indicators

// Start and length of a bar in a window of `size` that has come `done` of the `way` through its content.
std::pair<double, double> barAlong(double size, double done, double way) {
  const double track = size - 2 * kBarEnds;
  const double length = std::round(std::max(kShortestBar, track * size / (size + way)));
  return {kBarEnds + (track - length) * std::clamp(done / way, 0., 1.), length};
}

}  // namespace

// Decides which touches scroll, and keeps the content in sight when the window grows.
struct ScrollView::Gate : Object, GestureDelegate {
  explicit Gate(ScrollView& scroll) : scroll(scroll) {
    logicalScreen().changed.connect(this, "size", [this] {  // whoever fills the view lays out its content first
      loop().after(0, this, "size", [this] { screenDidChange(); });
    });
  }
  ScrollView& scroll;
  bool within = true;  // the offset, when it was set

  void screenDidChange() {
    if (within && !scroll.gliding_ && !scroll.dragging_) scroll.moveTo(scroll.clamped(scroll.contentOffset()));
  }

  bool gestureRecognizerShouldReceiveTouch(Gesture&, Touch& touch) override {
    if (!scroll.scrollEnabled_) return false;
    for (View* view = touch.view(); view && view != &scroll; view = view->superview())
      if (dynamic_cast<Control*>(view) && !scroll.touchesShouldCancelInContentView(view)) return false;
    return true;
  }

  // A movement along an axis that has nothing to scroll belongs to somebody else.
  bool gestureRecognizerShouldBegin(Gesture&) override {
    const QPointF way = scroll.pan_->translationInView(&scroll);
    const QPointF first = scroll.clamped({-1e9, -1e9}), last = scroll.clamped({1e9, 1e9});
    return std::abs(way.x()) > std::abs(way.y()) ? last.x() > first.x() : last.y() > first.y();
  }
};

ScrollView::ScrollView(QRectF frame) : View(frame), pan_(make<Pan>()), gate_(make<Gate>(*this)) {
  setClipsToBounds(true);
  pan_->delegate = Delegate<GestureDelegate>(gate_.get());
  pan_->on(this, "scroll", [this](Gesture&) { onPan(); });
  addGestureRecognizer(pan_);
}

ScrollView::~ScrollView() = default;

QPointF ScrollView::clamped(QPointF offset) const {
  const double left = -contentInset_.left(), top = -contentInset_.top();
  const double right = std::max(left, contentSize_.width() + contentInset_.right() - width());
  const double bottom = std::max(top, contentSize_.height() + contentInset_.bottom() - height());
  return {std::clamp(offset.x(), left, right), std::clamp(offset.y(), top, bottom)};
}

QList<QRectF> ScrollView::indicators(QRectF shown) const {
  if (!showsIndicators || pagingEnabled || !scrollEnabled_) return {};
  const QPointF first = clamped({-1e9, -1e9}), way = clamped({1e9, 1e9}) - first, done = shown.topLeft() - first;
  QList<QRectF> bars;
  if (way.y() > kBarEnds) {
    const auto [start, length] = barAlong(shown.height(), done.y(), way.y());
    bars.append({shown.right() - kBarGap - kBarWidth, shown.top() + start, kBarWidth, length});
  }
  if (way.x() > kBarEnds) {
    const auto [start, length] = barAlong(shown.width(), done.x(), way.x());
    bars.append({shown.left() + start, shown.bottom() - kBarGap - kBarWidth, length, kBarWidth});
  }
  return bars;
}

void ScrollView::moveTo(QPointF offset) {
  gate_->within = clamped(offset) == offset;
  if (offset == contentOffset()) return;
  setBounds({offset, bounds().size()});
  setNeedsLayout();  // some make their content when it comes into view
  delegate->scrollViewDidScroll(*this);
}

bool ScrollView::wheelMoved(const Wheel& wheel) {
  const QPointF before = contentOffset(), after = clamped(before - wheel.delta);
  if (!scrollEnabled_ || after == before) return false;  // at its end, the one around it moves
  setContentOffset(after);
  return true;
}

void ScrollView::setContentOffset(QPointF offset, bool animated) {
  stopGlide();
  if (!animated) return moveTo(offset);
  Weak<ScrollView> self(this);
  animate(
      {.seconds = kScrollSeconds, .touches = true}, [&] { moveTo(offset); },
      [self] {
        if (self) self->delegate->scrollViewDidEndScrollingAnimation(*self);
      });
}

void ScrollView::scrollRectToVisible(QRectF rect, bool animated) {
  QPointF offset = contentOffset();
  auto reveal = [](double at, double size, double from, double to) {
    return to > at + size && from > at ? std::min(from, to - size) : from < at ? from : at;
  };
  offset.setX(reveal(offset.x(), width(), rect.left(), rect.right()));
  offset.setY(reveal(offset.y(), height(), rect.top(), rect.bottom()));
  setContentOffset(clamped(offset), animated);
}

void ScrollView::setContentSize(QSizeF size) {
  const bool wasWithin = clamped(contentOffset()) == contentOffset();
  if (std::exchange(contentSize_, size) != size) setNeedsDisplay();  // the indicators
  if (wasWithin && !gliding_) moveTo(clamped(contentOffset()));      // what it showed may be gone
}

void ScrollView::setContentInset(QMarginsF inset) {
  const bool atStart = contentOffset() == QPointF(-contentInset_.left(), -contentInset_.top());
  contentInset_ = inset;
  if (atStart) moveTo({-inset.left(), -inset.top()});
}

void ScrollView::setScrollEnabled(bool enabled) {
  scrollEnabled_ = enabled;
  pan_->setEnabled(enabled);
}

bool ScrollView::touchesShouldCancelInContentView(View* view) { return !dynamic_cast<Control*>(view); }

View* ScrollView::hitTest(QPointF point) {
  View* hit = View::hitTest(point);
  if (!hit || !gliding_) return hit;
  const QPointF left = glideTarget_ - contentOffset();
  const bool rests = std::hypot(left.x(), left.y()) < kNearRest;
  stopGlide();
  if (rests) moveTo(glideTarget_);
  delegate->scrollViewDidEndDecelerating(*this);
  return rests ? hit : this;
}

void ScrollView::onPan() {
  const Ref<Object> self = weak_from_this().lock();  // a delegate may let go of it
  switch (pan_->state()) {
    case Gesture::Began:
      stopGlide();
      dragging_ = true;
      dragStart_ = contentOffset();
      delegate->scrollViewWillBeginDragging(*this);
      break;
    case Gesture::Changed: {
      const QPointF translation = pan_->translationInView(this);
      const QPointF wanted = dragStart_ - translation, offset = clamped(wanted);
      // Beyond the end the finger takes hold anew, so that turning back moves the content at once.
      dragStart_ += offset - wanted;
      moveTo(offset);
      break;
    }
    case Gesture::Ended:
    case Gesture::Cancelled:
      endDragging();
      break;
    default:
      break;
  }
}

void ScrollView::endDragging() {
  if (!std::exchange(dragging_, false)) return;
  const QPointF velocity = -pan_->velocityInView(this);
  const bool rested = std::hypot(velocity.x(), velocity.y()) < kRested;
  QPointF target = clamped(contentOffset() + velocity * (rested ? 0 : fast ? kFastGlide : kSlowGlide));
  if (pagingEnabled) {
    auto page = [](double offset, double size, double speed) {
      if (size <= 0) return offset;
      const double place = offset / size;
      return size * (speed > kFlick ? std::ceil(place) : speed < -kFlick ? std::floor(place) : std::round(place));
    };
    const QPointF now = contentOffset();
    target = clamped({page(now.x(), width(), velocity.x()), page(now.y(), height(), velocity.y())});
  }
  delegate->scrollViewWillEndDragging(*this, velocity, target);
  const bool glides = target != contentOffset();
  if (glides) glideTo(clamped(target));
  delegate->scrollViewDidEndDragging(*this, glides);
}

void ScrollView::glideTo(QPointF target) {
  gliding_ = true;
  glideTarget_ = target;
  const double time = pagingEnabled ? kPageGlide : fast ? kFastGlide : kSlowGlide;
  const double start = loop().now();
  const QPointF way = target - contentOffset();
  loop().every(kFrameTime, this, "glide", [this, target, way, start, time] {
    const QPointF left = way * std::exp(-(loop().now() - start) / time);
    const bool arrived = std::hypot(left.x(), left.y()) < kAtRest;
    if (arrived) stopGlide();
    moveTo(arrived ? target : target - left);
    if (arrived) delegate->scrollViewDidEndDecelerating(*this);
  });
}

void ScrollView::stopGlide() {
  gliding_ = false;
  loop().cancel(this, "glide");
}
