#include "ui/preferences/panel/info_panel.h"

#include "document/cloud/cloud_drive.h"
#include "kit/animate.h"
#include "kit/layout.h"
#include "services/app.h"
#include "services/bundle_info.h"
#include "services/settings.h"
#include "ui/common/widgets/badge_view.h"
#include "ui/help/decks/help_screen.h"
#include "ui/help/decks/help_view.h"
#include "ui/help/promotion/ad_view.h"
#include "ui/preferences/cloud/cloud_switch.h"
#include "ui/preferences/page_width.h"
#include "ui/preferences/panel/credits.h"
#include "ui/preferences/panel/language_dialog.h"
#include "ui/preferences/panel/maker_links.h"
#include "ui/preferences/panel/preferences_page.h"

namespace {

constexpr double kMenuWidth = 280, kHead = 64;

bool isPhone() { return app().device.isPhone(); }

QRectF columnOf(const View& page) { return page.bounds() - app().device.safeArea; }

// Lies over the whole screen, below menu and page.
class QuilloraInfoBackgroundView : public View {
 public:
  QuilloraInfoBackgroundView(QRectF frame, QuilloraInfoViewController& panel) : View(frame), panel_(panel) {}

  View* hitTest(QPointF point) override {
    if (looksBelow_) return nullptr;
    View* const hit = View::hitTest(point);
    if (hit != this || !superview()) return hit;
    looksBelow_ = true;
    View* const below = superview()->hitTest(convertPointToView(point, superview()));
    looksBelow_ = false;
    return panel_.delegate->staysInReach(below) ? below : this;
  }

  void touchesBegan(const Touches&, const TouchEvent&) override {}
  void touchesEnded(const Touches& touches, const TouchEvent&) override {
    // Touches on the empty parts of menu and page come up here, too.
    if (View::hitTest(touches.first()->locationInView(this)) == this)
      panel_.delegate->infoViewControllerDidDismiss(panel_);
  }

 private:
  QuilloraInfoViewController& panel_;  // which owns it
  bool looksBelow_ = false;
};

InfoMenuRow legalPage(const QString& identifier, const QString& title) {
  return {identifier, "menu." + identifier, title, [identifier] { openURLOf(identifier); },
          settings().isSet("maker/" + identifier)};
}

InfoMenuGroup menuButtons() {
  const QString badge = "quillora.iphone.export.badge.";
  return {{"site", "Open", "info.site", ourWebsite, settings().isSet("maker/site")},
          {"facebook", badge + "facebook", "info.facebook", facebook, settings().isSet("maker/facebook")},
          {"instagram", badge + "instagram", "info.instagram", instagram, settings().isSet("maker/instagram")},
          {"write", badge + "mail", "info.write", writeUs, settings().isSet("maker/contact")}};
}

}  // namespace

const QuilloraInfoViewController::Page QuilloraInfoViewController::kPages[] = {
    {InfoPanelTab::Preferences, "preferences", "menu.preferences", "Preferences",
     &QuilloraInfoViewController::makePreferencesPage},
    {InfoPanelTab::Stylus, "stylus", "bt.stylus", "Stylus", &QuilloraInfoViewController::makeStylusPage},
};

void QuilloraInfoViewController::loadView() {
  const QSizeF screen = app().device.screen;
  setView(make<QuilloraInfoBackgroundView>(QRectF({}, screen), *this));
  menuView_ = make<View>(QRectF(0, 0, isPhone() ? screen.width() : kMenuWidth, screen.height()));
  dressPanel(*menuView_, 0);
  containerView_ = make<QuilloraPassthroughView>(isPhone() ? view().bounds()
                                                           : QRectF(kMenuWidth, 0, infoPageWidth(), screen.height()));
  menuView_->setAutoresizingMask(isPhone() ? kFills : FlexibleHeight);
  containerView_->setAutoresizingMask(isPhone() ? kFills : FlexibleHeight);
  view().addSubview(menuView_);
  view().insertSubviewAtIndex(containerView_, isPhone() ? 1 : 0);
  buildMenu();
  app().notices.observe(kUseCloudNotification, this, "cloud", [this](const Notice&) { updateSwitches(); });
}

