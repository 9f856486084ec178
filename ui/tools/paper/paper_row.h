#pragma once
// A row of paper cards that scrolls sideways; the chosen one carries a tick.

#include "ui/common/look.h"
#include "ui/tools/paper/paper_card.h"

class PaperRow : public ButtonScrollView {
 public:
  static constexpr double kHeight = 190, kMargin = 20;
  PaperRow(QRectF frame, const QStringList& titles);

  std::function<void(int index)> onChoose;
  const QList<Ref<PaperCard>>& cards() const { return cards_; }
  void mark(int index);
  void scrollToMark();  // as near to the middle as it can come

  enum Side { Left = -1, Right = 1 };
  bool hasMore(Side side) const { return pageAt(side) != contentOffset(); }
  void page(Side side) { setContentOffset(pageAt(side), true); }

  bool wheelMoved(const Wheel& wheel) override;

 private:
  QPointF pageAt(Side side) const { return clamped(contentOffset() + QPointF(int(side) * width(), 0)); }
  QList<Ref<PaperCard>> cards_;
  Ref<View> bookmarkView_;
};
