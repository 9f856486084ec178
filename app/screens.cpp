#include "app/screens.h"

#include "app/delegate.h"
#include "kit/screens.h"

void addApplicationScreens() {
  addScreen("drawing", [](Stage& stage) {
    struct Running {
      Ref<DrawingPimmAppDelegate> delegate = make<DrawingPimmAppDelegate>();
    };
    auto& delegate = *stage.app().shared<Running>().delegate;
    delegate.applicationDidFinishLaunching(stage.window());
    delegate.viewController().viewControllerDidBecomeActive();
  });
}
