#include "ui/gallery/grid_view.h"

#include <QFile>
#include <QImageReader>
#include <cmath>

#include "services/app.h"

using Delegated = QuilloraGridViewDelegate;

namespace {
constexpr double kLifted = 1.2, kDown = 5;

// Turns and scales a thumbnail on a worker, so that the main thread only has to show it.
QImage readThumbnail(const DrawingEntry& drawing) {
  QImage picture = drawing.block ? drawing.block() : QImage(drawing.path);
  const double degrees[] = {0, 180, 90, -90};
  if (drawing.orientation >= 1 && drawing.orientation <= 3)
    picture = picture.transformed(QTransform().rotate(degrees[drawing.orientation]));
  return picture.convertToFormat(QImage::Format_ARGB32_Premultiplied);
}

bool isQuarterTurned(int orientation) { return orientation >= 2; }

// Orientations as quarter turns clockwise, and back.
int turnsOf(int orientation) { return orientation == 1 ? 2 : orientation == 2 ? 1 : orientation == 3 ? 3 : 0; }
int orientationOf(int turns) { return QList<int>{0, 2, 1, 3}[((turns % 4) + 4) % 4]; }
}  // namespace

QuilloraGridImageView::QuilloraGridImageView(GridEntry given) : entry(std::move(given)) {
  setBackgroundColor(Qt::white);
  setCornerRadius(12);
  setShadow({QColor(0, 0, 0, 26), 6, {0, 3}});
  picture_ = make<ImageView>();
  picture_->setContentMode(Fill::AspectFill);
  picture_->setCornerRadius(12);
  picture_->setClipsToBounds(true);
  picture_->setUserInteractionEnabled(false);
  addSubview(picture_);
  if (!entry.image.isNull()) setImage(entry.image);
}

QSizeF QuilloraGridImageView::shape() const {
  QSizeF size = entry.image.isNull() ? entry.drawing.size : entry.image.size();
  if (entry.image.isNull() && isQuarterTurned(entry.drawing.orientation)) size.transpose();
  return restrainSize(size);
}

void QuilloraGridImageView::setImage(const Image& image) { picture_->setImage(image); }

void QuilloraGridImageView::setChecked(bool checked) {
  if (checked && !check_) {
    check_ = make<ImageView>(imageNamed("selected.checkmark.red.disk"));
    check_->setUserInteractionEnabled(false);
    addSubview(check_);
    setNeedsLayout();
  }
  if (check_) check_->setHidden(!checked);
}

void QuilloraGridImageView::layoutSubviews() {
  picture_->setFrame(bounds());
  const QPointF end = bounds().bottomRight();
  if (check_) check_->setCenter(end - QPointF(26, 26));
  if (corner) corner->setCenter(end - QPointF(27, 27));
}

// --- The sheet ---------------------------------------------------------------------------------------------------

QuilloraGridView::QuilloraGridView(QRectF frame, const GridParameters& parameters)
    : ScrollView(frame), parameters_(parameters) {
  delegate = this;
  auto add = [this](auto recogniser, const char* name, auto handler) {
    recogniser->delegate = this;
    recogniser->on(this, name, [this, handler](Gesture& gesture) { (this->*handler)(gesture); });
    addGestureRecognizer(recogniser);
    return recogniser;
  };
  using Grid = QuilloraGridView;
  tap_ = add(make<Tap>(), "tap", &Grid::tapped);
  downPress_ = add(make<LongPress>(), "down", &Grid::pressed);
  downPress_->minimumPressDuration = 0;
  downPress_->cancelsTouchesInView = false;
  press_ = add(make<LongPress>(), "move", &Grid::pressed);
  press_->minimumPressDuration = 0.1;
  copyPress_ = add(make<LongPress>(), "copy press", &Grid::pressed);
  copyPress_->minimumPressDuration = 0.2;
  copyPress_->numberOfTouchesRequired = 2;
  copyPan_ = add(make<Pan>(), "copy", &Grid::pressed);
  copyPan_->minimumNumberOfTouches = 2;
  pinch_ = add(make<Pinch>(), "pinch", &Grid::pinched);
  rotation_ = add(make<Rotation>(), "turn", &Grid::turned);
}

QuilloraGridView::~QuilloraGridView() = default;

int QuilloraGridView::indexOfElement(const View* view) const {
  for (int i = 0; i < elements_.size(); ++i)
    if (elements_[i].get() == view) return i;
  return -1;
}

int QuilloraGridView::indexOfPath(const QString& path) const {
  for (int i = 0; i < elements_.size(); ++i)
    if (elements_[i]->entry.path == path) return i;
  return -1;
}

void QuilloraGridView::setEntries(const QList<GridEntry>& entries) {
  for (auto& element : elements_) element->removeFromSuperview();
  elements_.clear();
  for (const GridEntry& entry : entries) {
    elements_ << make<QuilloraGridImageView>(entry);
    addSubview(elements_.last());
  }
  place(false);
}

