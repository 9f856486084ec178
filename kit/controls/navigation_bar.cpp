#include "kit/controls/navigation_bar.h"

#include "services/app.h"

namespace {

constexpr double kEdge = 8, kButtonPadding = 8, kLeastButtonWidth = 40, kPromptHeight = 14;

}  // namespace

NavigationBar::NavigationBar(QRectF frame, const NavigationItem& item)
    : View(frame), line_(make<View>()), title_(make<Label>()), prompt_(make<Label>()) {
  line_->setBackgroundColor(app().bundle.color("line"));
  title_->setLook({.font = systemFont(17, 600), .alignment = Qt::AlignCenter, .minimumScale = 0.7});
  prompt_->setLook({.font = systemFont(11), .color = app().bundle.color("quiet"), .alignment = Qt::AlignCenter});
  for (const Ref<View>& view : QList<Ref<View>>{line_, title_, prompt_}) addSubview(view);
  setHasTransparentBackground(false);
  setItems({item});
}

void NavigationBar::setHasTransparentBackground(bool transparent) {
  setBackgroundColor(transparent ? QColor() : app().bundle.color("panel"));
  line_->setHidden(transparent);
}

void NavigationBar::pushItem(const NavigationItem& item) { setItems(items_ + QList{item}); }

void NavigationBar::popItem() {
  if (items_.size() > 1) setItems(items_.first(items_.size() - 1));
}

void NavigationBar::setItems(const QList<NavigationItem>& items) {
  items_ = items;
  for (const Ref<View>& view : std::exchange(left_, {}) + std::exchange(right_, {})) view->removeFromSuperview();
  if (titleView_) titleView_->removeFromSuperview();

  const NavigationItem top = items_.value(items_.size() - 1);
  title_->setText(top.titleView ? QString() : top.title);
  prompt_->setText(top.prompt);
  titleView_ = top.titleView;
  if (titleView_) addSubview(titleView_);
  if (items_.size() > 1 && top.leftButtons.isEmpty()) {
    const NavigationItem& below = items_[items_.size() - 2];
    left_.append(addButton({"‹ " + (below.backTitle.isEmpty() ? below.title : below.backTitle), [this] {
                              popItem();
                              if (didPop) didPop();
                            }}));
  }
  for (const BarButton& button : top.leftButtons) left_.append(addButton(button));
  for (const BarButton& button : top.rightButtons) right_.append(addButton(button));
  setNeedsLayout();
}

Ref<View> NavigationBar::addButton(const BarButton& description) {
  Ref<View> view = description.customView;
  if (!view) {
    auto button = make<Button>();
    button->titleLabel().setFont(systemFont(15, description.goesOn ? 600 : 400));
    button->setTitleColor(app().bundle.color(description.goesOn ? "accent" : "ink"));
    button->setTitleColor(app().bundle.color("quiet"), Control::Highlighted);
    button->setTitle(description.title);
    button->contentInsets = {kButtonPadding, 0, kButtonPadding, 0};
    if (description.action) button->on(Control::UpInside, this, "press", description.action);
    const double fitting = std::ceil(button->sizeThatFits({1e4, kHeight}).width());
    button->setFrame({0, 0, std::max(kLeastButtonWidth, fitting), kHeight});
    view = button;
  }
  addSubview(view);
  return view;
}

void NavigationBar::layoutSubviews() {
  line_->setFrame({0, height() - 1, width(), 1});
  double left = kEdge, right = kEdge;  // taken at each side
  for (const Ref<View>& view : left_) {
    view->setCenter({left + view->width() / 2, height() / 2});
    left += view->width();
  }
  for (const Ref<View>& view : right_) {
    view->setCenter({width() - right - view->width() / 2, height() / 2});
    right += view->width();
  }

  // In the middle of the bar while it fits there, else in the middle of what the buttons leave.
  if (title_->sizeThatFits({1e4, height()}).width() <= width() - 2 * std::max(left, right))
    left = right = std::max(left, right);
  const double top = prompt_->text().isEmpty() ? 0 : kPromptHeight;
  title_->setFrame({left, top, std::max(0., width() - left - right), height() - top});
  prompt_->setFrame({left, kEdge / 2, title_->width(), kPromptHeight});
  if (titleView_) titleView_->setCenter(title_->center());
}
