#include "tests/support/screens/application.h"

#include "document/store/quillora_file_manager.h"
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

DrawingPimmViewController& startWithNewestDrawing(Stage& stage) {
  DrawingPimmViewController& screen = startApplication(stage).viewController();
  screen.fileManager()->loadAtPath({}, screen.fileManager()->numberOfDrawings() - 1);
  stage.wait(1);
  return screen;
}

const Screens kScreens([] {
  addScreen("empty", [](Stage&) {});
  addScreen("drawing", [](Stage& stage) { startApplication(stage); });
  addScreen("tools", [](Stage& stage) {
    startApplication(stage);
    stage.tap(app().device.isPhone() ? "tools" : "tool.penbrush");
  });
  addScreen("gallery", [](Stage& stage) {
    addSampleFolder("Amsterdam", "color__4", 2);
    addSampleFolder("Garden studies", "pattern__2", 9);
    startWithNewestDrawing(stage).openGallery();
  });
});
