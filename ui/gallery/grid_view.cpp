#include "ui/gallery/grid_view.h"

#include <cmath>

#include "services/app.h"

QuilloraGridView::QuilloraGridView(QRectF frame, const GridParameters& given) : ScrollView(frame), parameters(given) {
  delegate = this;
  auto add = [this](auto recogniser, const char* name, auto handler) {
    recogniser->delegate = this;
    recogniser->on(this, name, [this, handler](Gesture& gesture) { (this->*handler)(gesture); });
    addGestureRecognizer(recogniser);
    return recogniser;
  };
  using Grid = QuilloraGridView;
  tap_ = add(make<Tap>(), "tap", &Grid::tap);
  downPress_ = add(make<LongPress>(), "down", &Grid::indicateDownState);
  downPress_->minimumPressDuration = 0;
  downPress_->cancelsTouchesInView = false;
  movePress_ = add(make<LongPress>(), "move", &Grid::longPress);
  movePress_->minimumPressDuration = 0.1;
  copyPress_ = add(make<LongPress>(), "copy press", &Grid::longPress);
  copyPress_->minimumPressDuration = 0.2;
  copyPress_->numberOfTouchesRequired = 2;
  copyPan_ = add(make<Pan>(), "copy", &Grid::longPress);
  copyPan_->minimumNumberOfTouches = 2;
  pinch_ = add(make<Pinch>(), "pinch", &Grid::pinch);
  rotation_ = add(make<Rotation>(), "turn", &Grid::rotate);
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
  setContentOffset(clamped(gridDelegate->gridViewContentOffset(*this)));
}

bool QuilloraGridView::reorderAnimated(const QList<GridEntry>& entries) {
  if (selection_ || animations_) return false;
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
    auto element = take([&](auto& e) { return !e->isNewCopy && e->entry.key == entry.key; });
    if (!element) element = take([](auto& e) { return e->isNewCopy; });  // here is its package
    if (!element) {
      element = make<QuilloraGridImageView>(entry);
      addSubview(element);
    } else if (!element->isTile()) {
      const Image shown = element->entry.image;
      element->entry = entry;
      element->entry.image = shown;  // what came from the canvas is the newest
      element->isNewCopy = false;
      if (!element->isDelayed()) element->load();  // it may have been drawn on
    }
    elements_ << element;
  }
  for (auto& left : old)
    if (left->isNewCopy)  // still being made
      elements_.insert(std::min(before.indexOf(left), elements_.size()), left);
    else
      left->removeFromSuperview();
  place(true);
  return true;
}

void QuilloraGridView::layoutSubviews() {
  if (!selection_ && laidOutFor_ != bounds().size()) place(false);
}

QList<QSizeF> QuilloraGridView::shapes() const {
  QList<QSizeF> shapes;
  for (auto& element : elements_) shapes << element->shape();
  return shapes;
}

void QuilloraGridView::place(bool animated) {
  if (!gridDelegate->gridViewShouldLayoutSubviews(*this) && homes_.size() == elements_.size()) return;
  laidOutFor_ = bounds().size();
  const GridLayout places = layout(shapes());
  homes_ = places.frames;
  if (animated) {
    NoAnimation none;
    for (int i = 0; i < elements_.size(); ++i)  // new ones appear where they belong
      if (elements_[i]->bounds().isEmpty()) elements_[i]->setFrame(homes_[i]);
  }
  setContentSize(places.content);
  animated ? animate({.touches = true}, [this] { arrange(); }) : arrange();
  updateViews();
  gridDelegate->gridViewContentSizeWasUpdated(*this);
}

void QuilloraGridView::arrange() {
  const QPointF pile = bounds().center();
  for (int i = 0; i < elements_.size(); ++i) {
    if (selection_ && selection_->element == elements_[i]) continue;
    const QPointF home = homes_[i].center();
    {
      NoAnimation none;  // a picture doesn't grow with its view's bounds
      elements_[i]->setBounds({{}, homes_[i].size()});
    }
    elements_[i]->setCenter(isShadowedElementInsideBounds(i) ? home + (pile - home) * gathered_ : home);
  }
}

void QuilloraGridView::gather(double share) {
  if (share == gathered_) return;
  gathered_ = share;
  arrange();
}

bool QuilloraGridView::isShadowedElementInsideBounds(int index) const {
  return homes_[index].adjusted(-18, -15, 18, 21).intersects(bounds());
}

void QuilloraGridView::updateViews() {
  loadDelayedViews();
  unloadHiddenViews(nearBounds());
}

void QuilloraGridView::loadDelayedViews() {
  for (const QRectF& area : {bounds(), nearBounds()})  // those on the screen first
    for (int i = 0; i < elements_.size(); ++i)
      if (elements_[i]->isDelayed() && homes_[i].intersects(area)) elements_[i]->load();
}

void QuilloraGridView::unloadHiddenViews(QRectF kept) {
  for (int i = 0; i < elements_.size(); ++i)
    if (!homes_[i].intersects(kept)) elements_[i]->unload();
}

void QuilloraGridView::removeElements(const QStringList& keys, QPointF towards) {
  loop().cancel(this, "selection");
  const bool dragged = std::exchange(selection_, std::nullopt).has_value();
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

// --- Kinds of sheets ---------------------------------------------------------------------------------------------

GridLayout QuilloraHorizontalGridView::layout(const QList<QSizeF>& shapes) const {
  return layoutInLanes(shapes, parameters, bounds().size());
}

GridLayout QuilloraVerticalGridView::layout(const QList<QSizeF>& shapes) const {
  return layoutInRows(shapes, parameters, bounds().size());
}

// A wheel turns up and down, the sheet moves sideways.
bool QuilloraHorizontalGridView::wheelMoved(const Wheel& wheel) {
  const QPointF way = wheel.delta;
  return ScrollView::wheelMoved({wheel.point, {std::abs(way.x()) > std::abs(way.y()) ? way.x() : way.y(), 0}});
}
