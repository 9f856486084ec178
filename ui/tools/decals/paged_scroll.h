#pragma once
// Pages of buttons side by side, with their dots. A swipe, the wheel or a tap beside the current dot turns a page.

#include "kit/controls/widgets.h"
#include "ui/common/look.h"

class PagedScroll : public DrawingPimmScrollView, public ScrollDelegate {
 public:
  PagedScroll(QRectF frame, int pages);

  const Ref<PageControl>& pageControl() const { return pageControl_; }  // for the owner to place
  bool wheelMoved(const Wheel& wheel) override;

 private:
  void scrollViewDidScroll(ScrollView&) override;
  void showPage(int page);

  Ref<PageControl> pageControl_ = make<PageControl>();
  double lastWheel_ = -1;
};
