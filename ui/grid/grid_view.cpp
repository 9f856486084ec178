#include "ui/grid/grid_view.h"

#include <algorithm>

#include "ui/grid/grid_movement.h"
#include "ui/grid/grid_orientation.h"
#include "ui/grid/grid_touches.h"

namespace {
constexpr Motion kSlide{.touches = true};
constexpr double kVanished = 0.1;  // of its size

// Inside animate() it slides and grows there. A new drawing appears where it belongs.
void moveToPlace(View& element, QRectF place) {
  {
    NoAnimation none;
    if (element.bounds().isEmpty()) {
      element.setFrame(place);
    } else if (element.bounds().size() != place.size() && !place.isEmpty()) {
      // It grows by its transform: the picture is drawn once, at its new size.
      const QTransform asBefore =
          QTransform::fromScale(element.width() / place.width(), element.height() / place.height());
      element.setBounds({{}, place.size()});
      element.setTransform(asBefore * element.transform());
    }
  }
  element.setCenter(place.center());
  element.setTransform({});
}
}  // namespace

QuilloraGridView::QuilloraGridView(const GridParameters& given)
    : parameters(given), touches_(make<GridTouches>(*this)) {
  delegate = this;
}

QuilloraGridView::~QuilloraGridView() = default;

// --- Its drawings ------------------------------------------------------------------------------------------------

int QuilloraGridView::numberOfFiles() const {
  return int(std::ranges::count(views_, false, [](const auto& element) { return element->isNewCopy; }));
}

int QuilloraGridView::indexOfElement(const View* view) const {
  for (int i = 0; i < views_.size(); ++i)
    if (views_[i].get() == view) return i;
  return -1;
}

int QuilloraGridView::indexOfKey(const QString& key) const {
  for (int i = 0; i < views_.size(); ++i)
    if (views_[i]->entry.key == key && !views_[i]->isNewCopy) return i;
  return -1;
}

void QuilloraGridView::insertElement(int index, const Ref<QuilloraGridImageView>& element) {
  views_.insert(index, element);
  addSubview(element);
  touches_->addRecognizersTo(*element);
}

void QuilloraGridView::addMoreContent(const QList<GridEntry>& files) {
  for (const GridEntry& file : files) insertElement(numberOfElements(), make<QuilloraGridImageView>(file, parameters));
  if (!isReady()) return;
  gridDelegate->gridViewShouldLayoutSubviews(*this);  // for its parameters: new drawings need a place in any case
  placeElements();
}

void QuilloraGridView::changeFileWithImage(const Image& image, int index) {
  auto* element = elementAtIndex(index);
  if (!element) return;
  element->entry.image = turned(image, element->entry.drawing.orientation);
  element->setImage(element->entry.image);
}

void QuilloraGridView::removeAccessoryViewsOfElement(QuilloraGridImageView& element) {
  element.setPlusPreviewVisible(false);
}

void QuilloraGridView::removeShadowOfElementAtIndex(int index) {
  if (auto* element = elementAtIndex(index)) removeShadowOfElement(*element);
}

void QuilloraGridView::removeElements(const QStringList& keys, QPointF towards) {
  Elements gone;
  for (auto& element : views_)
    if (keys.contains(element->entry.key) && !element->isNewCopy) gone << element;
  const bool wasHeld = gone.contains(views_.value(selectionIndex()));
  if (wasHeld) touches_->dropSelection();
  views_.removeIf([&](auto& element) { return gone.contains(element); });
  const QPointF there = convertPointFromView(towards, nullptr), offset = contentOffset();
  slideElements();
  animate(
      {},
      [&] {
        for (auto& element : gone) {
          bringSubviewToFront(element.get());
          element->setCenter(there + contentOffset() - offset);  // a sheet that has become shorter scrolls back
          element->setTransform(QTransform::fromScale(kVanished, kVanished));
          element->setAlpha(0);
        }
      },
      [gone] {
        for (auto& element : gone) element->removeFromSuperview();
      });
  if (wasHeld) gridDelegate->gridViewSelectionDidFinish(*this);
}

void QuilloraGridView::removeNewCopies() {
  if (!isStill()) return whenStill(this, "copies", [this] { removeNewCopies(); });
  for (auto& element : views_)
    if (element->isNewCopy) element->removeFromSuperview();
  if (views_.removeIf([](auto& element) { return element->isNewCopy; }) > 0) slideElements();
}

void QuilloraGridView::reset() {
  const bool wasHeld = selectionIndex() >= 0;
  touches_->dropSelection();
  if (animations_) removeAnimationController();
  for (auto& element : std::exchange(views_, {})) element->removeFromSuperview();
  initialized_ = false;
  if (isReady()) placeElements();
  if (wasHeld) gridDelegate->gridViewSelectionDidFinish(*this);
}

// --- Changes of their order --------------------------------------------------------------------------------------

