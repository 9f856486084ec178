#include "ui/tools/layers/debug_panel.h"

#include "tests/support/screens.h"

const Screens kDebugScreens([] {
  addScreen("debug-panel", [](Stage&) {
    const auto ignore = [](auto...) {};
    const QuilloraDebugViewController::Reports reports{ignore, ignore, ignore, ignore, ignore};
    presentOnTop(make<QuilloraDebugViewController>(reports), Presentation::FormSheet, false);
  });
});
