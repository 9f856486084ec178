#pragma once
// The information panel: a menu, and the two pages that it opens. On a tablet the page slides out from behind the menu
// and the drawing stays in reach; on a phone it comes from the right and covers the menu. Its view is as large as the
// screen; whoever shows it slides that in and out.

#include "kit/controller.h"
#include "ui/preferences/panel/info_menu.h"

enum class InfoPanelTab { Preferences = 0, Stylus = 4, Community = 5 };

class QuilloraBadgeView;

class QuilloraInfoViewController : public Controller {
 public:
  struct Host {
    std::function<void()> infoViewControllerDidDismiss;
    std::function<bool(const View* view)> staysInReach;  // of what lies beside the panel; a touch on the rest closes it
    std::function<bool()> canDisplayColoringBookPreference;
  };
  explicit QuilloraInfoViewController(Host host) : host_(std::move(host)) {}

  void showQuilloraInfoTab(InfoPanelTab tab, bool animated = true);
  void dismissSuperview();  // closes the page

  void loadView() override;
  void escapePressed() override;

 private:
  void buildMenu();
  QList<InfoMenuGroup> menuGroups();
  void addCloudSwitch();
  void addBadge();
  void updateSwitches();
  Ref<View> makePage();
  Ref<View> makePreferencesPage();
  Ref<View> makeStylusPage();
  void setSelectedView(Ref<View> page, const QString& row, bool animated);
  void languageDidChange();
  void onlineHelp();
  void otherApps();
  void showMoreApps();
  void madeInQuillora();

  const Host host_;
  Ref<View> containerView_, menuView_, selectedView_;
  Ref<InfoMenu> menu_;
  Ref<Switch> cloudSwitch_;
  Ref<QuilloraBadgeView> badgeView_;
  Weak<ScrollView> preferences_;
  QString selectedRow_;
};
