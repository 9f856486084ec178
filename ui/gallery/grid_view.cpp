#include "ui/gallery/grid_view.h"

#include <QFileInfo>
#include <cmath>

#include "document/flatten.h"
#include "services/app.h"

using Delegated = QuilloraGridViewDelegate;

namespace {
constexpr double kLifted = 1.2, kDown = 5, kCorner = 12;
constexpr double kSlack = 10;  // points that a resting finger may stray

struct Thumbnail {
  QImage picture;
  QDateTime date;
};

// On a worker, turned already, so that the main thread only has to show it. No picture: it is still the known one.
Thumbnail readThumbnail(const DrawingEntry& drawing, const QDateTime& known) {
  Thumbnail read{{}, QDateTime::fromMSecsSinceEpoch(0)};
  if (drawing.block) {
    read.picture = drawing.block();
  } else if (const QFileInfo file(drawing.path); file.exists()) {
    read.date = file.lastModified();
    if (read.date != known) read.picture = QImage(drawing.path);
  }
  read.picture = turnImage(read.picture, drawing.orientation).convertToFormat(QImage::Format_ARGB32_Premultiplied);
  return read;
}

// Orientations as quarter turns clockwise, and back.
int turnsOf(int orientation) { return orientation == 1 ? 2 : orientation == 2 ? 1 : orientation == 3 ? 3 : 0; }
int orientationOf(int turns) { return QList<int>{0, 2, 1, 3}[((turns % 4) + 4) % 4]; }

double scaleOf(const QTransform& transform) { return std::hypot(transform.m11(), transform.m12()); }
}  // namespace

QuilloraGridImageView::QuilloraGridImageView(GridEntry given) : entry(std::move(given)) {
  picture_ = make<ImageView>();
  picture_->setContentMode(Fill::AspectFill);
  picture_->setClipsToBounds(true);
  picture_->setUserInteractionEnabled(false);
  addSubview(picture_);
  setRounded(true);
  setImage(entry.image);
}

QSizeF QuilloraGridImageView::shape() const {
  QSizeF size = entry.image.isNull() ? entry.drawing.size : entry.image.size();
  if (entry.image.isNull() && entry.drawing.orientation >= 2) size.transpose();
  return restrainSize(size);
}

QTransform QuilloraGridImageView::asOnCanvas(QSizeF canvas) const {
  const int orientation = entry.drawing.orientation;
  QSizeF picture = image().isNull() ? shape() : image().size();
  const QSizeF inCell = picture.scaled(bounds().size(), Qt::KeepAspectRatioByExpanding);
  if (orientation >= 2) picture.transpose();
  const QSizeF whole = picture.scaled(canvas, Qt::KeepAspectRatio);
  const double scale = std::hypot(whole.width(), whole.height()) / std::hypot(inCell.width(), inCell.height());
  return QTransform::fromScale(scale, scale).rotate(orientation == 2 ? -90 : orientation == 3 ? 90 : 0);
}

void QuilloraGridImageView::setImage(const Image& image) {
  picture_->setImage(image);
  // A sheet of paper until the picture arrives.
  setBackgroundColor(image.isNull() ? QColor(Qt::white) : QColor());
  setShadow({QColor(0, 0, 0, 26), 6, {0, 3}});
}

void QuilloraGridImageView::setRounded(bool rounded) {
  for (View* view : {static_cast<View*>(this), static_cast<View*>(picture_.get())})
    view->setCornerRadius(rounded ? kCorner : 0);
}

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
  press_ = add(make<LongPress>(), "move", &Grid::lifted);
  press_->minimumPressDuration = 0.1;
  copyPress_ = add(make<LongPress>(), "copy press", &Grid::lifted);
  copyPress_->minimumPressDuration = 0.2;
  copyPress_->numberOfTouchesRequired = 2;
  copyPan_ = add(make<Pan>(), "copy", &Grid::lifted);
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

int QuilloraGridView::indexOfKey(const QString& key) const {
  for (int i = 0; i < elements_.size(); ++i)
    if (elements_[i]->entry.key == key) return i;
  return -1;
}

