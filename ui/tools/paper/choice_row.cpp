#include "ui/tools/paper/choice_row.h"

#include "services/app.h"
#include "ui/tools/paper/paper_row.h"

namespace {
constexpr double kCaption = 24, kTop = 28, kButton = 48, kGap = 8, kPhoneMargin = 16;

double margin() { return app().device.isPhone() ? kPhoneMargin : PaperRow::kMargin; }

QRectF buttonFrame(double place, double rowWidth) {
  if (app().device.isPhone()) return {margin(), kTop + place * (kButton + kGap), rowWidth - 2 * margin(), kButton};
  const double width = PaperCard::kSheet.width();
  return {margin() + place * (width + margin()), kTop, width, kButton};
}
}  // namespace

ChoiceRow::ChoiceRow(double width, const QString& caption) : QuilloraPassthroughView(QRectF(0, 0, width, kHeight)) {
  auto label = makeCaption(caption, {margin(), 0, width - 2 * margin(), kCaption});
  label->setTextColor(colorNamed("quiet.table"));
  addSubview(label);
}

Button& ChoiceRow::add(const QString& icon, const QString& title, std::function<void()> action) {
  auto button = makeTextButton(title, buttonFrame(double(buttons_.size()), width()), Qt::AlignLeft);
  setFrame({frame().topLeft(), QSizeF(width(), std::max(kHeight, button->frame().bottom()))});
  button->setImage(imageNamed(icon));
  button->setTitleColor(colorNamed("accent.text"), Control::Selected);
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
