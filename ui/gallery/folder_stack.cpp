#include "ui/gallery/folder_stack.h"

#include <cmath>

#include "kit/animate.h"

namespace {
constexpr double kLeft = 112, kTop = 64;

QTransform scaled(double scale) { return QTransform::fromScale(scale, scale); }
}  // namespace

FolderStack::FolderStack(QRectF frame) : ScrollView(frame) {
  delegate = this;
  fast = true;
}

QPointF FolderStack::centreOf(int slot) const {
  return {slot * kPitch + kLeft + CoverView::kSize.width() / 2, kTop + CoverView::kSize.height() / 2};
}

int FolderStack::shownSlot() const {
  return std::clamp(int((contentOffset().x() + kPitch / 2) / kPitch), 0, std::max(0, int(slots_.size()) - 1));
}

int FolderStack::slotOfFolder(int folder) const {
  for (int slot = 0; slot < slots_.size(); ++slot)
    if (slots_[slot].kind != StackSlot::NewFolder && slots_[slot].folder == folder) return slot;
  return 0;
}

void FolderStack::setPlaces(const QList<StackSlot>& places, int shown) {
  for (auto& cover : covers_)
    if (cover) cover->removeFromSuperview();
  slots_ = places;
  covers_ = QList<Ref<View>>(places.size());
  setContentSize({(places.size() - 1) * kPitch + width(), height()});
  setContentOffset({shown * kPitch, 0});
  update();
}

void FolderStack::showSlot(int slot, bool animated) { setContentOffset({slot * kPitch, 0}, animated); }

int FolderStack::slotOf(const View* cover) const {
  for (int slot = 0; slot < covers_.size(); ++slot)
    if (covers_[slot].get() == cover) return slot;
  return -1;
}

void FolderStack::build(int slot) {
  const StackSlot& what = slots_[slot];
  Ref<View> cover;
  Label* title = nullptr;
  if (what.kind == StackSlot::NewFolder) {
    cover = make<NewFolderTile>();
  } else {
    auto made = make<CoverView>(stackDelegate->folderStackCover(*this, what));
    title = made->titleLabel();
    cover = made;
  }
  cover->setCenter(centreOf(slot));
  covers_[slot] = cover;
  addSubview(cover);

  // A tap on a cover beside the middle brings it there.
  auto inMiddle = [this](View* tapped) {
    const int slot = slotOf(tapped);
    if (slot < 0) return -1;
    if (slot == shownSlot()) return slot;
    showSlot(slot, true);
    return -1;
  };
  auto tap = make<Tap>();
  tap->on(this, "tap", [this, inMiddle](Gesture& g) {
    if (const int slot = inMiddle(g.view()); slot >= 0) stackDelegate->folderStackDidTap(*this, slot);
  });
  cover->addGestureRecognizer(tap);
  if (what.kind == StackSlot::NewFolder) return;

  auto swipe = make<Swipe>();
  swipe->direction = Swipe::Down;
  swipe->on(this, "swipe", [this](Gesture& g) {
    if (const int slot = slotOf(g.view()); slot == shownSlot()) stackDelegate->folderStackDidSwipeDown(*this, slot);
  });
  cover->addGestureRecognizer(swipe);
  auto pinch = make<Pinch>();
  pinch->on(this, "pinch", [this](Gesture& g) {
    const int slot = slotOf(g.view());
    if (slot == shownSlot() || slot < 0) stackDelegate->folderStackDidPinch(*this, slot, static_cast<Pinch&>(g));
  });
  cover->addGestureRecognizer(pinch);
  if (title && what.kind == StackSlot::Folder) {
    auto rename = make<Tap>();
    rename->on(this, "rename", [this, inMiddle, cover = cover.get()](Gesture&) {
      if (const int slot = inMiddle(cover); slot >= 0) stackDelegate->folderStackDidTapTitle(*this, slot);
    });
    title->addGestureRecognizer(rename);
    tap->requireGestureRecognizerToFail(rename.get());
  }
}

void FolderStack::update() {
  const int middle = shownSlot();
  const double beside = middle - contentOffset().x() / kPitch;  // how far from resting on it
  for (int slot = middle - 1; slot <= middle + 1; ++slot) {
    if (slot < 0 || slot >= slots_.size()) continue;
    if (!covers_[slot]) build(slot);
    const double near = slot == middle ? 1 - std::abs(beside) : slot < middle ? beside : -beside;
    covers_[slot]->setTransform(scaled(std::clamp(kAtRest + (kCentred - kAtRest) * near, kAtRest, kCentred)));
  }
}

void FolderStack::scrollViewWillEndDragging(ScrollView&, QPointF velocity, QPointF& target) {
  int slot = int((target.x() + kPitch / 2) / kPitch);
  if (slot == started_ && velocity.x() != 0) slot += velocity.x() > 0 ? 1 : -1;  // a flick always leaves its slot
  target = {std::clamp(slot, 0, int(slots_.size()) - 1) * kPitch, 0};
}

void FolderStack::reloadCover(int slot) {
  if (slot < 0 || slot >= covers_.size() || !covers_[slot]) return;
  covers_[slot]->removeFromSuperview();
  covers_[slot] = nullptr;
  update();
}

Ref<View> FolderStack::takeCover(int slot) {
  auto cover = covers_.value(slot);
  if (cover) cover->removeFromSuperview();
  return cover;
}

void FolderStack::giveCoverBack(int slot, const Ref<View>& cover) {
  if (slot < 0 || slot >= covers_.size()) return;
  covers_[slot] = cover;
  addSubview(cover);
  cover->setCenter(centreOf(slot));
  update();
}

void FolderStack::spreadAround(int slot, double distance) {
  for (int side : {-1, 1})
    if (auto cover = covers_.value(slot + side)) cover->setCenter(centreOf(slot + side) + QPointF(side * distance, 0));
}
