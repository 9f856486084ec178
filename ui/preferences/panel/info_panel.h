#pragma once
// The information panel: a menu, and the pages that it opens (kPages). On a tablet the page slides out from behind the
// menu and the drawing stays in reach; on a phone it comes from the right and covers the menu. Its view is as large as
// the screen; whoever shows it slides that in and out.

#include "kit/controller.h"
#include "ui/preferences/panel/info_menu.h"
#include "ui/preferences/stylus/discovery_popover.h"
#include "ui/preferences/stylus/stylus_screen.h"

enum class InfoPanelTab { Preferences = 0, Stylus = 4, Community = 5 };

class QuilloraBadgeView;
class QuilloraInfoViewController;

struct QuilloraInfoViewControllerDelegate {
  virtual ~QuilloraInfoViewControllerDelegate() = default;
  virtual void infoViewControllerDidDismiss(QuilloraInfoViewController&) {}  // the user is done: take it away
  virtual bool staysInReach(const View*) { return false; }  // of what lies beside it; a touch on the rest closes it
  virtual bool canDisplayColoringBookPreference() { return true; }
};

class QuilloraInfoViewController : public Controller,
                                   public StylusScreenHost,
                                   public QuilloraStylusButtonActionsViewControllerDelegate,
                                   public DiscoveryPopoverViewControllerDelegate {
 public:
  Delegate<QuilloraInfoViewControllerDelegate> delegate;

  void showQuilloraInfoTab(InfoPanelTab tab, bool animated = true);
  void dismissSuperview() override;  // closes the page

  // The stylus page (info_panel_stylus.cpp)
  void stylusPressureMinimal(const Slider& slider) override;
  void stylusPressureMaximal(const Slider& slider) override;
  void stylusPressureGamma(const Slider& slider) override;
  void stylusSelect(View& button) override;
  void stylusFinger(View& button) override;
  void pencilEraser(View& button) override;
  void stylusButton1(View& button) override;
  void stylusButton2(View& button) override;
  void stylusButtonControllerDidSelectAction(QuilloraStylusButtonActionsViewController& list, int action) override;
  void discoveryViewControllerDidSelect(DiscoveryPopoverViewController& popover, const QString& name) override;

  void loadView() override;
  void escapePressed() override;

 private:
  struct Page {
    InfoPanelTab tab;
    const char *identifier, *icon, *title;  // of its row in the menu
    Ref<View> (QuilloraInfoViewController::*make)();
  };
  static const Page kPages[];

  void buildMenu();
  QList<InfoMenuGroup> menuGroups();
  void addCloudSwitch();
  void addBadge();
  void updateSwitches();
  Ref<View> makePage();
  Ref<View> makePreferencesPage();
  Ref<View> makeStylusPage();
  void setSelectedView(Ref<View> page, const QString& row, bool animated);
  void chooseAction(StylusPart part, View& button);
  void languageDidChange();
  void onlineHelp();
  void otherApps();
  void showMoreApps();
  void madeInQuillora();

  Ref<View> containerView_, menuView_, selectedView_;
  Ref<InfoMenu> menu_;
  Ref<Switch> cloudSwitch_;
  Ref<QuilloraBadgeView> badgeView_;
  Weak<ScrollView> preferences_;
  QString selectedRow_;
  StylusPart chosenPart_ = StylusPart::Finger;  // whose list of actions was opened last
};
