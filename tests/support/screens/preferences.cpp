#include "tests/support/screens.h"
#include "tests/support/screens/application.h"
#include "ui/preferences/panel/credits.h"

namespace {

void showPanel(Stage& stage) {
  startApplication(stage).viewController().info();
  stage.step(1);
}

const Screens kScreens([] {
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
    showCredits();
  });
});

}  // namespace
