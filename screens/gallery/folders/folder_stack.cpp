#include "screens/gallery/folders/folder_stack.h"

#include <cmath>

#include "kit/animate.h"
#include "screens/gallery/folder_rules.h"
#include "screens/gallery/gallery_hints.h"
#include "services/app.h"

namespace {
constexpr double kRaised = 20;                      // points above the middle of the screen
constexpr double kPitch = 560;                      // on a screen that shows only the edges of the neighbours
constexpr double kShortestWay = 300, kShadow = 40;  // of the neighbours of an open folder, out of the screen
constexpr double kNotchPause = 0.04;  // seconds; a touchpad's reports are closer together than two swipes are
constexpr double kTurnSeconds = 0.5;  // a swipe on a touchpad is shorter

RowSpacing coverSpacing(double width) {
  const double cover = CoverView::kSize.width();
  return spacingOfRow(width, FolderStack::kCentred * cover, {kPitch, FolderStack::kAtRest * cover});
}
}  // namespace

int slotAfterDrag(double target, double velocity, int started, int count) {
  int slot = int(target + 0.5);
  if (slot == started && velocity != 0) slot += velocity > 0 ? 1 : -1;
  return std::clamp(slot, 0, std::max(0, count - 1));
}

FolderStack::FolderStack(QRectF frame)
    : ScrollView(frame), laidOutFor_(frame.size()), spacing_(coverSpacing(frame.width())) {
  delegate = this;
  fast = true;
  showsIndicators = false;  // the neighbours show that it goes on
}

QPointF FolderStack::centreOf(int slot) const { return {slot * spacing_.pitch + width() / 2, height() / 2 - kRaised}; }

int FolderStack::currentFolderViewIndex() const {
  return std::clamp(int(contentOffset().x() / spacing_.pitch + 0.5), 0, std::max(0, int(slots_.size()) - 1));
}

// The cover in the middle stays there.
void FolderStack::layoutSubviews() {
  if (std::exchange(laidOutFor_, bounds().size()) == bounds().size()) return;
  const int shown = currentFolderViewIndex();
  spacing_ = coverSpacing(width());
  fitContent();
  for (int slot = 0; slot < covers_.size(); ++slot)
    if (covers_[slot] && covers_[slot]->superview() == this) covers_[slot]->setCenter(centreOf(slot));
  setContentOffset({shown * spacing_.pitch, 0});
  update();
}

void FolderStack::fitContent() { setContentSize({(slots_.size() - 1) * spacing_.pitch + width(), height()}); }

void FolderStack::setPlaces(const QList<StackSlot>& places, int shown) {
  for (auto& cover : covers_)
    if (cover && cover->superview() == this) cover->removeFromSuperview();
  slots_ = places;
  covers_ = QList<Ref<View>>(places.size());
  fitContent();
  setContentOffset({shown * spacing_.pitch, 0});
  update();
  stackDelegate->updateCurrentDisplayedFolderIndex(shown);
}

void FolderStack::insertPlace(int slot, const StackSlot& place) {
  slots_.insert(slot, place);
  covers_.insert(slot, nullptr);
  fitContent();
  build(slot);
  insertSubviewAtIndex(covers_[slot], 0);  // it comes from under the one that makes room
  {
    NoAnimation none;
    covers_[slot]->setTransform(QTransform::fromScale(0.01, 0.01));
  }
  animate({.seconds = 0.3, .touches = true}, [&] {
    for (int i = slot + 1; i < covers_.size(); ++i)
      if (covers_[i]) covers_[i]->setCenter(centreOf(i));
    setContentOffset({slot * spacing_.pitch, 0});
    update();
  });
  stackDelegate->updateCurrentDisplayedFolderIndex(slot);
}

void FolderStack::removePlace(int slot) {
  auto gone = covers_.takeAt(slot);
  slots_.removeAt(slot);
  if (gone)
    animate(
        {.seconds = 0.25},
        [&] {
          gone->setCenter({gone->center().x(), height() + CoverView::kSize.height()});
        },
        [gone] { gone->removeFromSuperview(); });
  const int shown = std::max(0, slot - 1);
  animate({.seconds = 0.5, .delay = 0.15, .touches = true}, [&] {
    for (int i = slot; i < covers_.size(); ++i)
      if (covers_[i]) covers_[i]->setCenter(centreOf(i));
    setContentOffset({shown * spacing_.pitch, 0});
    update();
  });
  fitContent();
  stackDelegate->updateCurrentDisplayedFolderIndex(shown);
}