void QuilloraInfoViewController::escapePressed() {
  if (isPhone() && selectedView_)
    dismissSuperview();
  else
    delegate->infoViewControllerDidDismiss(*this);
}

// --- The menu -------------------------------------------------------------------------------------------------------

void QuilloraInfoViewController::buildMenu() {
  while (!menuView_->subviews().isEmpty()) menuView_->subviews().last()->removeFromSuperview();
  const QRectF safe = menuView_->bounds() - app().device.safeArea;
  auto title = makeTitle(appName(app().bundle), {16, safe.top(), 200, kHead});
  title->setFont(systemFont(22, 600));
  auto close = makeIconButton("bt.close.black", {safe.right() - 54, safe.top() + 7, 50, 50});
  close->setName("info.close");
  close->on(Control::UpInside, this, "dismiss", [this] { delegate->infoViewControllerDidDismiss(*this); });
  menu_ = make<InfoMenu>(safe.adjusted(0, kHead, 0, 0), menuGroups(), menuButtons());
  menu_->setAutoresizingMask(FlexibleHeight);
  menu_->select(selectedRow_);
  menuView_->addSubview(title);
  menuView_->addSubview(close);
  menuView_->addSubview(menu_);
  addCloudSwitch();
  addBadge();
}

QList<InfoMenuGroup> QuilloraInfoViewController::menuGroups() {
  InfoMenuGroup pages;
  for (const Page& page : kPages)
    pages.append({page.identifier, page.icon, page.title, [this, tab = page.tab] { showQuilloraInfoTab(tab); }});
  pages.append({"icloud", "menu.icloud", "Save to the cloud"});
  const bool hasSite = settings().isSet("maker/site");
  return {pages,
          {{"whatsnew", "menu.whatsnew", "What’s new", whatsNew, hasSite},
           {"tools", "menu.tools", "The tools", toolsInfo, hasSite},
           {"help", "menu.help", "Help", [this] { onlineHelp(); }},
           legalPage("faq", "Questions and answers"),
           {"support", "menu.support", "Write to support", sendMailToSupport, settings().isSet("maker/support")}},
          {{"team", "menu.team", "Credits", credits},
           {"rate", "menu.rate", "Rate Quillora", rateThisApp, !reviewPage().isEmpty()},
           {"friend", "bt.share", "Tell a friend", tellAFriend, !storePage().isEmpty()},
           {"more_apps", "menu.more_apps", "More applications", [this] { otherApps(); },
            !AdManager::sharedManager().appsToDisplayOnCards().isEmpty()}},
          {legalPage("terms", "Terms of use"), legalPage("policy", "Privacy")}};
}

void QuilloraInfoViewController::addCloudSwitch() {
  cloudSwitch_ = make<Switch>();
  cloudSwitch_->setName("Save to the cloud");
  cloudSwitch_->setOn(cloudDrive().isICloudSyncOn());
  cloudSwitch_->on(Control::ValueChanged, this, "iCloud", [this] {
    setCloudStorage(cloudSwitch_->on(), [self = Weak<QuilloraInfoViewController>(this)](bool) {
      if (self) self->updateSwitches();
    });
  });
  menu_->cell("icloud")->setAccessory(cloudSwitch_);
}

// While something new is promoted.
void QuilloraInfoViewController::addBadge() {
  const AdManager& catalogue = AdManager::sharedManager();
  if (!catalogue.isCampaignAvailable()) return;
  badgeView_ = QuilloraBadgeView::badgeViewWithText(QString::number(catalogue.appsToDisplayOnCards().size()));
  menu_->cell("more_apps")->setAccessory(badgeView_);
}

void QuilloraInfoViewController::updateSwitches() { cloudSwitch_->setOn(cloudDrive().isICloudSyncOn(), true); }

