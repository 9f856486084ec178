#include "ui/tools/paper/paper_row.h"

namespace {
constexpr double kStep = 245, kTop = 4;  // the shadows need room above
constexpr double kCellHeight = 160, kCellMargin = 16, kCellTop = 12, kCellSheet = 112;
constexpr QSizeF kMark{28, 28};
}  // namespace

PaperRow::PaperRow(QRectF frame, const QStringList& titles, Flow flow) : DrawingPimmScrollView(frame), flow_(flow) {
  for (int index = 0; index < titles.size(); ++index) {
    auto card = make<PaperCard>(sheetFrame(index), titles[index]);
    card->on(Control::UpInside, this, "choose", [this, index] { onChoose(index); });
    addSubview(card);
    cards_ << card;
  }
  const QRectF last = cards_.last()->frame();
  setContentSize(flow == Flow::Across ? QSizeF(last.right() + kMargin, height())
                                      : QSizeF(width(), last.bottom() + kMargin));
  bookmarkView_ = make<ImageView>(imageNamed("selected.checkmark.red.disk", kMark));
  bookmarkView_->setUserInteractionEnabled(false);
  addSubview(bookmarkView_);
}

QRectF PaperRow::sheetFrame(int index) const {
  if (flow_ == Flow::Across) return {QPointF(kMargin + kStep * index, kTop), PaperCard::kSheet};
  const double cell = width() / 2;
  const int column = index % 2, row = index / 2;
  return {cell * column + kCellMargin, kCellHeight * row + kCellTop, cell - 2 * kCellMargin, kCellSheet};
}

void PaperRow::mark(int index) {
  chosen_ = cards_[index];
  bookmarkView_->setCenter(chosen_->placeOfTick());
  for (auto& card : cards_) card->setChosen(card == chosen_);
}

void PaperRow::scrollToMark() { setContentOffset(clamped(chosen_->center() - QPointF(width(), height()) / 2)); }

// Most mice have only the wheel that goes up and down.
bool PaperRow::wheelMoved(const Wheel& wheel) {
  if (flow_ == Flow::Down) return ScrollView::wheelMoved(wheel);
  return ScrollView::wheelMoved({wheel.point, {wheel.delta.x() + wheel.delta.y(), 0}});
}
