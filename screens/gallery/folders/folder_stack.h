#pragma once
// The covers side by side; the one in the middle is larger. Covers are built when they come near. While it
// can't be scrolled its covers don't answer either, not even to fingers that were down before.

#include "kit/controls/scroll.h"
#include "kit/input/gesture.h"
#include "screens/gallery/folders/cover_view.h"
#include "screens/gallery/folders/row_spacing.h"
#include "screens/gallery/folders/stack_slots.h"

struct FolderStackDelegate {
  virtual ~FolderStackDelegate() = default;
  virtual FolderCover coverForSlot(const StackSlot&) { return {}; }
  // Of the cover in the middle; a tap on another one only brings it there.
  virtual void tapOnAFolder(int /*slot*/) {}
  virtual void tapOnFolderTitle(int) {}
  virtual void customizeFolder(int) {}
  virtual void toggleFolderUbiquitous(int, View& /*button*/) {}
  virtual void deleteFolder(int) {}  // swept down
  virtual void folderPinchRecognized(Pinch&) {}
  virtual void updateCurrentDisplayedFolderIndex(int) {}  // it is on its way to the middle, or there
  virtual void shownSlotDidChange() {}                    // also while the covers pass by
};

// The slot that a drag ends at: a flick always leaves the one it started from. `target` is where it would end, in
// slots.
int slotAfterDrag(double target, double velocity, int started, int count);

class FolderStack : public ScrollView, public ScrollDelegate {
 public:
  static constexpr double kAtRest = 0.6, kCentred = 0.67;
  explicit FolderStack(QRectF frame);
  Delegate<FolderStackDelegate> stackDelegate;
  bool hasSettings = false;  // a button on the folders of drawings

  void setPlaces(const QList<StackSlot>& places, int shown);
  // One more, or one less: the others make room or close the gap.
  void insertPlace(int slot, const StackSlot& place);
  void removePlace(int slot);
  const QList<StackSlot>& places() const { return slots_; }
  int currentFolderViewIndex() const;  // the one in the middle
  void showSlot(int slot, bool animated);
  Ref<View> coverAt(int slot) const { return covers_.value(slot); }  // none: not built
  QPointF centreOf(int slot) const;                                  // of a cover, in the stack
  void reloadCover(int slot);
  void lowerCover(int slot, bool lowered);  // half out of the screen
  void sendCoverRound(int slot);            // it was shared: out at the top, and in again from below

  // A folder opens: its cover leaves the stack, and the neighbours make room.
  Ref<View> takeCover(int slot);
  void giveCoverBack(int slot);
  void spreadAround(int slot, double distance);
  double wayOut() const;  // the distance at which the neighbours have left the screen

  void layoutSubviews() override;
  bool wheelMoved(const Wheel& wheel) override;
  void touchesEnded(const Touches& touches, const TouchEvent& event) override;
  void touchesCancelled(const Touches& touches, const TouchEvent& event) override;

 private:
  void scrollViewDidScroll(ScrollView&) override { update(); }
  void scrollViewWillBeginDragging(ScrollView&) override;
  void scrollViewWillEndDragging(ScrollView&, QPointF velocity, QPointF& target) override;
  void fitContent();
  void update();
  double scaleBeside() const { return spacing_.beside / CoverView::kSize.width(); }
  void comeToRest();
  void build(int slot);
  void addGestureRecognizersOnFolder(CoverView& cover, FolderKind kind);
  int slotOf(const View* cover) const;
  int slotInMiddle(const View* cover);  // −1: it wasn't, and is on its way there
  QList<StackSlot> slots_;
  QList<Ref<View>> covers_;  // none: not built yet
  QSizeF laidOutFor_;
  RowSpacing spacing_;
  int pageWhenStartedDragging_ = 0;
  StackSlot told_;                     // what the delegate knows to be in the middle
  double wheeled_ = -1, turned_ = -1;  // when the wheel last moved, and when that brought another cover
};
