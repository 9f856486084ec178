#include "kit/view.h"

#include <cmath>

#include "kit/animating.h"
#include "kit/controller.h"
#include "kit/input/gesture.h"
#include "kit/input/touching.h"
#include "kit/layout.h"
#include "kit/paint/painting.h"
#include "kit/window/window.h"
#include "services/app.h"

QRectF fitted(QSizeF size, QRectF into, Fill mode) {
  if (mode == Fill::Scale) return into;
  if (mode == Fill::AspectFit) size.scale(into.size(), Qt::KeepAspectRatio);
  if (mode == Fill::AspectFill) size.scale(into.size(), Qt::KeepAspectRatioByExpanding);
  QRectF place(QPointF(), size);
  place.moveCenter(into.center());
  if (mode == Fill::Left || mode == Fill::TopLeft) place.moveLeft(into.left());
  if (mode == Fill::Right) place.moveRight(into.right());
  if (mode == Fill::Top || mode == Fill::TopLeft) place.moveTop(into.top());
  if (mode == Fill::Bottom) place.moveBottom(into.bottom());
  return place;
}

View::View(QRectF frame) : center_(frame.center()), bounds_(QPointF(), frame.size()) {}

View::~View() {
  for (auto& view : subviews_) {
    view->superview_ = nullptr;
    view->setWindow(nullptr);
  }
}

QString View::tooltip() const { return tr(name_); }

// Geometry

void View::setCenter(QPointF center) {
  if (Animating::set(*this, &View::center_, &Moves::center, &View::setCenter, center)) changed(Moved);
}

void View::setAnchorPoint(QPointF unit) {
  if (anchorPoint_ == unit) return;
  anchorPoint_ = unit;
  changed(Moved);
}

void View::setBounds(QRectF bounds) {
  const QSizeF before = bounds_.size();
  if (!Animating::set(*this, &View::bounds_, &Moves::bounds, &View::setBounds, bounds)) return;
  if (before == bounds.size()) return changed(Moved | Below);  // scrolled
  kept_.drawn = {};
  changed(Moved | Drawn);
  resizeSubviews(before);
  setNeedsLayout();
}

void View::setTransform(const QTransform& transform) {
  if (Animating::set(*this, &View::transform_, &Moves::transform, &View::setTransform, transform)) changed(Moved);
}

QTransform View::toSuperview() const { return Look::of(*this).toSuperview(); }

QRectF View::frame() const { return toSuperview().mapRect(bounds_); }

QRectF View::frameWithoutTransform() const {
  return {center_ - QPointF(anchorPoint_.x() * width(), anchorPoint_.y() * height()), bounds_.size()};
}

void View::setFrame(QRectF frame) {
  QSizeF size = frame.size();
  if (!transform_.isIdentity()) size = transform_.inverted().mapRect(QRectF(QPointF(), size)).size();
  setBounds({bounds_.topLeft(), size});
  if (transform_.isIdentity())  // exact, so that equal frames stay equal
    setCenter(frame.topLeft() + QPointF(anchorPoint_.x() * size.width(), anchorPoint_.y() * size.height()));
  else
    setCenter(center_ + frame.topLeft() - this->frame().topLeft());
}

QTransform View::toTop() const {
  QTransform all;
  for (const View* view = this; view->superview_; view = view->superview_) all *= view->toSuperview();
  return all;
}

QPointF View::convertPointToView(QPointF point, const View* view) const {
  if (view == this) return point;
  point = toTop().map(point);
  return view ? view->toTop().inverted().map(point) : point;
}

QPointF View::convertPointFromView(QPointF point, const View* view) const {
  return view ? view->convertPointToView(point, this) : toTop().inverted().map(point);
}

QRectF View::convertRectToView(QRectF rect, const View* view) const {
  if (view == this) return rect;
  return (view ? toTop() * view->toTop().inverted() : toTop()).mapRect(rect);
}

QRectF View::convertRectFromView(QRectF rect, const View* view) const {
  return view ? view->convertRectToView(rect, this) : toTop().inverted().mapRect(rect);
}

// The tree

Window* View::window() const { return window_; }

void View::addSubview(Ref<View> view) { insertSubviewAtIndex(std::move(view), int(subviews_.size())); }

void View::insertSubviewAtIndex(Ref<View> view, int index) {
  if (!view || isDescendantOfView(view.get())) return;
  const Ref<Object> self = weak_from_this().lock();  // an appearing controller may take this view away
  if (view->superview_ == this) {
    subviews_.removeOne(view);
    subviews_.insert(std::clamp(index, 0, int(subviews_.size())), view);
    return view->changed(Moved);
  }
  view->removeFromSuperview();
  if (window_) Controller::tell(*view, &Controller::viewWillAppear);
  if (view->superview_) return;  // somebody was faster
  subviews_.insert(std::clamp(index, 0, int(subviews_.size())), view);
  view->superview_ = this;
  view->setWindow(window_);
  view->changed(Moved | Drawn);
  view->setNeedsLayout();
  setNeedsLayout();
  view->didMoveToSuperview();
  if (view->window_) Controller::tell(*view, &Controller::viewDidAppear);
}

