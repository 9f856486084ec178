#include "app/screens.h"

#include "app/delegate.h"
#include "kit/screens.h"

void addApplicationScreens() {
  addScreen("drawing", [](Stage& stage) {
    struct Running {
      Ref<DrawingPimmAppDelegate> delegate = make<DrawingPimmAppDelegate>();
    };
    stage.app().shared<Running>().delegate->applicationDidFinishLaunching(stage.window());
    stage.app().didBecomeActive();
  });
}
