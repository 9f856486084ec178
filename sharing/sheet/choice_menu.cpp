#include "sharing/sheet/choice_menu.h"

#include <QFontMetricsF>

#include "kit/controls/popover.h"
#include "kit/window/window.h"
#include "ui/common/look.h"

void showChoiceMenu(const std::vector<MenuChoice>& choices, std::optional<QRectF> source,
                    std::function<void()> cancelled, const QString& heading) {
  constexpr double kNarrowest = 200, kWidest = 288, kRow = 48, kInset = 16, kMostRows = 8.5;
  const QFont font = systemFont(16);
  double width = kNarrowest;
  for (const MenuChoice& choice : choices)
    width = std::clamp(std::ceil(QFontMetricsF(font).horizontalAdvance(choice.title)) + 2 * kInset, width, kWidest);
  const double top = heading.isEmpty() ? 0 : kRow, rows = top / kRow + double(choices.size());
  const auto menu = make<DrawingPimmScrollView>(QRectF(0, 0, width, kRow * std::min(rows, kMostRows)));
  menu->setContentSize({width, kRow * rows});
  menu->setBackgroundColor(colorNamed("panel"));
  const auto popover = make<Popover>(menu);
  popover->didDismiss = std::move(cancelled);
  if (!heading.isEmpty()) {
    const auto label = makeCaption(heading, {0, 0, width, kRow});
    label->setAlignment(Qt::AlignCenter);
    menu->addSubview(label);
  }
  for (double y = top; const MenuChoice& choice : choices) {
    if (y > 0) menu->addSubview(makeHairline({kInset, y, width - 2 * kInset, 1}));
    const auto button = makeTextButton(choice.title, {0, y, width, kRow}, Qt::AlignCenter);
    button->titleLabel().setFont(font);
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