bool QuilloraGridView::reorderAnimated(const QList<int>& order) {
  const QSet<int> named(order.begin(), order.end());
  const bool known = std::ranges::all_of(order, [this](int index) { return elementAtIndex(index) != nullptr; });
  if (!isStill() || !known || named.size() != order.size()) return false;
  const Elements before = std::exchange(views_, {});
  for (int index : order) views_ << before[index];
  for (int index = 0; index < before.size(); ++index)
    if (!named.contains(index)) before[index]->removeFromSuperview();
  slideElements();
  return true;
}

bool QuilloraGridView::updateFilesAnimated(const QList<GridEntry>& files) {
  if (!isStill()) return false;
  QHash<QString, int> known;
  QList<int> copies, order;
  for (int index = 0; index < views_.size(); ++index)
    if (views_[index]->isNewCopy)
      copies << index;
    else
      known.insert(views_[index]->entry.key, index);

  for (const GridEntry& file : files) {
    // A package that is new is that of a copy, if one is waiting for it.
    const int index = known.contains(file.key) ? known.take(file.key) : copies.isEmpty() ? -1 : copies.takeFirst();
    order << (index < 0 ? numberOfElements() : index);
    if (index < 0) {
      insertElement(numberOfElements(), make<QuilloraGridImageView>(file, parameters));
      continue;
    }
    views_[index]->isNewCopy = false;
    views_[index]->entry.key = file.key;
    views_[index]->update(file.drawing);
  }
  for (int copy : copies) order.insert(std::min<qsizetype>(copy, order.size()), copy);  // still being made
  return reorderAnimated(order);
}

bool QuilloraGridView::isStill() const { return selectionIndex() < 0 && !animations_ && animationCount_ == 0; }

void QuilloraGridView::whenStill(Object* owner, const char* name, std::function<void()> call) {
  // One that is called may set the sheet in motion again; the others go on waiting then.
  still_.connect(owner, name, [this, owner, name, call = std::move(call)] {
    if (!isStill()) return;
    still_.disconnect(owner, name);
    call();
  });
  movementDidEnd();
}

// On a later turn: whoever ended the movement may start the next one.
void QuilloraGridView::movementDidEnd() {
  loop().after(0, this, "still", [this] {
    updateViews();
    still_();
  });
}

// --- Their places ------------------------------------------------------------------------------------------------

void QuilloraGridView::layoutSubviews() {
  if (selectionIndex() >= 0 || bounds().isEmpty() || !gridDelegate->gridViewShouldLayoutSubviews(*this)) return;
  if (laidOutFor_ != bounds().size()) isReady() ? placeElementsAnew() : placeElements();
}

void QuilloraGridView::layoutForcing() {
  if (selectionIndex() < 0 && !bounds().isEmpty() && gridDelegate->gridViewShouldLayoutSubviews(*this)) placeElements();
}

void QuilloraGridView::didMoveToSuperview() {
  if (!superview()) initialized_ = false;
}

// A drawing is restrained as it was drawn, and then turned: a square one shows its turn, too.
QSizeF QuilloraGridView::shapeOf(const QuilloraGridImageView& element) const {
  const Orientation orientation = element.entry.drawing.orientation;
  const QSizeF drawn = cellShape(isQuarterTurn(orientation) ? element.shape().transposed() : element.shape());
  return isQuarterTurn(orientationAfter(orientation, touches_->turnOf(element))) ? drawn.transposed() : drawn;
}

QList<QSizeF> QuilloraGridView::shapes() const {
  QList<QSizeF> shapes;
  for (auto& element : views_) shapes << shapeOf(*element);
  return shapes;
}

void QuilloraGridView::placeElements() {
  laidOutFor_ = bounds().size();
  const GridLayout places = layout(shapes());
  const int held = selectionIndex();
  for (int i = 0; i < views_.size(); ++i) {
    views_[i]->setFitsPicture(places.clamped.contains(i));
    if (i != held) moveToPlace(*views_[i], places.frames[i]);
  }
  updateContentSize(places.content);
}

// In another size of the screen the first drawing that is seen stays where it is.
void QuilloraGridView::placeElementsAnew() {
  const QPointF offset = contentOffset();
  const auto isSeen = [&](const auto& element) {
    return element->frame().right() > offset.x() && element->frame().bottom() > offset.y();
  };
  const auto seen = std::ranges::find_if(views_, isSeen);
  const Ref<View> first = seen == views_.end() || offset.isNull() ? nullptr : *seen;
  const QPointF before = first ? first->frame().topLeft() : QPointF();
  placeElements();
  setContentOffset(clamped(first ? offset + first->frame().topLeft() - before : offset));
}

// After a change of which drawings there are, or of their order or shapes.
void QuilloraGridView::slideElements() {
  if (!isReady()) return;
  gridDelegate->gridViewShouldLayoutSubviews(*this);  // for its parameters, which may depend on how many there are
  countAnimation(kSlide.seconds);
  animate(kSlide, [this] { placeElements(); });
}