void QuilloraInfoViewController::onlineHelp() {
  if (onlineHelpPage().isEmpty())
    launchHelpWithOffset(keyWindow()->root());
  else
    openPage(onlineHelpPage());
}

void QuilloraInfoViewController::otherApps() {
  if (badgeView_) badgeView_->setHidden(true);
  showMoreApps();
}

void QuilloraInfoViewController::showMoreApps() { VeskAdView::showOnBoardingOnView(keyWindow()->root(), "Basic"); }

void QuilloraInfoViewController::madeInQuillora() {
  offerHelpDeck("help.community");
  openPage(localizedURLToCommunity());
}

// --- The pages ------------------------------------------------------------------------------------------------------

void QuilloraInfoViewController::showQuilloraInfoTab(InfoPanelTab tab, bool animated) {
  view();
  if (tab == InfoPanelTab::Community) return madeInQuillora();
  const auto page = std::ranges::find(kPages, tab, &Page::tab);
  if (page != std::end(kPages) && page->identifier != selectedRow_)
    setSelectedView((this->*page->make)(), page->identifier, animated);
}

void QuilloraInfoViewController::dismissSuperview() { setSelectedView(nullptr, {}, true); }

Ref<View> QuilloraInfoViewController::makePage() {
  auto page = make<View>(containerView_->bounds());
  page->setAutoresizingMask(kFills);
  dressPanel(*page, 0);
  return page;
}

Ref<View> QuilloraInfoViewController::makePreferencesPage() {
  auto page = makePage();
  auto changeLangage = [self = Weak<QuilloraInfoViewController>(this)] {
    showLanguageDialog([self] {
      if (self) self->languageDidChange();
    });
  };
  const QRectF column = columnOf(*page);
  auto table = make<PreferencesPage>(
      column.adjusted(0, isPhone() ? kHead : 0, 0, 0),
      PreferencesPage::Host{[this] { return delegate->canDisplayColoringBookPreference(); }, changeLangage});
  table->setAutoresizingMask(FlexibleHeight);
  preferences_ = table;
  page->addSubview(table);
  if (!isPhone()) return page;
  auto close = makeIconButton("bt.close.black", {column.left(), column.top() + 2, 60, 60});
  close->setName("info.back");
  close->on(Control::UpInside, this, "back", [this] { dismissSuperview(); });
  page->addSubview(close);
  page->addSubview(makeTitle(tr("Preferences"), {column.left() + 60, column.top(), 240, kHead}));
  return page;
}

Ref<View> QuilloraInfoViewController::makeStylusPage() {
  auto page = makePage();
  const auto screen = QuilloraStylusViewController::currentViewController();
  screen->infoViewController = this;
  screen->view().setFrame(columnOf(*page));
  screen->view().setAutoresizingMask(FlexibleHeight);
  page->addSubview(screen->viewRef());
  return page;
}

void QuilloraInfoViewController::setSelectedView(Ref<View> page, const QString& row, bool animated) {
  selectedRow_ = row;
  menu_->select(row);
  const Ref<View> leaving = std::exchange(selectedView_, page);
  const QRectF place = containerView_->bounds(), aside = place.translated((isPhone() ? 1 : -1) * place.width(), 0);
  if (page) {
    NoAnimation none;
    page->setFrame(aside);
    containerView_->addSubview(page);
  }
  auto move = [&] {
    if (page) page->setFrame(place);
    if (leaving) leaving->setFrame(aside);
  };
  auto removeOldPage = [leaving] {
    if (leaving) leaving->removeFromSuperview();
  };
  if (animated) return animate({}, move, removeOldPage);
  move();
  removeOldPage();
}

void QuilloraInfoViewController::languageDidChange() {
  buildMenu();
  if (!preferences_) return;
  const QPointF offset = preferences_->contentOffset();
  setSelectedView(makePreferencesPage(), selectedRow_, false);
  preferences_->setContentOffset(offset);
}
