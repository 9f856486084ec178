#include "ui/tools/layers/debug_panel.h"

#include <gtest/gtest.h>

#include "tests/support/stage.h"

TEST(DebugPanel, EachControlReportsWhatWasChosen) {
  using Panel = QuilloraDebugViewController;
  Stage stage;
  QStringList heard;
  double opacity = 1;
  const auto panel = make<Panel>(Panel::Reports{
      .willClose = [&] { heard << "close"; },
      .willErase = [&] { heard << "erase"; },
      .willChangeOpacity = [&](double chosen) { opacity = chosen; },
      .willChangeLayer = [&](Panel::Layer layer) { heard << QString("layer %1").arg(int(layer)); },
      .willChangeBlendMode = [&](LayerBlend blend) { heard << QString("blend %1").arg(int(blend)); },
  });
  stage.root().addSubview(panel->viewRef());
  for (const double x : {80, 220}) {
    stage.tap(QPointF(x, 156));  // the row below the middle
    stage.wait(1);
  }
  stage.drag({{276, 216}, {152, 216}});
  stage.tap("Erase");
  stage.tap("Close");
  EXPECT_EQ(heard.join(',').toStdString(), "layer 1,blend 1,erase,close");
  EXPECT_NEAR(opacity, 0.5, 0.05);
}
