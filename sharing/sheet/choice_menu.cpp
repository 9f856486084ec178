#include "sharing/sheet/choice_menu.h"

#include "kit/controls/popover.h"
#include "kit/window/window.h"
#include "ui/common/look.h"

void showChoiceMenu(const std::vector<MenuChoice>& choices, std::optional<QRectF> source,
                    std::function<void()> cancelled) {
  constexpr double kWidth = 200, kRow = 48, kInset = 16;
  const auto menu = make<View>(QRectF(0, 0, kWidth, kRow * double(choices.size())));
  menu->setBackgroundColor(colorNamed("well"));
  const auto popover = make<Popover>(menu);
  popover->didDismiss = std::move(cancelled);
  for (double y = 0; const MenuChoice& choice : choices) {
    if (y > 0) menu->addSubview(makeHairline({kInset, y, kWidth - 2 * kInset, 1}));
    const auto button = makeTextButton(choice.title, {0, y, kWidth, kRow}, Qt::AlignCenter);
    button->titleLabel().setFont(systemFont(16));
    button->on(Control::UpInside, popover.get(), "choose", [popover = popover.get(), action = choice.action] {
      if (!popover->isVisible()) return;  // another finger was quicker
      popover->dismiss();
      action();
    });
    menu->addSubview(button);
    y += kRow;
  }
  View& screen = keyWindow()->root();
  popover->presentFromRect(source.value_or(screen.bounds()), screen, source ? ArrowUp : NoArrow);
}
