#include "screens/drawing/controls/more_menu.h"

#include "ui/common/look.h"

namespace {
constexpr double kWidth = 220, kPadding = 8, kRow = 48, kGap = 17, kInset = 16, kIcon = 24, kText = 52;
constexpr double kDisabled = 0.35;

class RowButton : public DrawingPimmButton {
 public:
  RowButton(const MenuRow& row, double y) : DrawingPimmButton(QRectF(0, y, kWidth, kRow)) {
    setTitle(row.title);
    for (int state : {Normal, Highlighted, Disabled}) setTitleColor(colorNamed("ink"), state);
    titleLabel().setFont(systemFont(15));
    contentAlignment = Qt::AlignLeft;
    contentInsets = {kText, 0, kPadding, 0};
    auto icon = make<ImageView>(QRectF(kInset, (kRow - kIcon) / 2, kIcon, kIcon));
    icon->setImage(imageNamed(row.icon));
    addSubview(icon);
    setEnabled(row.enabled);
    setAlpha(row.enabled ? 1 : kDisabled);
  }

 protected:
  void stateChanged() override {
    DrawingPimmButton::stateChanged();
    setBackgroundColor(highlighted() ? colorNamed("well") : QColor());
  }
};
}  // namespace

MoreMenu::MoreMenu(const MenuRows& rows, const std::function<void()>& willChoose) {
  dressPanel(*this);
  double y = kPadding;
  for (const MenuRow& row : rows) {
    if (row.startsGroup) {
      addSubview(makeHairline({kInset, y + kPadding, kWidth - 2 * kInset, 1}));
      y += kGap;
    }
    auto button = make<RowButton>(row, y);
    button->on(Control::UpInside, this, "choose", [this, willChoose, action = row.action] {
      if (!userInteractionEnabled()) return;  // another finger has closed the menu meanwhile
      willChoose();
      action();
    });
    addSubview(button);
    y += kRow;
  }
  setFrame({0, 0, kWidth, y + kPadding});
}