void QuilloraGridView::updateContentSize(QSizeF size) {
  setContentSize(size);
  if (initialized_) {
    updateViews();
    return gridDelegate->gridViewContentSizeWasUpdated(*this);
  }
  {
    NoAnimation none;
    setContentOffset(clamped(gridDelegate->gridViewContentOffset(*this)));
  }
  initialized_ = true;
  updateViews();
  gridDelegate->gridViewWasInitialized(*this);
}

// --- Their pictures ----------------------------------------------------------------------------------------------

// The superview's, for drawings may hang out of the sheet.
QRectF QuilloraGridView::visibleBounds() const {
  return superview() ? convertRectFromView(superview()->bounds(), superview()) : bounds();
}

bool QuilloraGridView::isElementInsideBounds(const View& element) const {
  return element.frame().intersects(visibleBounds());
}

bool QuilloraGridView::isShadowedElementInsideBounds(const View& element) const {
  const double radius = parameters.shadowRadius;
  const QRectF shadow = element.frame().translated(parameters.shadowOffset).adjusted(-radius, -radius, radius, radius);
  return (element.frame() | shadow).intersects(visibleBounds());
}

void QuilloraGridView::scrollViewDidScroll(ScrollView&) {
  updateViews();
  gridDelegate->gridViewDidScroll(*this);
}

void QuilloraGridView::updateViews() {
  loadDelayedViews();
  if (animationCount_ == 0) unloadHiddenViews(nearBounds());  // one that slides far away is seen for a while
}

void QuilloraGridView::loadDelayedViews() {
  if (!initialized_) return;
  const QRectF near = nearBounds();
  for (auto& element : views_)
    if (element->isDelayed() && element->frame().intersects(near))
      element->load(isElementInsideBounds(*element) ? Priority::Normal : Priority::Low);
}

void QuilloraGridView::unloadHiddenViews(QRectF kept) {
  const QRectF seen = visibleBounds();
  for (auto& element : views_)
    if (const QRectF frame = element->frame(); !frame.intersects(kept) && !frame.intersects(seen)) element->unload();
}

// --- Leafing -----------------------------------------------------------------------------------------------------

bool QuilloraGridView::movesSideways() const { return contentSize().width() > width(); }

QList<double> QuilloraGridView::columns() const {
  QList<QRectF> frames;
  for (auto& element : views_) frames << element->frame().translated(-parameters.marginLeft, -parameters.marginTop);
  return columnsOf(frames, movesSideways());
}

bool QuilloraGridView::leaf(qsizetype count) {
  const QList<double> all = columns();
  const double now = movesSideways() ? contentOffset().x() : contentOffset().y();
  const auto first = count > 0 ? std::ranges::upper_bound(all, now + 1) - 1 : std::ranges::lower_bound(all, now - 1);
  const double next = all.value(std::clamp<qsizetype>(first - all.begin() + count, 0, all.size() - 1));
  const QPointF offset =
      clamped(movesSideways() ? QPointF(next, contentOffset().y()) : QPointF(contentOffset().x(), next));
  if (offset == contentOffset()) return false;
  setContentOffset(offset, true);
  return true;
}

// Those that are seen as a whole.
qsizetype QuilloraGridView::columnsOnScreen() const {
  const auto& p = parameters;
  const double now = movesSideways() ? contentOffset().x() : contentOffset().y();
  const double room = movesSideways() ? width() - p.marginLeft - p.marginRight + p.itemSpacing
                                      : height() - p.marginTop - p.marginBottom + p.rowSpacing;
  const auto follows = [&](double start) { return start > now + 1 && start <= now + room; };
  return std::max<qsizetype>(std::ranges::count_if(columns(), follows), 1);
}

bool QuilloraGridView::leafByKey(int key) {
  switch (key) {
    case Qt::Key_PageUp:
      return leaf(-columnsOnScreen());
    case Qt::Key_PageDown:
      return leaf(columnsOnScreen());
    case Qt::Key_Home:
      return leaf(-numberOfElements());
    case Qt::Key_End:
      return leaf(numberOfElements());
    default:
      return false;
  }
}

// A wheel turns up and down, whichever way the sheet moves.
bool QuilloraGridView::wheelMoved(const Wheel& wheel) {
  if (!leafsByNotch || wheel.notches == 0) return ScrollView::wheelMoved(wheel);
  return scrollEnabled() && leaf(wheel.delta.x() + wheel.delta.y() < 0 ? wheel.notches : -wheel.notches);
}

// --- The drawing that fingers hold -------------------------------------------------------------------------------

int QuilloraGridView::selectionIndex() const { return touches_->held() ? indexOfElement(touches_->held()) : -1; }

void QuilloraGridView::finishSelection() { touches_->finishSelection(); }
