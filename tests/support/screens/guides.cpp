#include "tests/support/screens.h"
#include "tests/support/screens/application.h"
#include "tests/support/simulated_kits.h"
#include "ui/canvas/stylus/stylus_state.h"

namespace {

void showStylusScreen(Stage& stage, StylusType type) {
  auto& screen = startApplication(stage).viewController();
  QuilloraStylusState::shared().setCurrentStylus(type);
  stage.step(2);
  screen.stylusControls().showStylusView();
}

const Screens kScreens([] {
  addScreen("guides", [](Stage& stage) { startApplication(stage).viewController().loadRuler("line"); });
  for (const char* name : {"curve", "circle", "bezier", "shape", "symmetry", "grid"})
    addScreen(QString("guides-") + name,
              [name](Stage& stage) { startApplication(stage).viewController().loadRuler(name); });
  addScreen("stylus", [](Stage& stage) { showStylusScreen(stage, StylusType::Pen); });
  addScreen("stylus-kit", [](Stage& stage) {
    replaceService<WacomManager, SimulatedWacom>().selected = WacomDevice{"Wacom Stylus", true, 0, 2047};
    showStylusScreen(stage, StylusType::Wacom);
  });
});

}  // namespace