void View::insertSubviewAboveSubview(Ref<View> view, const View* sibling) {
  if (!view || view.get() == sibling) return;
  if (view->superview_ == this) subviews_.removeOne(view), subviews_.append(view);
  int index = 0;
  while (index < subviews_.size() && subviews_[index].get() != sibling) ++index;
  insertSubviewAtIndex(std::move(view), index + 1);
}

void View::insertSubviewBelowSubview(Ref<View> view, const View* sibling) {
  if (!view || view.get() == sibling) return;
  if (view->superview_ == this) subviews_.removeOne(view), subviews_.append(view);
  int index = 0;
  while (index < subviews_.size() && subviews_[index].get() != sibling) ++index;
  insertSubviewAtIndex(std::move(view), index);
}

void View::bringSubviewToFront(View* view) {
  if (view && view->superview_ == this) insertSubviewAtIndex(view->self(), INT_MAX);
}

void View::sendSubviewToBack(View* view) {
  if (view && view->superview_ == this) insertSubviewAtIndex(view->self(), 0);
}

void View::removeFromSuperview() {
  if (!superview_) return;
  const Ref<View> self = this->self();
  const bool shown = window_;
  if (shown) Controller::tell(*this, &Controller::viewWillDisappear);
  if (!superview_) return;
  View* from = superview_;
  if (window_) window_->again_.append(kept_.placed);
  from->changed(Below);
  from->subviews_.removeOne(self);
  from->setNeedsLayout();
  superview_ = nullptr;
  setWindow(nullptr);
  didMoveToSuperview();
  if (shown) Controller::tell(*this, &Controller::viewDidDisappear);
}

void View::setWindow(Window* window) {
  if (window_ == window) return;
  Window* before = window_;
  window_ = window;
  if (!window) kept_ = {};  // pictures of views that nobody sees cost memory
  for (auto& view : QList(subviews_)) view->setWindow(window);
  if (before) before->touching().lost(*this);
  didMoveToWindow();
}

bool View::isDescendantOfView(const View* view) const {
  for (const View* each = this; each; each = each->superview_)
    if (each == view) return true;
  return false;
}

View* View::viewWithTag(qint64 tag) {
  if (tag_ == tag) return this;
  for (auto& view : subviews_)
    if (View* found = view->viewWithTag(tag)) return found;
  return nullptr;
}

// The look

void View::setAlpha(double alpha) {
  if (Animating::set(*this, &View::alpha_, &Moves::alpha, &View::setAlpha, std::clamp(alpha, 0., 1.))) changed(Moved);
}

void View::setHidden(bool hidden) {
  if (hidden_ == hidden) return;
  hidden_ = hidden;
  changed(Moved);
}

void View::setClipsToBounds(bool clips) {
  if (clipsToBounds_ == clips) return;
  clipsToBounds_ = clips;
  changed(Moved | Below);
}

void View::setContentMode(Fill mode) {
  if (contentMode_ == mode) return;
  contentMode_ = mode;
  setNeedsDisplay();
}

void View::setBackgroundColor(QColor color) {
  if (Animating::set(*this, &View::backgroundColor_, &Moves::background, &View::setBackgroundColor, color))
    changed(Drawn);
}

QColor View::tintColor() const {
  for (const View* view = this; view; view = view->superview_)
    if (view->tintColor_.isValid()) return view->tintColor_;
  return {0x1f, 0x1f, 0x1f};
}

void View::setTintColor(QColor color) {
  if (tintColor_ == color) return;
  tintColor_ = color;
  tintChanged();
}

void View::tintChanged() {
  setNeedsDisplay();
  for (auto& view : subviews_)
    if (!view->tintColor_.isValid()) view->tintChanged();
}

void View::setCornerRadius(double radius) {
  if (cornerRadius_ == radius) return;
  cornerRadius_ = radius;
  changed(Drawn);
}

void View::setMaskedCorners(int corners) {
  if (maskedCorners_ == corners) return;
  maskedCorners_ = corners;
  changed(Drawn);
}

void View::setBorderColor(QColor color) {
  if (borderColor_ == color) return;
  borderColor_ = color;
  changed(Drawn);
}

void View::setBorderWidth(double width) {
  if (borderWidth_ == width) return;
  borderWidth_ = width;
  changed(Drawn);
}

void View::setShadow(const Shadow& shadow) {
  if (Animating::set(*this, &View::shadow_, &Moves::shadow, &View::setShadow, shadow)) changed(Moved);
}

