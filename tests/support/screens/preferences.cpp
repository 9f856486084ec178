#include "app/prompts/popup_ad.h"
#include "app/prompts/review.h"
#include "app/shell_bridge.h"
#include "extras/promotion/community_promotion.h"
#include "tests/support/screens.h"
#include "tests/support/screens/application.h"
#include "ui/preferences/panel/credits.h"

namespace {

void showPanel(Stage& stage) {
  startApplication(stage).viewController().info();
  stage.step(1);
}

void showSplash(Stage& stage) {
  ShellBridge::shared().showSplashViewController();
  stage.wait(1);
}

const Screens kScreens([] {
  addScreen("splash", showSplash);
  addScreen("welcome", [](Stage& stage) {
    showSplash(stage);
    stage.tap("continue");
    stage.wait(1);
  });
  addScreen("review", [](Stage& stage) {
    startApplication(stage);
    Review::presentLeaveReview();
  });
  addScreen("promotion", [](Stage&) { presentOnTop(make<PopupAdView>([] {}), Presentation::FullScreen, false); });
  addScreen("pushed-message", [](Stage& stage) {
    const QVariantMap alert{{"alert", "This week: draw a bird.\nSee www.example.org/birds for more."}};
    startApplication(stage).applicationDidReceiveRemoteNotification({{"aps", alert}});
  });
  addScreen("community-promotion", [](Stage& stage) {
    stage.set("maker/site", "https://example.org");
    showCommunityPromotion();
  });
  addScreen("preferences", showPanel);
  addScreen("preferences-with-links", [](Stage& stage) {
    for (const char* key :
         {"maker/site", "maker/facebook", "maker/instagram", "maker/faq", "maker/terms", "maker/policy", "store/site"})
      stage.set(key, "https://example.org");
    stage.set("store/app_id", "1");
    for (const char* key : {"maker/contact", "maker/support"}) stage.set(key, "mail@example.org");
    showPanel(stage);
  });
  addScreen("credits", [](Stage& stage) {
    showPanel(stage);
    credits();
  });
});

}  // namespace