void FolderStack::showSlot(int slot, bool animated) {
  setContentOffset({slot * spacing_.pitch, 0}, animated);
  if (animated) stackDelegate->updateCurrentDisplayedFolderIndex(slot);
}

int FolderStack::slotOf(const View* cover) const {
  for (int slot = 0; slot < covers_.size(); ++slot)
    if (covers_[slot].get() == cover) return slot;
  return -1;
}

int FolderStack::slotInMiddle(const View* cover) {
  const int slot = scrollEnabled() ? slotOf(cover) : -1;
  if (slot < 0 || slot == currentFolderViewIndex()) return slot;
  showSlot(slot, true);
  return -1;
}

void FolderStack::build(int slot) {
  const NoAnimation none;
  const StackSlot& what = slots_[slot];
  Ref<View> cover;
  if (what.kind == StackSlot::NewFolder) {
    cover = make<NewFolderTile>();
  } else {
    const FolderCover look = stackDelegate->coverForSlot(what);
    auto made = make<CoverView>(look);
    if (hasSettings && look.cloud != FolderCover::Cloud::Off)
      made->addUbiquitousButton(look.cloud).on(Control::UpInside, this, "cloud", [this](Control& button) {
        if (const int slot = slotInMiddle(button.superview()); slot >= 0)
          stackDelegate->toggleFolderUbiquitous(slot, button);
      });
    if (hasSettings && made->titleLabel())
      made->addSettingsButton().on(Control::UpInside, this, "settings", [this, cover = made.get()] {
        if (const int slot = slotInMiddle(cover); slot >= 0) stackDelegate->customizeFolder(slot);
      });
    addGestureRecognizersOnFolder(*made, what.folderKind);
    cover = made;
  }
  auto tap = make<Tap>();
  tap->on(this, "tap", [this](Gesture& g) {
    if (const int slot = slotInMiddle(g.view()); slot >= 0) stackDelegate->tapOnAFolder(slot);
  });
  cover->addGestureRecognizer(tap);
  cover->setCenter(centreOf(slot));
  setFolder(*cover, scaleBeside());
  covers_[slot] = cover;
  addSubview(cover);
}

void FolderStack::addGestureRecognizersOnFolder(CoverView& cover, FolderKind kind) {
  auto swipe = make<Swipe>();
  swipe->direction = Swipe::Down;
  swipe->on(this, "swipe", [this](Gesture& g) {
    if (const int slot = slotOf(g.view()); slot == currentFolderViewIndex()) stackDelegate->deleteFolder(slot);
  });
  if (rulesOf(kind).swipesAway) cover.addGestureRecognizer(swipe);
  auto pinch = make<Pinch>();
  pinch->on(this, "pinch", [this](Gesture& g) {
    if (slotOf(g.view()) == currentFolderViewIndex()) stackDelegate->folderPinchRecognized(static_cast<Pinch&>(g));
  });
  if (rulesOf(kind).followsFingers) cover.addGestureRecognizer(pinch);
  if (!cover.titleLabel()) return;
  auto rename = make<Tap>();  // deeper than the cover's own tap, so it comes first
  rename->on(this, "rename", [this, cover = &cover](Gesture&) {
    if (const int slot = slotInMiddle(cover); slot >= 0) stackDelegate->tapOnFolderTitle(slot);
  });
  cover.titleLabel()->setUserInteractionEnabled(true);
  cover.titleLabel()->addGestureRecognizer(rename);
}

void FolderStack::update() {
  const int middle = currentFolderViewIndex();
  const double shown = contentOffset().x() / spacing_.pitch;
  // How many may be seen on either side while they pass by. Behind an open folder nobody sees them.
  const double seen = (width() + spacing_.beside) / 2 / spacing_.pitch + 0.5;
  const int reach = hidden() ? 0 : int(seen);
  for (int slot = std::max(0, middle - reach); slot <= middle + reach && slot < slots_.size(); ++slot) {
    if (!covers_[slot]) build(slot);
    if (covers_[slot]->superview() != this) continue;
    const double near = std::max(0.0, 1 - std::abs(slot - shown));
    setFolder(*covers_[slot], std::lerp(scaleBeside(), kCentred, near));
  }
  if (std::exchange(told_, slots_.value(middle)) != slots_.value(middle)) stackDelegate->shownSlotDidChange();
}

