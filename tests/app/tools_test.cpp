#include "kit/controls/wheel_picker.h"
#include "tests/app/application_stage.h"
#include "ui/common/geometry.h"
#include "ui/tools/palette_view.h"

struct ToolsOnScreen : ApplicationStage {
  static constexpr QPointF kEmptyPlace{27, 766}, kEdge{3, 400};
  void pull(QPointF from, double points, double seconds) { stage->drag({from, from + QPointF(points, 0)}, seconds); }
};

TEST_F(ToolsOnScreen, TheBarGoesWhereTheFingerSendsIt) {
  start();
  auto* bar = viewWithKindOfClass<QuilloraPaletteView>(stage->root());
  const struct {
    const char* name;
    std::function<void()> does;
    bool hidden;
  } steps[] = {{"two quick taps", [&] { tap("hideAll", 0.05), tap("hideAll", 0.05); }, false},
               {"three quick taps", [&] { tap("hideAll", 0.05), tap("hideAll", 0.05), tap("hideAll", 0.05); }, true},
               {"pulled out a little", [&] { pull(kEdge, 6, 0.3); }, true},
               {"pulled out slowly", [&] { pull(kEdge, 30, 1); }, false},
               {"pushed a little", [&] { pull(kEmptyPlace, -6, 0.3); }, false},
               {"pushed back", [&] { pull(kEmptyPlace, -25, 0.5); }, true},
               {"a tap", [&] { tap("hideAll"); }, false},
               {"swiped away over the tools",
                [&] {
                  pull({27, 200}, -25, 0.1);
                },
                true}};
  for (const auto& step : steps) {
    step.does();
    wait(1.2);
    EXPECT_EQ(bar->isContentHidden(), step.hidden) << step.name;
    EXPECT_EQ(bar->animationState(), bar->requiredState()) << step.name;
    EXPECT_EQ(bar->contentView().center().x() < 0, step.hidden) << step.name;
  }
}

TEST_F(ToolsOnScreen, WhatStandsBesideTheBarIsAsHighAsIt) {
  start();
  auto* bar = viewWithKindOfClass<QuilloraPaletteView>(stage->root());
  const auto beside = make<View>(QRectF(54, 300, 20, 40));
  bar->eventReceiver = beside;
  bar->setupBounds();
  EXPECT_EQ(beside->frame(), QRectF(54, 0, 20, bar->height()));
}

TEST_F(ToolsOnScreen, TheDevelopersPanelChangesTheLayerThatIsChosen) {
  start();
  paint({{300, 200}, {700, 200}});
  screen().hideDebug();
  const View& panel = *viewWithKindOfClass<WheelPicker>(stage->root())->superview();
  const auto at = [&](double x, double y) { return panel.frame().topLeft() + QPointF(x, y); };
  for (const double x : {80, 220}) {  // the row below the middle: foreground, multiply
    stage->tap(at(x, 156));
    wait(1);
  }
  stage->drag({at(276, 216), at(152, 216)});
  const int top = bridge().numberOfLayers() - 1;
  EXPECT_EQ(bridge().layerBlendModeAtIndex(top), BlendMode::Multiply);
  EXPECT_NEAR(bridge().layerOpacityAtIndex(top), 50, 5);
  EXPECT_EQ(bridge().layerBlendModeAtIndex(0), BlendMode::Normal);
  photo("debug panel");
  const QImage painted = canvas();
  stage->tap("Erase");
  EXPECT_NE(canvas(), painted);
  stage->tap("Close");
  EXPECT_FALSE(viewWithKindOfClass<WheelPicker>(stage->root()));
}

TEST_F(ToolsOnScreen, APinnedColourBarIsThereTheNextDay) {
  start();
  auto pickTop = [&] {
    const ColorComponents before = screen().color();
    tap(999, 138);
    return screen().color() != before;
  };
  tap("colors");
  tap("colors.pin");  // the pin
  restart();
  photo("still pinned");
  EXPECT_TRUE(pickTop());
  tap("colors.pin");
  tap(500, 400);  // which closes it
  restart();
  EXPECT_FALSE(pickTop());
}

TEST_F(ToolsOnScreen, ADoubleClickThatClosesSomethingLeavesNoMark) {
  start();
  const QImage blank = canvas();
  const struct {
    QStringList opens;
    const char* closes;
  } cases[] = {{{"tool.penbrush", "brush.settings"}, "Close"},
               {{"colors", "Palettes"}, "Close"},
               {{"more", "Paper"}, "Cancel"},
               {{"tool.letters", "AMATIC"}, "Cancel"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.opens.last().toStdString());
    for (const QString& name : c.opens) tap(qPrintable(name), 1);
    View* control = stage->find(c.closes);
    ASSERT_TRUE(control);
    const QPointF place = control->convertPointToView(control->bounds().center(), nullptr);
    for (int click = 0; click < 2; ++click) {
      stage->tap(place);
      stage->step(0.1);
    }
    wait(1);
    EXPECT_TRUE(canvas() == blank);
    EXPECT_TRUE(stage->find("more")) << "nor does the second click hide the controls";
  }
}