void QuilloraGridView::updateEntries(const QList<GridEntry>& entries) {
  if (held_) return;
  auto old = std::exchange(elements_, {});
  for (const GridEntry& entry : entries) {
    auto known = std::find_if(old.begin(), old.end(), [&](auto& e) { return e->entry.path == entry.path; });
    if (known == old.end()) {
      elements_ << make<QuilloraGridImageView>(entry);
      addSubview(elements_.last());
      continue;
    }
    auto element = *known;
    old.erase(known);
    if (!element->isTile()) {
      const Image shown = element->entry.image;
      element->entry = entry;
      element->entry.image = shown;  // what came from the canvas stays until it scrolls away
      if (shown.isNull() && element->hasImage()) load(*element);  // it may have been drawn on
    }
    elements_ << element;
  }
  for (auto& gone : old) gone->removeFromSuperview();
  place(true);
}

void QuilloraGridView::setParameters(const GridParameters& parameters) {
  if (parameters == parameters_) return;
  parameters_ = parameters;
  place(false);
}

void QuilloraGridView::layoutSubviews() {
  if (!held_ && laidOutFor_ != bounds().size()) place(false);
}

void QuilloraGridView::place(bool animated) {
  laidOutFor_ = bounds().size();
  QList<QSizeF> shapes;
  for (auto& element : elements_) shapes << element->shape();
  const GridLayout layout = layoutInLanes(shapes, parameters_, laidOutFor_);
  auto move = [&] {
    for (int i = 0; i < elements_.size(); ++i) elements_[i]->setFrame(layout.frames[i]);
  };
  if (animated) {
    for (int i = 0; i < elements_.size(); ++i)  // new ones appear where they belong
      if (elements_[i]->bounds().isEmpty()) elements_[i]->setFrame(layout.frames[i]);
    animate({}, move);
  } else {
    move();
  }
  setContentSize(layout.content);
  updateViews();
}

void QuilloraGridView::updateViews() {
  const QRectF screen = bounds(), near = screen.adjusted(-width(), 0, width(), 0);
  QList<QuilloraGridImageView*> wanted;
  for (auto& element : elements_) {
    if (!element->entry.image.isNull()) continue;
    const QRectF frame = element->frame();
    if (!frame.intersects(near)) {
      if (element->hasImage() || element->waiting_) {
        ++element->request_;
        element->waiting_ = false;
        element->setImage({});
      }
    } else if (!element->hasImage() && !element->waiting_) {
      frame.intersects(screen) ? wanted.prepend(element.get()) : wanted.append(element.get());
    }
  }
  for (auto* element : wanted) load(*element);
}

void QuilloraGridView::load(QuilloraGridImageView& element) {
  if (element.isTile()) return;
  element.waiting_ = true;
  auto picture = std::make_shared<QImage>();
  loop().work(
      Priority::Normal, [picture, drawing = element.entry.drawing] { *picture = readThumbnail(drawing); },
      [picture, request = ++element.request_, weak = Weak<QuilloraGridImageView>(&element)] {
        if (!weak || weak->request_ != request) return;
        weak->waiting_ = false;
        if (!picture->isNull()) weak->setImage(Image(*picture, 2));
      });
}

QList<Ref<QuilloraGridImageView>> QuilloraGridView::visibleElements() const {
  QList<Ref<QuilloraGridImageView>> visible;
  for (auto& element : elements_)
    if (element->frame().adjusted(-12, -9, 12, 15).intersects(bounds())) visible << element;  // with its shadow
  return visible;
}

// --- Coming and going --------------------------------------------------------------------------------------------

void QuilloraGridView::spreadFrom(QPointF centre, double scale, double seconds) {
  for (auto& element : visibleElements()) {
    const QPointF own = element->center();
    {
      NoAnimation none;
      element->setCenter(centre);
      element->setTransform(QTransform::fromScale(scale, scale));
    }
    animate({.seconds = seconds}, [&] {
      element->setCenter(own);
      element->setTransform({});
    });
  }
}

std::unique_ptr<Scrub> QuilloraGridView::scrubbedSpread(QPointF centre, double scale) {
  const auto visible = visibleElements();
  QList<QPointF> own;
  for (auto& element : visible) {
    own << element->center();
    element->setCenter(centre);
    element->setTransform(QTransform::fromScale(scale, scale));
  }
  return std::make_unique<Scrub>(0.25, [&] {
    for (int i = 0; i < visible.size(); ++i) {
      visible[i]->setCenter(own[i]);
      visible[i]->setTransform({});
    }
  });
}

