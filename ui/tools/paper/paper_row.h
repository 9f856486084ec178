#pragma once
// A row of paper cards that scrolls sideways, or on a phone two columns that scroll down; the chosen one carries a
// tick.

#include "ui/common/look.h"
#include "ui/tools/paper/paper_card.h"

class PaperRow : public DrawingPimmScrollView {
 public:
  static constexpr double kHeight = 190, kMargin = 20;
  enum class Flow { Across, Down };
  PaperRow(QRectF frame, const QStringList& titles, Flow flow = Flow::Across);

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
  QRectF sheetFrame(int index) const;

  const Flow flow_;
  QList<Ref<PaperCard>> cards_;
  Ref<PaperCard> chosen_;
  Ref<View> bookmarkView_;
};