void View::setMask(const Image& mask, QRectF frame) {
  mask_ = mask;
  maskFrame_ = frame.isNull() ? QRectF(QPointF(), mask.size()) : frame;
  changed(Moved | Below);
}

void View::drawRect(QPainter&) { Painting::drewNothing(*this); }

void View::setNeedsDisplay() {
  kept_.drawn = {};
  changed(Drawn);
}

void View::setNeedsDisplayInRect(QRectF part) {
  kept_.drawn = {};
  changed(Drawn, part);
}

Image View::snapshotImage(double scale) {
  return Painting::picture(*this, scale > 0 ? scale : app().device.scale, bounds_).first;
}

// Every view above learns that something below it changed, so that one walk from the top finds it all.
void View::changed(int change, QRectF part) {
  if (change & Drawn) {
    const bool more = kept_.changes & Drawn, whole = part.isNull() || (more && kept_.part.isNull());
    kept_.part = whole ? QRectF() : more ? kept_.part | part : part;
  }
  kept_.changes |= change;
  for (View* view = superview_; view && !(view->kept_.changes & Below); view = view->superview_)
    view->kept_.changes |= Below;
  if (window_) window_->announce();
}

// Layout

void View::setNeedsLayout() {
  needsLayout_ = true;
  if (window_) window_->announce();
}

void View::layoutIfNeeded() {
  View* top = this;
  for (View* view = this; view; view = view->superview_)
    if (view->needsLayout_) top = view;
  top->layoutTree();
}

void View::layoutTree() {
  if (needsLayout_) {
    needsLayout_ = false;
    Rule::place(*this);
    layoutSubviews();
  }
  for (auto& view : QList(subviews_)) view->layoutTree();
}

QSizeF View::sizeThatFits(QSizeF) const { return bounds_.size(); }

// A change of size goes to the flexible parts of each subview, in proportion to their size.
void View::resizeSubviews(QSizeF before) {
  auto share = [](double change, double a, bool flexA, double b, bool flexB, double c, bool flexC) {
    const double sum = flexA * a + flexB * b + flexC * c;
    const int count = flexA + flexB + flexC;
    auto part = [&](double x, bool flexible) { return !flexible ? 0 : sum > 0 ? change * x / sum : change / count; };
    return std::pair(part(a, flexA), part(b, flexB));
  };
  for (auto& view : QList(subviews_)) {
    const int mask = view->autoresizingMask_;
    if (!mask) continue;
    const QRectF f = view->frame();
    auto [x, w] = share(width() - before.width(), f.left(), mask & FlexibleLeft, f.width(), mask & FlexibleWidth,
                        before.width() - f.right(), mask & FlexibleRight);
    auto [y, h] = share(height() - before.height(), f.top(), mask & FlexibleTop, f.height(), mask & FlexibleHeight,
                        before.height() - f.bottom(), mask & FlexibleBottom);
    view->setFrame({f.x() + x, f.y() + y, f.width() + w, f.height() + h});
  }
}

// Touches

bool View::pointInside(QPointF point) const {
  return point.x() >= bounds_.left() && point.x() < bounds_.right() && point.y() >= bounds_.top() &&
         point.y() < bounds_.bottom();
}

View* View::hitTest(QPointF point) {
  if (hidden_ || alpha_ < 0.01 || !userInteractionEnabled_ || !pointInside(point) || Animating::passesTouches(*this))
    return nullptr;
  const QList<Ref<View>> views = subviews_;
  for (auto view = views.rbegin(); view != views.rend(); ++view)
    if (View* hit = (*view)->hitTest((*view)->toSuperview().inverted().map(point))) return hit;
  return this;
}

void View::touchesBegan(const Touches& touches, const TouchEvent& event) {
  if (superview_) superview_->touchesBegan(touches, event);
}
void View::touchesMoved(const Touches& touches, const TouchEvent& event) {
  if (superview_) superview_->touchesMoved(touches, event);
}
void View::touchesEnded(const Touches& touches, const TouchEvent& event) {
  if (superview_) superview_->touchesEnded(touches, event);
}
void View::touchesCancelled(const Touches& touches, const TouchEvent& event) {
  if (superview_) superview_->touchesCancelled(touches, event);
}

void View::addGestureRecognizer(Ref<Gesture> gesture) {
  if (!gesture || gesture->view() == this) return;
  if (View* other = gesture->view()) other->removeGestureRecognizer(gesture.get());
  gesture->view_ = this;
  gestures_.append(std::move(gesture));
}

void View::removeGestureRecognizer(Gesture* gesture) {
  for (int i = 0; i < gestures_.size(); ++i)
    if (gestures_[i].get() == gesture) {
      const Ref<Gesture> removed = gestures_.takeAt(i);
      removed->stop();
      removed->view_ = nullptr;
      return;
    }
}
