#include "ui/tools/decals/paged_scroll.h"

#include "services/app.h"

namespace {
constexpr double kBetweenWheelTurns = 0.35;  // seconds; a touchpad sends many small steps for one swipe
}

PagedScroll::PagedScroll(QRectF frame, int pages) : DrawingPimmScrollView(frame) {
  pagingEnabled = true;
  delegate = this;
  setContentSize({pages * width(), height()});
  pageControl_->setNumberOfPages(pages);
  pageControl_->setHidden(pages < 2);
  pageControl_->on(Control::ValueChanged, this, "turn", [this] { showPage(pageControl_->currentPage()); });
}

void PagedScroll::scrollViewDidScroll(ScrollView&) {
  pageControl_->setCurrentPage(width() > 0 ? int((contentOffset().x() + width() / 2) / width()) : 0);
}

void PagedScroll::showPage(int page) { setContentOffset(clamped({page * width(), 0}), true); }

bool PagedScroll::wheelMoved(const Wheel& wheel) {
  const double way = wheel.delta.x() + wheel.delta.y();
  if (way == 0 || loop().now() - lastWheel_ < kBetweenWheelTurns) return true;
  lastWheel_ = loop().now();
  showPage(pageControl_->currentPage() + (way < 0 ? 1 : -1));
  return true;
}