int QuilloraGridView::elementAt(QPointF point) const {
  for (int i = 0; i < homes_.size(); ++i)
    if (homes_[i].contains(point)) return i;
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

bool QuilloraGridView::updateEntries(const QList<GridEntry>& entries) {
  if (held_) return false;
  auto old = elements_;
  const auto before = std::exchange(elements_, {});
  auto take = [&](auto fits) -> Ref<QuilloraGridImageView> {
    const auto found = std::find_if(old.begin(), old.end(), fits);
    if (found == old.end()) return {};
    auto element = *found;
    old.erase(found);
    return element;
  };
  for (const GridEntry& entry : entries) {
    auto element = take([&](auto& e) { return !e->isNewCopy_ && e->entry.key == entry.key; });
    if (!element) element = take([](auto& e) { return e->isNewCopy_; });  // here is its package
    if (!element) {
      element = make<QuilloraGridImageView>(entry);
      addSubview(element);
    } else if (!element->isTile()) {
      const Image shown = element->entry.image;
      element->entry = entry;
      element->entry.image = shown;  // what came from the canvas is the newest
      element->isNewCopy_ = false;
      if (shown.isNull() && element->read_.isValid()) load(*element);  // it may have been drawn on
    }
    elements_ << element;
  }
  for (auto& left : old)
    if (left->isNewCopy_)  // still being made
      elements_.insert(std::min(before.indexOf(left), elements_.size()), left);
    else
      left->removeFromSuperview();
  place(true);
  return true;
}

void QuilloraGridView::setParameters(const GridParameters& parameters) {
  if (parameters == parameters_) return;
  parameters_ = parameters;
  place(true);
}

void QuilloraGridView::layoutSubviews() {
  if (!held_ && laidOutFor_ != bounds().size()) place(false);
}

void QuilloraGridView::place(bool animated) {
  laidOutFor_ = bounds().size();
  QList<QSizeF> shapes;
  for (auto& element : elements_) shapes << element->shape();
  const GridLayout layout = layoutInLanes(shapes, parameters_, laidOutFor_);
  homes_ = layout.frames;
  if (animated) {
    NoAnimation none;
    for (int i = 0; i < elements_.size(); ++i)  // new ones appear where they belong
      if (elements_[i]->bounds().isEmpty()) elements_[i]->setFrame(homes_[i]);
  }
  setContentSize(layout.content);
  animated ? animate({.touches = true}, [this] { arrange(); }) : arrange();
  updateViews();
}

void QuilloraGridView::arrange() {
  const QPointF pile = bounds().center();
  for (int i = 0; i < elements_.size(); ++i) {
    if (held_ && held_->element == elements_[i]) continue;
    const QPointF home = homes_[i].center();
    {
      NoAnimation none;  // a picture doesn't grow with its view's bounds
      elements_[i]->setBounds({{}, homes_[i].size()});
    }
    elements_[i]->setCenter(isOnScreen(i) ? home + (pile - home) * gathered_ : home);
  }
}

void QuilloraGridView::setControlledAnimationPercent(double share) {
  if (share == gathered_) return;
  gathered_ = share;
  arrange();
}

void QuilloraGridView::updateViews() {
  const QRectF screen = bounds(), near = screen.adjusted(-width(), 0, width(), 0);
  QList<QuilloraGridImageView*> wanted;
  for (int i = 0; i < elements_.size(); ++i) {
    auto& element = *elements_[i];
    if (!element.entry.image.isNull()) continue;
    const bool loads = element.waiting_ || element.read_.isValid();
    if (homes_[i].intersects(near)) {
      if (!loads) homes_[i].intersects(screen) ? wanted.prepend(&element) : wanted.append(&element);
    } else if (loads) {
      ++element.request_;
      element.waiting_ = false;
      element.read_ = {};
      element.setImage({});
    }
  }
  for (auto* element : wanted) load(*element);
}

void QuilloraGridView::load(QuilloraGridImageView& element) {
  if (element.isTile()) return;
  element.waiting_ = true;
  auto read = std::make_shared<Thumbnail>();
  loop().work(
      Priority::Normal,
      [read, drawing = element.entry.drawing, known = element.read_] { *read = readThumbnail(drawing, known); },
      [read, request = ++element.request_, weak = Weak<QuilloraGridImageView>(&element)] {
        if (!weak || weak->request_ != request) return;
        weak->waiting_ = false;
        weak->read_ = read->date;
        if (!read->picture.isNull()) weak->setImage(Image(read->picture, 2));
      });
}

void QuilloraGridView::loadPreviewAtIndex(int index) {
  auto& element = *elements_[index];
  if (element.isTile() || element.entry.drawing.block) return;
  element.entry.drawing.path.replace("Thumbnail.png", "Preview.jpg");
  load(element);
}

// A wheel turns up and down, the sheet moves sideways.
bool QuilloraGridView::wheelMoved(const Wheel& wheel) {
  const QPointF way = wheel.delta;
  return ScrollView::wheelMoved({wheel.point, {std::abs(way.x()) > std::abs(way.y()) ? way.x() : way.y(), 0}});
}

// --- Coming and going --------------------------------------------------------------------------------------------

void QuilloraGridView::animateAllElementsFromRect(QRectF area, double seconds, int except) {
  for (int i = 0; i < elements_.size(); ++i) {
    if (i == except || !isOnScreen(i)) continue;
    QRectF from = homes_[i];
    from.moveLeft(std::clamp(from.x(), area.left(), std::max(area.left(), area.right() - from.width())));
    from.moveTop(std::clamp(from.y(), area.top(), std::max(area.top(), area.bottom() - from.height())));
    {
      NoAnimation none;
      elements_[i]->setCenter(from.center());
    }
    animate({.seconds = seconds}, [&] { elements_[i]->setCenter(homes_[i].center()); });
  }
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

void QuilloraGridView::removeElements(const QStringList& keys, QPointF towards) {
  loop().cancel(this, "follow");
  const bool dragged = std::exchange(held_, std::nullopt).has_value();
  const QPointF there = convertPointFromView(towards, nullptr);
  QList<Ref<QuilloraGridImageView>> gone;
  for (auto& element : elements_)
    if (keys.contains(element->entry.key)) gone << element;
  elements_.removeIf([&](auto& element) { return gone.contains(element); });
  animate(
      {},
      [&] {
        for (auto& element : gone) {
          bringSubviewToFront(element.get());
          element->setCenter(there);
          element->setTransform(QTransform::fromScale(0.1, 0.1));
          element->setAlpha(0);
        }
      },
      [gone] {
        for (auto& element : gone) element->removeFromSuperview();
      });
  place(true);
  if (dragged) gridDelegate->gridViewSelectionDidFinish(*this);
}

// --- Fingers -----------------------------------------------------------------------------------------------------

bool QuilloraGridView::gestureRecognizerShouldReceiveTouch(Gesture& gesture, Touch& touch) {
  const int index = elementAt(touch.locationInView(this));
  if (index < 0 || gathered_ > 0 || dynamic_cast<Control*>(touch.view())) return false;
  const auto kind = &gesture == tap_.get()         ? Delegated::Select
                    : &gesture == downPress_.get() ? Delegated::GiveWay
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
  const int index = elementAt(gesture.locationInView(this));
  if (!held_ && index >= 0) gridDelegate->gridViewDidSelectElementAtIndex(*this, index);
}

// The drawing gives way a little.
void QuilloraGridView::pressed(Gesture& gesture) {
  if (gesture.state() == Gesture::Changed) return;
  if (auto before = std::exchange(down_, nullptr))
    animate({.seconds = 0.1, .touches = true}, [&] { before->setTransform({}); });
  if (gesture.state() != Gesture::Began) return;
  down_ = elements_.value(elementAt(gesture.locationInView(this)));
  if (down_)
    animate({.seconds = 0.1, .touches = true}, [&] { down_->setTransform(QTransform::fromTranslate(0, kDown)); });
}

bool QuilloraGridView::hold(Gesture& gesture, Delegated::Manipulation kind) {
  const QPointF at = gesture.locationInView(this);
  auto element = elements_.value(elementAt(at));
  if (held_ || !element) return false;
  bringSubviewToFront(element.get());
  held_ = Held{&gesture, element, kind, element->center() - at, false, false, loop().now()};
  return true;
}

int QuilloraGridView::selectionIndex() const { return held_ ? indexOfElement(held_->element.get()) : -1; }

void QuilloraGridView::lifted(Gesture& gesture) {
  if (gesture.state() == Gesture::Ended || gesture.state() == Gesture::Cancelled) return letGo(gesture);
  const auto kind = &gesture == press_.get() ? Delegated::Move : Delegated::Copy;
  if (gesture.state() != Gesture::Began || !hold(gesture, kind)) return;
  auto element = held_->element;
  const int index = selectionIndex();
  if (kind == Delegated::Copy) {
    gridDelegate->gridViewWillCopyElementAtIndex(*this, index);
    // The finger takes the copy; it is newer, so it will stand before the original.
    auto original = make<QuilloraGridImageView>(element->entry);
    original->setImage(element->image());
    original->read_ = element->read_;
    original->setFrame(homes_[index]);
    insertSubviewBelowSubview(original, element.get());
    elements_.insert(index + 1, original);
    homes_.insert(index + 1, homes_[index]);
    element->isNewCopy_ = true;
  }
  gridDelegate->gridViewSelectionDidStart(*this, index);
  auto scaled = [this, element](double scale, std::function<void()> then) {
    if (!held_ || held_->element != element) return;
    animate(
        {.seconds = 0.125, .touches = true}, [&] { element->setTransform(QTransform::fromScale(scale, scale)); },
        std::move(then));
  };
  scaled(0.95, [this, scaled, element, self = Weak<QuilloraGridView>(this)] {
    if (!self) return;
    scaled(kLifted, [this, self, element] {
      if (self && held_ && held_->element == element) held_->follows = true;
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
  const QPointF way = gesture.locationInView(this) + held_->offset - held_->element->center();
  if (held_->kind == Delegated::Move && !held_->follows && gesture.state() == Gesture::Ended &&
      std::hypot(way.x(), way.y()) < kSlack) {
    finishSelection();  // a slow tap is a tap, too
    return gridDelegate->gridViewDidSelectElementAtIndex(*this, index);
  }
  if (held_->kind == Delegated::Copy) {
    finishSelection();
    gridDelegate->gridViewDidCopyElementAtIndex(*this, index + 1, index);
  } else if (gridDelegate->gridViewSelectionShouldFinish(*this, index)) {
    finishSelection();
  }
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
  if (gesture.state() == Gesture::Changed) {
    if (gesture.numberOfTouches() != 2) return;
    const double scale = pinch.scale();
    element->setTransform(element->transform() * QTransform::fromScale(scale, scale));
    element->setCenter(gesture.locationInView(this) + held_->offset);
    const double size = scaleOf(element->transform());
    if (size > 1 && scale > 1) held_->opens = true;
    if (size < 1 || scale < 1) held_->opens = false;
    pinch.setScale(1);
    return;
  }
  const bool opens = held_->opens && gesture.state() == Gesture::Ended;
  held_.reset();
  if (opens) return gridDelegate->gridViewDidSelectElementAtIndex(*this, indexOfElement(element.get()));
  animate({}, [&] { element->setTransform({}); });
  place(true);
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
  const int turns = int(std::round(angle / (M_PI / 2))), index = selectionIndex();
  if (turns % 4 == 0) return finishSelection();

  // The picture takes the quarter turns; the view keeps what is left, and what it looks like.
  const int orientation = orientationOf(turnsOf(element->entry.drawing.orientation) + turns);
  const Image before = element->image();
  const Image after(before.pixels.transformed(QTransform().rotate(90 * turns)), before.scale);
  element->entry.drawing.orientation = orientation;
  element->read_ = {};
  element->entry.image = element->entry.image.isNull() ? Image() : after;
  element->setImage(after);
  const double scale = turns % 2 ? element->width() / element->height() : 1;  // its height was its width
  element->setTransform(QTransform::fromScale(scale, scale).rotateRadians(angle - turns * M_PI / 2));
  finishSelection();
  gridDelegate->gridViewDidRotateElementAtIndex(*this, index, orientation);
}
