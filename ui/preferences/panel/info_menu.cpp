#include "ui/preferences/panel/info_menu.h"

#include "kit/localize.h"

namespace {

constexpr double kRow = 44, kMargin = 16, kTitleLeft = 52, kStripe = 10, kGap = 8;

InfoMenuGroup offered(InfoMenuGroup rows) {
  rows.removeIf([](const InfoMenuRow& row) { return !row.isOffered; });
  return rows;
}

}  // namespace

QuilloraTabCell::QuilloraTabCell(const InfoMenuRow& row, QRectF frame)
    : title_(make<Label>(QRectF(kTitleLeft, 0, frame.width() - kTitleLeft - kMargin, kRow))),
      stripe_(make<View>(QRectF(frame.width() - kStripe, 0, kStripe, kRow))) {
  setFrame(frame);
  selectable = bool(row.action);
  if (row.action) on(UpInside, this, "select", row.action);
  auto icon = make<ImageView>(imageNamed(row.icon));
  icon->setCenter({kMargin + 12, kRow / 2});
  icon->setTintColor(colorNamed("ink"));
  title_->setText(tr(row.title));
  stripe_->setBackgroundColor(colorNamed("accent"));
  stripe_->setHidden(true);
  stripe_->setUserInteractionEnabled(false);
  addSubview(icon);
  addSubview(title_);
  addSubview(stripe_);
  fitTexts(*this);
}

void QuilloraTabCell::setAccessory(const Ref<View>& view) {
  view->setCenter({width() - kMargin - view->width() / 2, kRow / 2});
  title_->setFrame({kTitleLeft, 0, view->frame().left() - kTitleLeft - 4, kRow});
  addSubview(view);
}

void QuilloraTabCell::stateChanged() {
  TableCell::stateChanged();
  stripe_->setHidden(!selected());
  title_->setFont(systemFont(15, selected() ? 600 : 400));
}

InfoMenu::InfoMenu(QRectF frame, const QList<InfoMenuGroup>& groups, const InfoMenuGroup& buttons)
    : DrawingPimmScrollView(frame) {
  for (const InfoMenuGroup& group : groups) addRows(offered(group));
  addButtons(offered(buttons));
  setContentSize({width(), bottom_ + kMargin});
}

void InfoMenu::select(const QString& identifier) {
  for (auto [name, cell] : cells_.asKeyValueRange()) cell->setSelected(name == identifier);
}

void InfoMenu::addSeparator() {
  if (bottom_ == 0) return;
  addSubview(makeHairline({kMargin, bottom_ + kGap, width() - 2 * kMargin, 1}));
  bottom_ += 2 * kGap + 1;
}

void InfoMenu::addRows(const InfoMenuGroup& rows) {
  if (!rows.isEmpty()) addSeparator();
  for (const InfoMenuRow& row : rows) {
    cells_[row.identifier] = make<QuilloraTabCell>(row, QRectF(0, bottom_, width(), kRow));
    addSubview(cells_[row.identifier]);
    bottom_ += kRow;
  }
}

void InfoMenu::addButtons(const InfoMenuGroup& buttons) {
  if (buttons.isEmpty()) return;
  addSeparator();
  const double step = (width() - 2 * kMargin + kGap) / double(buttons.size());
  double x = kMargin;
  for (const InfoMenuRow& entry : buttons) {
    auto button = makeIconButton(entry.icon, {x, bottom_ + 4, step - kGap, kRow});
    button->setName(entry.title);
    button->setBackgroundColor(colorNamed("well"));
    button->setCornerRadius(8);
    button->on(Control::UpInside, this, "connect", entry.action);
    addSubview(button);
    x += step;
  }
  bottom_ += 4 + kRow;
}
