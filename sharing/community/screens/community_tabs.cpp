#include "sharing/community/screens/community_tabs.h"

#include "kit/animate.h"
#include "services/app.h"
#include "sharing/community/screens/community_look.h"
#include "sharing/community/screens/community_screen.h"

namespace {

constexpr double kPlaque = 36, kAround = 4;  // what a finger finds above and below the plaque

struct Tab {
  QuilloraCommunityQueryType type;
  QString title;
  void (CommunityScreen::*action)();
};

QList<Tab> tabsOf(bool moderator, bool phone) {
  using Screen = CommunityScreen;
  using enum QuilloraCommunityQueryType;
  QList<Tab> tabs{{User, tr("My drawings"), &Screen::userCommunityLoading},
                  {LastPosted, tr("community.new"), &Screen::lastPostedCommunityLoading},
                  {Popular, tr("Popular"), &Screen::popularCommunityLoading},
                  {Pro, tr("Pro"), &Screen::proCommunityLoading},
                  {Featured, tr("Featured"), &Screen::featuredCommunityLoading},
                  {Inspiring, tr("Inspiring"), &Screen::inspiringCommunityLoading},
                  {Voted, tr("Liked"), &Screen::votedCommunityLoading}};
  const Tab adminNew{AdminNew, tr("admin New"), &Screen::adminNewLoading};
  if (moderator && phone) tabs[1] = adminNew;
  if (moderator && !phone) {
    tabs += {adminNew,
             {AdminReported, tr("Reported"), &Screen::adminReportedLoading},
             {AdminHidden, tr("Hidden posts"), &Screen::adminHiddenLoading},
             {AdminImportPhoto, tr("Imported"), &Screen::adminImportPhotoLoading},
             {AdminInspired, tr("With template"), &Screen::adminInspiredLoading}};
  }
  return tabs;
}

}  // namespace

CommunityTabs::CommunityTabs(CommunityScreen& screen, bool forModerator) : phone_(app().device.isPhone()) {
  const double margin = phone_ ? 5 : 8, padding = phone_ || forModerator ? 5 : 15;
  const QColor ink = phone_ ? Qt::black : Qt::white;
  const QColor quiet = colorNamed(phone_ ? "quiet" : "quiet.plaque");

  const double top = app().device.safeArea.top();
  double x = margin;
  for (const auto& [type, title, action] : tabsOf(forModerator, phone_)) {
    auto button = make<DrawingPimmButton>();
    button->setTitle(title);
    button->titleLabel().setFont(phone_ ? systemFont(16, 600) : systemFont(forModerator ? 13 : 15, 500));
    button->setTitleColor(quiet);
    button->setTitleColor(ink, Control::Selected);
    button->setTitleColor(ink, Control::Highlighted);
    button->contentInsets = {padding, 0, padding, 0};
    const double wide = std::max(40., std::ceil(button->sizeThatFits({1000, 40}).width()));  // enough for a finger
    button->setFrame({x, phone_ ? top + 40 : -kAround, wide, phone_ ? 40 : kPlaque + 2 * kAround});
    button->on(Control::UpInside, this, "select", [this, type = type] { selectedButtonFromMenu(type, true); });
    button->on(Control::UpInside, &screen, "load", action);
    x += button->width();
    addSubview(button);
    buttonsMenu_[type] = button;
  }
  menuUnderline_->setBackgroundColor(ink);
  menuUnderline_->setUserInteractionEnabled(false);
  addSubview(menuUnderline_);

  const double whole = app().device.screen.width(), total = x + margin;
  setFrame(phone_ ? QRectF(0, 0, whole, top + 100) : QRectF(std::round((whole - total) / 2), 32, total, kPlaque));
  setContentSize({total, height()});
  setScrollEnabled(phone_);
  setAutoresizingMask(FlexibleLeft | FlexibleRight);
  showsIndicators = false;
  setBackgroundColor(colorNamed(phone_ ? "panel" : "plaque"));
  setCornerRadius(phone_ ? 0 : height() / 2);
}

bool CommunityTabs::pointInside(QPointF point) const {
  return bounds().adjusted(0, phone_ ? 0 : -kAround, 0, phone_ ? 0 : kAround).contains(point);
}

bool CommunityTabs::wheelMoved(const Wheel& wheel) { return ScrollView::wheelMoved(community::sideways(wheel)); }

Button* CommunityTabs::getButtonForQueryType(QueryType type) const {
  const auto found = buttonsMenu_.find(type);
  return found == buttonsMenu_.end() ? nullptr : found->second.get();
}

void CommunityTabs::selectedButtonFromMenu(QueryType type, bool animated) {
  selectedButton_ = getButtonForQueryType(type);
  for (auto& [its, button] : buttonsMenu_) button->setSelected(button.get() == selectedButton_);
  if (!selectedButton_) return;
  animate({.seconds = animated ? 0.2 : 0}, [this] { updateUnderlinePosition(); });
  setContentOffset(clamped({selectedButton_->center().x() - width() / 2, 0}), animated);
}

void CommunityTabs::updateUnderlinePosition() {
  const QRectF title = selectedButton_->frame().marginsRemoved(selectedButton_->contentInsets);
  menuUnderline_->setFrame({title.x(), title.center().y() + 12, title.width(), 1});
}
