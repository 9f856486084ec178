#include "ui/tools/paper/choice_row.h"

#include "ui/tools/paper/paper_row.h"

namespace {
constexpr double kCaption = 24, kTop = 28, kButton = 48;
}

ChoiceRow::ChoiceRow(double width, const QString& caption) : PassThrough(QRectF(0, 0, width, kHeight)) {
  auto label = makeCaption(caption, {PaperRow::kMargin, 0, 300, kCaption});
  label->setTextColor(colorNamed("quiet.table"));
  addSubview(label);
}

Button& ChoiceRow::add(const QString& icon, const QString& title, std::function<void()> action) {
  const double x = PaperRow::kMargin + double(buttons_.size()) * (PaperCard::kSheet.width() + PaperRow::kMargin);
  auto button = makeTextButton(title, {x, kTop, PaperCard::kSheet.width(), kButton}, Qt::AlignLeft);
  button->setImage(imageNamed(icon));
  button->setTitleColor(colorNamed("accent"), Control::Selected);
  button->contentInsets = {16, 0, 8, 0};
  dressPanel(*button);
  button->on(Control::UpInside, this, "choose", std::move(action));
  addSubview(button);
  buttons_ << button;
  return *button;
}

void ChoiceRow::mark(int index) {
  for (auto& button : buttons_) button->setSelected(button == buttons_.value(index));
}