std::unique_ptr<Scrub> QuilloraGridView::scrubbedGathering(QPointF centre, double scale) {
  return std::make_unique<Scrub>(0.25, [&] {
    for (auto& element : visibleElements()) {
      element->setCenter(centre);
      element->setTransform(QTransform::fromScale(scale, scale));
    }
  });
}

void QuilloraGridView::animateElementFrom(int index, QRectF from, double seconds) {
  auto* element = elementAtIndex(index);
  if (!element) return;
  bringSubviewToFront(element);
  const QRectF own = element->frame();
  {
    NoAnimation none;
    element->setFrame(from);
  }
  animate({.seconds = seconds, .curve = Curve::EaseOut}, [&] { element->setFrame(own); });
}

// --- Fingers -----------------------------------------------------------------------------------------------------

QuilloraGridImageView* QuilloraGridView::elementUnder(const View* view) const {
  for (; view && view != this; view = view->superview())
    if (auto* element = dynamic_cast<const QuilloraGridImageView*>(view))
      return const_cast<QuilloraGridImageView*>(element);
  return nullptr;
}

bool QuilloraGridView::gestureRecognizerShouldReceiveTouch(Gesture& gesture, Touch& touch) {
  const int index = indexOfElement(elementUnder(touch.view()));
  if (index < 0) return false;
  const auto kind = &gesture == tap_.get()         ? Delegated::Select
                    : &gesture == downPress_.get() ? Delegated::Select
                    : &gesture == press_.get()     ? Delegated::Move
                    : &gesture == pinch_.get()     ? Delegated::Enlarge
                    : &gesture == rotation_.get()  ? Delegated::Turn
                                                   : Delegated::Copy;
  return gridDelegate->gridViewShouldManipulate(*this, index, kind);
}

bool QuilloraGridView::gestureRecognizerShouldRecognizeSimultaneously(Gesture& a, Gesture& b) {
  auto is = [&](auto& x, auto& y) { return (&a == x.get() && &b == y.get()) || (&a == y.get() && &b == x.get()); };
  return &a == downPress_.get() || &b == downPress_.get() || is(pinch_, rotation_);
}

void QuilloraGridView::tapped(Gesture& gesture) {
  if (held_) return;
  const QPointF at = gesture.locationInView(this);
  for (int i = int(elements_.size()) - 1; i >= 0; --i)
    if (elements_[i]->frame().contains(at)) return gridDelegate->gridViewDidSelectElementAtIndex(*this, i);
}

void QuilloraGridView::pressed(Gesture& gesture) {
  if (&gesture != downPress_.get()) return held(gesture, &gesture == press_.get() ? Delegated::Move : Delegated::Copy);
  // The pressed state: the drawing gives way a little.
  static const QTransform down = QTransform::fromTranslate(0, kDown);
  for (auto& element : elements_) {
    const bool under = gesture.state() == Gesture::Began && element->frame().contains(gesture.locationInView(this));
    if (under || (gesture.state() != Gesture::Changed && element->transform() == down))
      animate({.seconds = 0.1, .touches = true}, [&] { element->setTransform(under ? down : QTransform()); });
  }
}

bool QuilloraGridView::hold(Gesture& gesture, Delegated::Manipulation kind) {
  if (held_) return false;
  const QPointF at = gesture.locationInView(this);
  for (auto& element : elements_) {
    if (!element->frame().contains(at)) continue;
    bringSubviewToFront(element.get());
    held_ = Held{&gesture, element, kind, element->center() - at, false, false, loop().now()};
    return true;
  }
  return false;
}

int QuilloraGridView::selectionIndex() const { return held_ ? indexOfElement(held_->element.get()) : -1; }

void QuilloraGridView::held(Gesture& gesture, Delegated::Manipulation kind) {
  if (gesture.state() == Gesture::Ended || gesture.state() == Gesture::Cancelled) return letGo(gesture);
  if (gesture.state() != Gesture::Began || !hold(gesture, kind)) return;
  const int index = selectionIndex();
  if (kind == Delegated::Copy) {
    gridDelegate->gridViewWillCopyElementAtIndex(*this, index);
    auto copy = make<QuilloraGridImageView>(held_->element->entry);  // stays where the original is
    copy->setImage(held_->element->picture_->image());
    copy->setFrame(held_->element->frame());
    insertSubviewBelowSubview(copy, held_->element.get());
    elements_.insert(index, copy);
  }
  gridDelegate->gridViewSelectionDidStart(*this, index);
  auto element = held_->element;
  animate(
      {.seconds = 0.125, .touches = true}, [&] { element->setTransform(QTransform::fromScale(0.95, 0.95)); },
      [this, element] {
        if (!held_ || held_->element != element) return;
        animate(
            {.seconds = 0.125, .touches = true},
            [&] { element->setTransform(QTransform::fromScale(kLifted, kLifted)); },
            [this, element] {
              if (held_ && held_->element == element) held_->follows = true;
            });
      });
  loop().every(1 / 60.0, this, "follow", [this] { follow(); });
}

