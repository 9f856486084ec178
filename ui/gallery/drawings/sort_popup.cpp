#include "ui/gallery/drawings/sort_popup.h"

#include "kit/animate.h"
#include "kit/input/touch.h"
#include "services/app.h"
#include "ui/common/look.h"

namespace {
constexpr double kWidth = 220, kHead = 48, kRow = 44, kInset = 16, kEdge = 3;
constexpr Motion kFade{.seconds = 0.2, .touches = true};

Ref<Button> makeRow(const QString& title, double y, bool chosen) {
  auto row = make<DrawingPimmButton>(QRectF(0, y, kWidth, kRow));
  auto label = make<Label>(row->bounds().adjusted(kInset, 0, -kInset, 0));
  label->setFont(systemFont(15));
  label->setText(title);
  row->addSubview(label);
  if (!chosen) return row;
  row->setBackgroundColor(colorNamed("blush"));
  auto edge = make<View>(QRectF(0, 0, kEdge, kRow));
  edge->setBackgroundColor(colorNamed("accent"));
  edge->setUserInteractionEnabled(false);
  row->addSubview(edge);
  return row;
}
}  // namespace

SortPopup::SortPopup(const View& button, int order, std::function<void(int)> choose)
    : View(button.superview()->bounds()) {
  const QString titles[] = {tr("Creation date"), tr("Modification date")};
  const QPointF corner = button.frame().bottomRight() + QPointF(-kWidth - 2, 6);
  auto card = make<View>(QRectF(corner, QSizeF(kWidth, kHead + std::size(titles) * kRow + 12)));
  dressPanel(*card);
  card->setShadow({QColor(0, 0, 0, 36), 12, {0, 6}});
  card->addSubview(makeTitle(tr("Sort by"), {kInset, 0, kWidth - 2 * kInset, kHead}));
  for (int value : {0, 1}) {
    auto row = makeRow(titles[value], kHead + value * kRow, value == order);
    row->on(Control::UpInside, this, "choose", [this, choose, value] {
      dismiss();
      choose(value);
    });
    card->addSubview(row);
  }
  addSubview(card);
  card->setAlpha(0);
  animate(kFade, [&] { card->setAlpha(1); });
}

void SortPopup::touchesBegan(const Touches& touches, const TouchEvent&) {
  if (touches.first()->view() == this) dismiss();
}

void SortPopup::dismiss() {
  setUserInteractionEnabled(false);
  animate(kFade, [this] { setAlpha(0); });
  loop().after(kFade.seconds, this, "leave", [this] { removeFromSuperview(); });
}
