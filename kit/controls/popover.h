#pragma once
// A card beside the control that opened it. A touch outside, or Escape, closes it. The window keeps it while it is
// shown; who wants to close it or show it again keeps a Weak or a Ref.

#include "kit/controller.h"

// The sides of the card that may face its source; bits. With `ArrowUp` the card lies below.
enum PopoverArrows { NoArrow = 0, ArrowUp = 1, ArrowDown = 2, ArrowLeft = 4, ArrowRight = 8, AnyArrow = 15 };

// On the first allowed side with room, else on the roomiest; always on the screen. `NoArrow`: centred on the source.
QRectF popoverFrame(QSizeF size, QRectF source, QRectF screen, int arrows);

class Popover : public View {
 public:
  Popover(Ref<Controller> content, QSizeF contentSize);
  explicit Popover(Ref<View> content);  // in the size that it has

  QSizeF contentSize() const { return contentSize_; }
  void setContentSize(QSizeF size);
  View& card() { return *card_; }

  void presentFromRect(QRectF rect, View& inView, int arrows = AnyArrow, bool animated = true);
  void presentFromView(View& source, int arrows = AnyArrow) { presentFromRect(source.bounds(), source, arrows); }
  void dismiss(bool animated = true, std::function<void()> done = {});
  bool isVisible() const { return visible_; }
  std::function<void()> didDismiss;  // only when the user closed it

  void touchesBegan(const Touches& touches, const TouchEvent& event) override;

 private:
  void layoutSubviews() override { place(); }
  void place();
  void dismissByUser();

  Ref<Controller> controller_;
  Ref<View> card_, content_;
  QSizeF contentSize_;
  Weak<View> sourceView_;
  QRectF source_;  // in that view
  int arrows_ = AnyArrow;
  bool visible_ = false;
};
