#include "tests/support/screens.h"
#include "tests/support/screens/application.h"

const Screens kDebugScreens([] {
  addScreen("debug-panel", [](Stage& stage) { startApplication(stage).viewController().hideDebug(); });
});
