#include "tests/support/screens/application.h"

#include "tests/support/sample_drawings.h"
#include "tests/support/screens.h"

DrawingPimmAppDelegate& startApplication(Stage& stage) {
  struct Running {
    Ref<DrawingPimmAppDelegate> delegate = make<DrawingPimmAppDelegate>();
  };
  auto& delegate = *stage.app().shared<Running>().delegate;
  delegate.applicationDidFinishLaunching(stage.window());
  stage.app().didBecomeActive();
  stage.settle();
  stage.step(1);
  return delegate;
}

const Screens kScreens([] {
  addScreen("empty", [](Stage&) {});
  addScreen("drawing", [](Stage& stage) { startApplication(stage); });
  addScreen("tools", [](Stage& stage) {
    startApplication(stage);
    stage.tap(app().device.isPhone() ? "tools" : "tool.penbrush");
  });
  addScreen("gallery", [](Stage& stage) {
    addSampleFolder("Garden studies", "pattern__2", 9);
    addSampleFolder("Amsterdam", "color__4", 2);
    startApplication(stage).viewController().openGallery();
  });
});
