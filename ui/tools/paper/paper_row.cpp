#include "ui/tools/paper/paper_row.h"

namespace {
constexpr double kStep = 245, kTop = 4;  // the shadows need room above
constexpr QSizeF kMark{28, 28};
}  // namespace

PaperRow::PaperRow(QRectF frame, const QStringList& titles) : ButtonScrollView(frame) {
  for (int index = 0; index < titles.size(); ++index) {
    auto card = make<PaperCard>(QPointF(kMargin + kStep * index, kTop), titles[index]);
    card->on(Control::UpInside, this, "choose", [this, index] { onChoose(index); });
    addSubview(card);
    cards_ << card;
  }
  setContentSize({cards_.last()->frame().right() + kMargin, height()});
  bookmarkView_ = make<ImageView>(imageNamed("selected.checkmark.red.disk", kMark));
  bookmarkView_->setUserInteractionEnabled(false);
  addSubview(bookmarkView_);
}

void PaperRow::mark(int index) {
  bookmarkView_->setCenter(QRectF(cards_[index]->frame().topLeft(), PaperCard::kSheet).center());
  for (auto& card : cards_) card->setChosen(card == cards_[index]);
}

void PaperRow::scrollToMark() { setContentOffset(clamped({bookmarkView_->center().x() - width() / 2, 0})); }

// Most mice have only the wheel that goes up and down.
bool PaperRow::wheelMoved(const Wheel& wheel) {
  return ScrollView::wheelMoved({wheel.point, {wheel.delta.x() + wheel.delta.y(), 0}});
}