void QuilloraGridView::follow() {
  if (!held_ || !held_->gesture || !held_->follows) return;
  if (held_->kind == Delegated::Copy && held_->gesture->numberOfTouches() < 2) return;
  scrollAtEdge(held_->gesture->locationInView(superview()) - frame().topLeft());
  held_->element->setCenter(held_->gesture->locationInView(this) + held_->offset);
  gridDelegate->gridViewElementPositionDidChange(*this, *held_->element, held_->gesture->locationInView(nullptr));
}

// Faster the nearer the finger is to the edge: 1000 points a second at 5 % of the width, 200 at 16 %.
void QuilloraGridView::scrollAtEdge(QPointF finger) {
  const double left = finger.x() / width(), right = 1 - left, near = std::min(left, right);
  if (near >= 0.16) return;
  const double slow = std::clamp((near - 0.05) / 0.11, 0.0, 1.0);
  const double step = ((1 - slow) * 1000 + slow * 200) / 60;
  setContentOffset(clamped(contentOffset() + QPointF(left < right ? -step : step, 0)));
}

void QuilloraGridView::letGo(Gesture& gesture) {
  if (!held_ || held_->gesture != &gesture) return;
  loop().cancel(this, "follow");
  const int index = selectionIndex();
  if (held_->kind == Delegated::Copy) {
    finishSelection();
    return gridDelegate->gridViewDidCopyElementAtIndex(*this, index - 1, index);
  }
  if (gridDelegate->gridViewSelectionShouldFinish(*this, index)) finishSelection();
}

void QuilloraGridView::finishSelection() {
  if (!held_) return;
  loop().cancel(this, "follow");
  auto element = std::exchange(held_, std::nullopt)->element;
  animate({}, [&] {
    element->setTransform({});
    element->setAlpha(1);
  });
  place(true);
  gridDelegate->gridViewSelectionDidFinish(*this);
}

void QuilloraGridView::pinched(Gesture& gesture) {
  auto& pinch = static_cast<Pinch&>(gesture);
  if (gesture.state() == Gesture::Began) {
    if (hold(gesture, Delegated::Enlarge)) held_->opens = pinch.scale() > 1;
    return;
  }
  if (!held_ || held_->gesture != &gesture) return;
  auto element = held_->element;
  if (gesture.state() == Gesture::Changed && gesture.numberOfTouches() == 2) {
    const double scale = pinch.scale();
    element->setTransform(element->transform() * QTransform::fromScale(scale, scale));
    element->setCenter(gesture.locationInView(this) + held_->offset);
    const double size = std::hypot(element->transform().m11(), element->transform().m12());
    if (size > 1 && scale > 1) held_->opens = true;
    if (size < 1 || scale < 1) held_->opens = false;
    pinch.setScale(1);
  } else if (gesture.state() != Gesture::Changed) {
    const bool opens = held_->opens && gesture.state() == Gesture::Ended;
    held_.reset();
    if (opens) return gridDelegate->gridViewDidSelectElementAtIndex(*this, indexOfElement(element.get()));
    animate({}, [&] { element->setTransform({}); });
    place(true);
  }
}

void QuilloraGridView::turned(Gesture& gesture) {
  auto& rotation = static_cast<Rotation&>(gesture);
  if (gesture.state() == Gesture::Began) {
    // A turn that begins together with a pinch is a turn.
    if (held_ && held_->kind == Delegated::Enlarge && loop().now() - held_->started < 0.1) {
      held_->element->setTransform({});
      held_.reset();
    }
    if (hold(gesture, Delegated::Turn)) gridDelegate->gridViewSelectionDidStart(*this, selectionIndex());
    return;
  }
  if (!held_ || held_->gesture != &gesture) return;
  auto element = held_->element;
  if (gesture.state() == Gesture::Changed) {
    element->setTransform(element->transform() * QTransform().rotateRadians(rotation.rotation()));
    return rotation.setRotation(0);
  }
  const double angle = std::atan2(element->transform().m12(), element->transform().m11());
  const int turns = int(std::round(angle / (M_PI / 2)));
  const int index = selectionIndex();
  if (turns % 4 != 0) {
    // The picture takes the turn, the view stands upright again.
    const int orientation = orientationOf(turnsOf(element->entry.drawing.orientation) + turns);
    const Image before = element->picture_->image();
    element->entry.drawing.orientation = orientation;
    element->entry.image = {};
    const QImage after = before.pixels.transformed(QTransform().rotate(90 * turns));
    element->setTransform(QTransform().rotateRadians(angle - turns * M_PI / 2));
    element->setImage(Image(after, before.scale));
    finishSelection();
    return gridDelegate->gridViewDidRotateElementAtIndex(*this, index, orientation);
  }
  finishSelection();
}
