#include "tests/support/simulated_kits.h"
#include "tests/ui/canvas/canvas_stage.h"

namespace {

struct StylusKitsTest : CanvasStage {
  SimulatedJot& jot = replaceService<JotStylusManager, SimulatedJot>();
  SimulatedWacom& wacom = replaceService<WacomManager, SimulatedWacom>();
  SimulatedTouchManager& wacomTouches = replaceService<TouchManager, SimulatedTouchManager>();
  Ref<Touch> lastTouch;

  void use(StylusType type) {
    view->registerWithStylusKits();
    QuilloraStylusState::shared().stylusType = type;
    QuilloraInfoSettings::shared().fingerAction = 1;
  }
  bool viewShouldReceiveTouch(QuilloraView&, Touch& touch, const TouchEvent&) override {
    lastTouch = Weak<Touch>(&touch).lock();
    return true;
  }
};

TEST_F(StylusKitsTest, JotStrokeTakesOverFromWhateverTheHandBegan) {
  jot.status = SimulatedJot::Status::Connected;
  use(StylusType::Jot);
  for (const std::string hand : {"draws", "holds long", "pinches"}) {
    SCOPED_TRACE(hand);
    const QRectF frame = view->quilloraFrame();
    stage.down({120, 90});
    if (hand == "pinches") stage.window().touch(7, Phase::Began, {100, 90});
    if (hand == "holds long")
      stage.step(0.7);
    else
      stage.move({180, 90}, 0.2);
    auto at = [&](double x) { return JotStroke{{x, 30}, loop().now() + x / 1000, 0.5}; };
    jot.strokes->jotStylusStrokeBegan(at(20));
    for (double x : {40, 60, 80}) jot.strokes->jotStylusStrokeMoved(at(x));
    stage.move({150, 100}, 0.1);
    jot.strokes->jotStylusStrokeCancelled(at(100));
    stage.up();
    if (hand == "pinches") stage.window().touch(7, Phase::Ended, {100, 90});

    EXPECT_EQ(view->state(), QuilloraView::Idle);
    EXPECT_EQ(view->quilloraFrame(), frame);
    EXPECT_TRUE(isRed({60, 30}));
    EXPECT_FALSE(isRed({150, 90}) || picked.isValid());
    EXPECT_EQ(QuilloraStylusState::shared().stylusType, StylusType::Jot);
    Engine_Undo();
    EXPECT_TRUE(isBlank());
  }
}

TEST_F(StylusKitsTest, WacomTouchDrawsAtTheTipFromWhenTheKitKnowsIt) {
  wacom.selected = WacomDevice{"Creative", true, 100, 2100};
  wacomTouches.offset = {0, -50};
  use(StylusType::Wacom);
  wacom.tell([](WacomListener& listener) { listener.stylusEvent({.pressure = 1500}); });
  stage.down({20, 90});
  stage.move({80, 90}, 0.1);
  wacomTouches.stylusTouches = {lastTouch};
  stage.move({180, 90}, 0.1);
  stage.up();
  EXPECT_TRUE(isRed({140, 40}));
  EXPECT_FALSE(isRed({50, 90})) << "what it drew as a finger is taken back";
}

TEST_F(StylusKitsTest, ARejectedPalmIsAdmittedWhenTheKitLetsGoOfIt) {
  use(StylusType::Wacom);
  auto palm = [&](Phase phase, double x) {
    stage.window().touch(1, phase, {x, 60}, {.majorRadius = x == 20 ? 80. : 20.});
    stage.step(0.02);
  };
  palm(Phase::Began, 20);
  palm(Phase::Moved, 60);
  EXPECT_TRUE(isBlank());
  QuilloraStylusState::shared().stylusType = StylusType::None;
  for (double x : {100, 130, 160}) palm(Phase::Moved, x);
  palm(Phase::Ended, 180);
  EXPECT_TRUE(isRed({140, 60}));
  EXPECT_FALSE(isRed({50, 60}));
}

TEST(StylusTypes, TheLastOneIsMigratedAndChecked) {
  struct Case {
    int stored, version;
    const char* model;
    StylusType wanted;
  };
  using enum StylusType;
  for (const Case& c : {Case{6, 0, "", None},
                        {1, 0, "", Wacom},
                        {1, 1, "", None},
                        {2, 1, "", Wacom},
                        {0, 2, "", Jot},
                        {4, 2, "", None},
                        {6, 2, "", Pen},
                        {6, 2, "iPad6,7", Pen},
                        {6, 2, "iPad5,3", None}}) {
    Stage stage;
    app().device.model = c.model;
    app().defaults.set("QuilloraStylusTypeLast", c.stored);
    if (c.version) app().defaults.set("QuilloraStylusTypeVersion", c.version);
    for (int time = 0; time < 2; ++time)
      EXPECT_EQ(QuilloraStylusState::lastConnectedStylus(), c.wanted) << c.stored << " of version " << c.version;
  }
}

}  // namespace