void FolderStack::scrollViewWillBeginDragging(ScrollView&) {
  gallery_hints::stackWillChange(true);
  pageWhenStartedDragging_ = currentFolderViewIndex();
}

void FolderStack::scrollViewWillEndDragging(ScrollView&, QPointF velocity, QPointF& target) {
  const int slot =
      slotAfterDrag(target.x() / spacing_.pitch, velocity.x(), pageWhenStartedDragging_, int(slots_.size()));
  target = {slot * spacing_.pitch, 0};
  stackDelegate->updateCurrentDisplayedFolderIndex(slot);
}

// A finger that stops a glide and does nothing else would leave the stack between two covers.
void FolderStack::touchesEnded(const Touches&, const TouchEvent&) { comeToRest(); }
void FolderStack::touchesCancelled(const Touches&, const TouchEvent&) {
  loop().after(0, this, "rest", [this] { comeToRest(); });  // unless it is a drag that has taken the finger
}

void FolderStack::comeToRest() {
  if (!dragging() && !decelerating() && contentOffset().x() != currentFolderViewIndex() * spacing_.pitch)
    showSlot(currentFolderViewIndex(), true);
}

// Cover by cover: a wheel has no finger whose lifting would tell where to rest.
bool FolderStack::wheelMoved(const Wheel& wheel) {
  const double way = std::abs(wheel.delta.x()) > std::abs(wheel.delta.y()) ? wheel.delta.x() : wheel.delta.y();
  const int next = std::clamp(currentFolderViewIndex() + (way < 0 ? 1 : -1), 0, std::max(0, int(slots_.size()) - 1));
  if (!scrollEnabled() || dragging()) return false;
  const double now = loop().now() - wheel.age;
  const bool isApart = now - std::exchange(wheeled_, now) > kNotchPause;
  const bool isDue = wheel.notches > 0 || isApart || now - turned_ > kTurnSeconds;
  if (way != 0 && isDue && next != currentFolderViewIndex()) {
    turned_ = now;
    showSlot(next, true);
  }
  comeToRest();  // like a finger, it has stopped a glide
  return true;
}

void FolderStack::reloadCover(int slot) {
  if (slot < 0 || slot >= covers_.size() || !covers_[slot] || covers_[slot]->superview() != this) return;
  covers_[slot]->removeFromSuperview();
  covers_[slot] = nullptr;
  update();
}

void FolderStack::lowerCover(int slot, bool lowered) {
  const QPointF place = centreOf(slot);
  if (auto cover = covers_.value(slot))
    animate({.touches = true}, [&] { cover->setCenter({place.x(), lowered ? height() : place.y()}); });
}

void FolderStack::sendCoverRound(int slot) {
  const auto cover = covers_.value(slot);
  if (!cover) return;
  const QPointF place = centreOf(slot), away(0, height());
  setScrollEnabled(false);
  animate(
      {}, [&] { cover->setCenter(place - away); },
      [=, self = Weak<FolderStack>(this)] {
        cover->setCenter(place + away);
        animate(
            {}, [&] { cover->setCenter(place); },
            [self] {
              if (self) self->setScrollEnabled(true);
            });
      });
}

Ref<View> FolderStack::takeCover(int slot) {
  auto cover = covers_.value(slot);
  if (cover) cover->removeFromSuperview();
  return cover;
}

void FolderStack::giveCoverBack(int slot) {
  auto cover = covers_.value(slot);
  if (!cover) return;
  addSubview(cover);
  cover->setCenter(centreOf(slot));
  spreadAround(slot, 0);
  update();
}

void FolderStack::spreadAround(int slot, double distance) {
  for (int side : {-1, 1}) {
    const int other = slot + side;
    if (other < 0 || other >= slots_.size()) continue;
    if (!covers_[other]) build(other);
    covers_[other]->setCenter(centreOf(other) + QPointF(side * distance, 0));
  }
}

double FolderStack::wayOut() const {
  return std::max(kShortestWay, (width() + spacing_.beside) / 2 + kShadow - spacing_.pitch);
}
