#include "document/cloud/cloud_drive.h"
#include "services/settings.h"
#include "tests/support/sample_drawings.h"
#include "tests/support/screens.h"
#include "tests/support/screens/application.h"
#include "ui/preferences/cloud/cloud_switch.h"

namespace {

void showFolders(Stage& stage) {
  addSampleFolder("Sunday", "pattern__4", 1);
  addSampleFolder("Travels", "pattern__7", 1);
  addSampleFolder("Amsterdam", "color__4", 2);
  addSampleFolder("Garden studies", "pattern__2", 9);
  startWithNewestDrawing(stage).openGallery();
  stage.wait(1);
  if (app().device.isPhone())
    stage.tap(QPointF(160, app().device.safeArea.top() + 40));  // on the cover
  else
    stage.tap("Folders");
  stage.wait(1);
}

const Screens kScreens([] {
  addScreen("folders", showFolders);
  addScreen("tutorials", [](Stage& stage) {
    showFolders(stage);
    stage.tap("Discover");
    stage.wait(1);
    stage.tap(stage.root().bounds().center());
    stage.wait(1);
  });
  addScreen("cloud-question", [](Stage& stage) {
    showFolders(stage);
    if (!settings().set(kCloudFolderSetting, app().files.scratch())) setCloudStorage(true);
    stage.wait(1);
  });
});

}  // namespace
